/*
 * Gathers the user's own submission into one object for an editor, with a `save` bound to the
 * state that was read. Reading takes the site's record and the change that waits on the device,
 * prefers the latter, and builds a version from both. `save` closes over that version, the site's
 * record and the marks of its files, so repeated saves share one version, which moves on with
 * each.
 */
import type { Signal } from '@angular/core';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { markFiles } from '@/services/sync/content-marks';
import { replacePluginfileUrls, restorePluginfileUrls } from '@/services/utils/text/plugin-files';
import { CoreTextUtils } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { describeSubmission } from './descriptions';
import { AddonModWorkshopVersion } from './version';
import { AddonModWorkshop, AddonModWorkshopSaving } from './workshop';
import { NOTHING, findOwnSubmission, markSubmissionOnSite } from './workshop-marks';
import { AddonModWorkshopOffline, AddonModWorkshopSubmissionChange } from './workshop-offline';
import type { AddonModWorkshopWorkshop } from './workshop-records';

/**
 * Applies to text and files alike: 0 is not offered, 1 is offered but optional, and this value is
 * offered and must be given.
 */
const REQUIRED = 2;

/** The user's own submission, to be written. */
export interface AddonModWorkshopEditedSubmission {
  workshop: AddonModWorkshopWorkshop;
  /** See `AddonModWorkshopVersion`. */
  other: Signal<readonly string[]>;
  /** Plain text. */
  title: string;
  content: string;
  /** The user changes the list in place. */
  attachmentfiles: CoreFileUploaderFile[];

  /**
   * Also true when the site doesn't give the type. The text is then optional, since
   * `Number(undefined)` is NaN and equals nothing.
   */
  textAvailable: boolean;
  textRequired: boolean;
  /**
   * When the site doesn't give the type, the number of attachments decides: 0 means no files, 3
   * means there may be some.
   */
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
  // Unfiltered, because this text is edited and sent back: saving a filtered one would lose what
  // the filters had replaced.
  const options = { cmId, filter: false, readingStrategy: ReadingStrategy.PreferNetwork };
  const onSite = await findOwnSubmission(workshopId, options);
  const pending = await AddonModWorkshopOffline.instance.find(workshopId, 'submission');
  // Marked now and passed with each save, so the marks tell which files the site had when the form
  // was read, not when it is saved.
  const keptFiles = await markFiles(onSite?.attachmentfiles ?? []);
  const version = await AddonModWorkshopVersion.read(onSite ? await markSubmissionOnSite(onSite) : NOTHING, pending);
  // A waiting change without a `filesId` has no files of its own, so the site's list is shown
  // beside its text.
  const files = pending?.filesId
    ? await AddonModWorkshopOffline.instance.getFiles(pending)
    : (onSite?.attachmentfiles ?? []);
  // The waiting title is plain text already, and even an empty one wins over the site's, whose
  // entities must be decoded. The file list is copied, because the editor changes it in place and
  // the site's record must stay as it was read.
  return {
    workshop,
    other: version.other,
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
      // The change carries the text with its links turned back, while the description takes the
      // content as it was edited. The title is escaped just for the description, which expects
      // HTML.
      return version.save<AddonModWorkshopSubmissionChange>(
        workshopId,
        { kind: 'submission', courseId, cmId, title, content: text, keptFiles },
        { written: describeSubmission(escapeHTML(title), content), files: changedFiles, block },
      );
    },
  };
}
