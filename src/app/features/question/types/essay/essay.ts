import { ChangeDetectorRef, Component, computed, inject, signal } from '@angular/core';
import { FormControl } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { CoreQuestionTypeComponent } from '../../components/question-type';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { fieldOf, htmlWithoutFields } from '../../services/content';
import { CoreQuestionOffline } from '../../services/question-offline';
import type { CoreQuestionField, CoreQuestionRecord } from '../../services/records';
import { EssayRecord, siteFilesOf } from './files';

interface EssayFields {
  text: string;
  textarea?: { name: string; text: string };
  isPlainText: boolean;
  isMonospaced: boolean;
  formatInput?: CoreQuestionField;
  answerDraftIdInput?: CoreQuestionField;
  /** Files stand in the text of the answer. */
  hasDraftFiles: boolean;
  allowsAttachments: boolean;
  attachmentsDraftIdInput?: CoreQuestionField;
  attachmentsMaxBytes: number;
  attachmentsMaxFiles: number;
  attachmentsAcceptedTypes: string;
  /** What was answered, where it can't be changed any more. HTML. */
  answer?: string;
}

/** A longer text, files, or both. */
@Component({
  selector: 'addon-qtype-essay',
  imports: [
    CoreAttachmentsComponent,
    CoreFilesComponent,
    CoreQuestionTextComponent,
    CoreRichTextEditorComponent,
    TranslatePipe,
  ],
  templateUrl: './essay.html',
})
export class AddonQtypeEssayComponent extends CoreQuestionTypeComponent<EssayFields> {
  protected readonly formControl = new FormControl('', { nonNullable: true });
  /** The files of the answer while it is written, or those that were handed in. */
  protected readonly attachments = signal<CoreFileUploaderFile[] | undefined>(undefined);
  protected uploadFilesSupported = false;
  private readonly changeDetector = inject(ChangeDetectorRef);
  /** The site must leave the text as it is: its pictures would be lost. */
  protected isLocked = false;

  protected read(content: HTMLElement): EssayFields | undefined {
    const question = this.question();
    const text = htmlWithoutFields(content.querySelector('.qtext'));
    if (text === undefined) {
      return undefined;
    }
    const settings = settingsOf(question);
    const response = content.querySelector('.qtype_essay_response');
    const area = response?.querySelector('textarea');
    const isPlainText = !!response?.matches('.qtype_essay_plain, .qtype_essay_monospaced');
    const draft = fieldOf(content, '.attachments input[name$="_attachments"]');
    const isClosed = this.review() || !((area?.name && !area.readOnly) || draft);
    const hasDraftFiles = !isPlainText && /\/draftfile\.php\//.test(area?.value ?? '');
    this.uploadFilesSupported = !!question.responsefileareas;
    this.isLocked = !isClosed && hasDraftFiles && !this.uploadFilesSupported;
    this.formControl.setValue(area?.value ?? '');

    return {
      text,
      textarea: area && !isClosed ? { name: area.name, text: area.value } : undefined,
      isPlainText,
      isMonospaced: !!response?.matches('.qtype_essay_monospaced'),
      formatInput: fieldOf(content, 'input[name$="_answerformat"]'),
      answerDraftIdInput: fieldOf(content, 'input[name$="_answer:itemid"]'),
      hasDraftFiles,
      allowsAttachments: !isClosed && (!!draft || !!Number(settings.attachments)),
      attachmentsDraftIdInput: draft,
      attachmentsMaxBytes: Number(settings.maxbytes) || 0,
      attachmentsMaxFiles: Number(settings.attachments ?? -1),
      attachmentsAcceptedTypes: String(settings.filetypeslist ?? ''),
      answer: (isClosed || this.isLocked) && response ? answerOf(response, isPlainText) : undefined,
    };
  }

  // Not before the files are there: those kept on the device would be sent as if they had been taken away.
  protected override fieldsRead(fields: EssayFields): void {
    void this.loadFiles(fields);
  }

  private async loadFiles({ textarea, attachmentsDraftIdInput: draft, answer }: EssayFields): Promise<void> {
    const question = this.question();
    const isWritten = !!textarea || answer === undefined;
    const kept = isWritten && draft ? await CoreQuestionOffline.instance.getFiles(draft.name) : undefined;
    question.attachments = kept ?? [...siteFilesOf(question)];
    this.attachments.set(question.attachments);
    if (!this.isLocked) {
      this.host.ready();
    }
  }

  /** Where they are now, the next start of the app deletes them. */
  protected keepFiles(field: string, files: CoreFileUploaderFile[]): void {
    const question: EssayRecord = this.question();
    const keeping = ignoreErrors(CoreQuestionOffline.instance.keepFiles(field, files));
    // The list now holds the kept ones: a row of a file that has moved couldn't take it out.
    question.keepingFiles = keeping.then(() => this.changeDetector.markForCheck());
  }

  protected readonly filesId = computed(() => Number(this.componentId()) || undefined);

  protected get siteFiles(): CoreWSFileRecord[] {
    return (this.attachments() ?? []) as CoreWSFileRecord[];
  }
}

function settingsOf({ settings }: CoreQuestionRecord): Record<string, unknown> {
  const value = settings ? CoreTextUtils.instance.parseJSON<unknown>(settings, null) : null;
  return value && typeof value === 'object' ? (value as Record<string, unknown>) : {};
}

/** What was answered, to be read. */
function answerOf(response: Element, isPlainText: boolean): string {
  const area = response.querySelector('textarea');
  if (area && isPlainText) {
    return CoreTextUtils.instance.escapeHTML(area.value);
  }
  return htmlWithoutFields(area ? CoreDomUtils.instance.convertToElement(area.value) : response) ?? '';
}
