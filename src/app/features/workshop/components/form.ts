import type { CoreSyncPageBlock } from '@/services/sync/page-block';

/** A form on a page that may have several. */
export interface AddonModWorkshopOpenForm {
  /** Whether the user would lose something. */
  hasChanges(): boolean;
  /** The user has given it up. */
  discard(): void;
  /** Gives whether all is saved; false when something is missing, which shows at its place. Fails when the site refuses. */
  save(block: CoreSyncPageBlock): Promise<boolean>;
}
