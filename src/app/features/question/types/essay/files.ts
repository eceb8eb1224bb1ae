import { CoreFileUploader, CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreQuestionOffline, collectIn } from '../../services/question-offline';
import type { CoreQuestionSending } from '../../services/question-delegate';
import type { CoreQuestionAnswers, CoreQuestionField, CoreQuestionRecord } from '../../services/records';

/** An essay that is on screen. */
export interface EssayRecord extends CoreQuestionRecord {
  attachmentsDraftIdInput?: CoreQuestionField;
  /** Its files were last brought to the site, not into the device's storage. */
  filesWentOnline?: boolean;
  /** Ends when the device has the files that were attached last. */
  keepingFiles?: Promise<unknown>;
}

/** The attached files that the site has. */
export function siteFilesOf({ responsefileareas = [] }: CoreQuestionRecord): CoreFileUploaderFile[] {
  return responsefileareas.find(({ area }) => area === 'attachments')?.files ?? [];
}

/** Brings the files of an answer to where the answer is going. */
export async function prepareEssay(
  question: EssayRecord,
  answers: CoreQuestionAnswers,
  { offline, component, componentId }: CoreQuestionSending,
): Promise<void> {
  await question.keepingFiles;
  const { attachments: files, attachmentsDraftIdInput: field } = question;
  if (!files || !field || !Object.hasOwn(answers, field.name)) {
    return;
  }
  const original = siteFilesOf(question);
  question.filesWentOnline = !offline;
  question.refusals = [];
  if (!offline) {
    // Also when nothing changed: a file may have been added, sent and taken away again.
    const options = { component, componentId, onRefused: collectIn(question.refusals) };
    const draftId = await CoreFileUploader.instance.updateDraft(Number(field.value), files, original, options);
    answers[field.name] = String(draftId);
  } else if (files.length || original.length) {
    await CoreQuestionOffline.instance.keepFiles(field.name, files);
  }
}

/** Those that wait for the network are no temporary files any more. */
export async function clearEssay(question: EssayRecord): Promise<void> {
  const { attachments, attachmentsDraftIdInput: field, filesWentOnline } = question;
  if (field && filesWentOnline) {
    // Kept from a time without a network, they would come back in place of those that the site has now.
    await CoreQuestionOffline.instance.removeFiles(field.name);
  }
  await CoreFileUploader.instance.clearTmpFiles(attachments ?? []);
}
