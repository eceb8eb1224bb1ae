import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { markFiles } from '@/services/sync/content-marks';
import { replacePluginfileUrls, restorePluginfileUrls } from '@/services/utils/text/plugin-files';
import { CoreTextUtils } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { AddonModWorkshop, AddonModWorkshopSaving } from './workshop';
import { NOTHING, findOwnSubmission, markSubmissionOnSite } from './workshop-marks';
import { AddonModWorkshopOffline } from './workshop-offline';
import type { AddonModWorkshopWorkshop } from './workshop-records';

const REQUIRED = 2;

/** The user's own submission, to be written. */
export interface AddonModWorkshopEditedSubmission {
  workshop: AddonModWorkshopWorkshop;
  /** Plain text. */
  title: string;
  content: string;
  /** The user changes the list in place. */
  attachmentfiles: CoreFileUploaderFile[];

  textAvailable: boolean;
  textRequired: boolean;
  fileAvailable: boolean;
  fileRequired: boolean;

  /** Gives whether the site has it; fails when it refuses. Without a list the files stay as they are. */
  save(
    title: string,
    content: string | null,
    files: CoreFileUploaderFile[] | undefined,
    block: AddonModWorkshopSaving['block'],
  ): Promise<boolean>;
}

/** What waits on the device, or else what the site has; empty when there is nothing yet. */
export async function readEditedSubmission(
  workshop: AddonModWorkshopWorkshop,
): Promise<AddonModWorkshopEditedSubmission> {
  const { id: workshopId, course: courseId, coursemodule: cmId, submissiontypetext, submissiontypefile } = workshop;
  const options = { cmId, filter: false, readingStrategy: ReadingStrategy.PreferNetwork };
  const onSite = await findOwnSubmission(workshopId, options);
  const pending = await AddonModWorkshopOffline.instance.find(workshopId, 'submission');
  const keptFiles = await markFiles(onSite?.attachmentfiles ?? []);
  const seen = onSite ? await markSubmissionOnSite(onSite) : NOTHING;
  // Until the user was told of a change on the site, the own text stands on what was there before.
  const basedOn = pending && pending.refusal === undefined ? pending.data.basedOn : seen;
  const files = pending?.filesId
    ? await AddonModWorkshopOffline.instance.getFiles(pending)
    : (onSite?.attachmentfiles ?? []);
  return {
    workshop,
    title: pending?.data.title ?? CoreTextUtils.instance.decodeHTMLEntities(onSite?.title ?? ''),
    content: pending
      ? replacePluginfileUrls(pending.data.content ?? '', onSite?.contentfiles)
      : (onSite?.content ?? ''),
    attachmentfiles: [...files],
    textAvailable: submissiontypetext === undefined || Number(submissiontypetext) > 0,
    textRequired: Number(submissiontypetext) === REQUIRED,
    fileAvailable: submissiontypefile === undefined ? workshop.nattachments > 0 : Number(submissiontypefile) > 0,
    fileRequired: Number(submissiontypefile) === REQUIRED,
    save: async (title, content, changedFiles, block) => {
      const text = content === null ? null : restorePluginfileUrls(content, onSite?.contentfiles);
      // Who goes on writing doesn't want it to be deleted any more.
      await AddonModWorkshop.instance.undoDeleteSubmission(workshop, onSite?.id ?? 0);
      return AddonModWorkshop.instance.save(
        workshopId,
        { kind: 'submission', courseId, cmId, basedOn, title, content: text, keptFiles },
        { written: [`<p>${escapeHTML(title)}</p>`, content ?? ''], files: changedFiles, block },
      );
    },
  };
}
