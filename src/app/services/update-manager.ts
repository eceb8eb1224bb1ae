import { Injectable } from '@angular/core';
import { CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { CoreInitDelegate, CoreInitHandler } from './init';

/** The app setting that remembers up to which version the steps are done. */
const VERSION_APPLIED = 'version_applied';

/** Work that a new version does once on what an earlier version left. */
interface UpdateStep {
  /** Runs when this version code, or a later one, replaces an earlier one. */
  version: number;
  run(): Promise<void>;
}

/** Steps that run once after an update of the app. */
@Injectable({ providedIn: 'root' })
export class CoreUpdateManagerProvider implements CoreInitHandler {
  readonly name = 'CoreUpdateManager';
  priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 300;
  readonly blocking = true;

  protected readonly logger = CoreLogger.getInstance('CoreUpdateManagerProvider');
  protected readonly steps: UpdateStep[] = [{ version: 3900, run: async () => undefined }];

  async load(): Promise<void> {
    const current = CoreConstants.CONFIG.versioncode;
    const applied = await CoreConfig.instance.get<number>(VERSION_APPLIED, 0);

    try {
      await Promise.all(
        this.steps
          .filter((step) => current >= step.version && applied > 0 && applied < step.version)
          .map((step) => step.run()),
      );
      if (applied !== current) {
        await CoreConfig.instance.set(VERSION_APPLIED, current);
      }
    } catch (error) {
      // The setting keeps its value, so the next start tries again.
      this.logger.error(`Error applying update from ${applied} to ${current}`, error);
    }
  }
}
