import {
  Component,
  DestroyRef,
  DoCheck,
  ElementRef,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceFileEntry } from '@/device/file';
import { CoreFileUploader, CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreFileUploaderHelper } from '@/services/file-uploader-helper';
import { isTemporary } from '@/services/file-uploader/files';
import { CorePickedFiles } from '@/services/unsaved/picked-files';
import type { CoreFormActionData } from '@/services/utils/dom/forms';
import { isFileEntry } from '@/services/utils/utils/files';
import { CoreDomUtils, CoreSites, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { CoreFileComponent } from '../file/file';
import { CoreLocalFileComponent } from '../local-file/local-file';
import { CoreMarkRequiredComponent } from '../mark-required/mark-required';

/** The files attached to something that the user is writing. The list belongs to the screen: it is changed in place. */
@Component({
  selector: 'core-attachments',
  imports: [
    CoreFileComponent,
    CoreLocalFileComponent,
    CoreMarkRequiredComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './attachments.html',
})
export class CoreAttachmentsComponent implements DoCheck {
  readonly files = input.required<CoreFileUploaderFile[]>();
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  /** In bytes; 0 where the activity has no limit of its own. */
  readonly maxSize = input<number | string>();
  /** Absent or negative for any number. */
  readonly maxSubmissions = input<number | string>();
  /** As the site lists them. */
  readonly acceptedTypes = input<string>();
  readonly allowOffline = input<unknown>(false);
  readonly required = input<unknown>(false);
  /**
   * As of `core-rich-text-editor`: they tell the form from others. What was picked comes back when the app was closed
   * before the form was saved or given up.
   */
  readonly draftExtraParams = input<Readonly<Record<string, unknown>>>();
  /** The user has changed the list. */
  readonly onChange = output<void>();

  /** What the screen's array held when it was last looked at. */
  private readonly shown = signal<readonly CoreFileUploaderFile[]>([]);

  protected readonly rows = computed(() =>
    this.shown().map((file, index) => ({
      index,
      file,
      picked: isFileEntry(file) && !file.offline ? (file as DeviceFileEntry) : undefined,
      stored: (isFileEntry(file) ? { filename: file.name, fileurl: file.toURL() } : file) as CoreWSFileRecord,
      offline: !!file.offline,
    })),
  );
  protected readonly maxFiles = computed(() => {
    const limit = Number(this.maxSubmissions() ?? -1);
    return Number.isNaN(limit) ? -1 : limit;
  });
  protected readonly canUpload = !!CoreSites.instance.getCurrentSite()?.canUploadFiles();
  protected readonly canAdd = computed(() => this.maxFiles() < 0 || this.rows().length < this.maxFiles());
  protected readonly maxSizeReadable = computed(() => {
    const size = CoreFileUploaderHelper.instance.getMaxSize(Number(this.maxSize() ?? 0));
    return size > 0
      ? CoreTextUtils.instance.bytesToSize(size, 2)
      : String(Translate.instance.instant('core.unlimited'));
  });
  protected readonly maxSubmissionsReadable = computed(() => {
    if (this.maxSubmissions() === undefined) {
      return '';
    }
    return this.maxFiles() < 0 ? String(Translate.instance.instant('core.unlimited')) : String(this.maxFiles());
  });
  protected readonly fileTypes = computed(() => CoreFileUploader.instance.prepareFiletypeList(this.acceptedTypes()));

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** A text: what the screen gives is a new object each time. */
  private readonly formId = computed(() => {
    const params = this.draftExtraParams();
    return params && JSON.stringify([this.component(), this.componentId(), params]);
  });
  private readonly picked = computed(() => {
    const [siteId, form] = [CoreSites.instance.getCurrentSiteId(), this.formId()];
    return siteId && form ? new CorePickedFiles(siteId, form) : undefined;
  });

  constructor() {
    effect(() => {
      const [picked, files] = [this.picked(), this.files()];
      void untracked(() => this.restore(picked, files));
    });
    effect(() => {
      const [picked, files] = [this.picked(), this.shown()];
      void untracked(() => picked && this.keepReturned(picked, files));
    });
    const forms = CoreEvents.on<CoreFormActionData>(CoreEvents.FORM_ACTION, ({ form, action }) => {
      if (form?.contains(this.element) && action !== 'return') {
        void this.picked()?.remove();
      }
    });
    inject(DestroyRef).onDestroy(() => forms.off());
  }

  ngDoCheck(): void {
    const [files, shown] = [this.files(), this.shown()];
    if (files.length !== shown.length || files.some((file, index) => file !== shown[index])) {
      this.shown.set([...files]);
    }
  }

  async add(): Promise<void> {
    try {
      const file = await CoreFileUploaderHelper.instance.selectFile(
        Number(this.maxSize() ?? 0),
        CoreUtils.instance.isTrueOrOne(this.allowOffline()),
        this.fileTypes().mimetypes,
      );
      const named = await CoreFileUploader.instance.giveFreeName(file, this.files());
      this.insert([(await this.picked()?.keep(named)) ?? named]);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.fileuploader.errorwhileadding', true);
    }
  }

  /** @param askConfirm Rows of picked files have asked themselves. */
  async delete(index: number, askConfirm: boolean): Promise<void> {
    const file = this.files()[index];
    if (askConfirm) {
      try {
        await CoreDomUtils.instance.showDeleteConfirm('core.confirmdeletefile');
      } catch {
        return;
      }
    }
    // The list may have changed while the question was open.
    const place = this.files().indexOf(file);
    if (place >= 0) {
      this.files().splice(place, 1);
      this.changed();
    }
  }

  async renamed(index: number, { file }: { file: DeviceFileEntry }): Promise<void> {
    const others = this.files().filter((_, place) => place !== index);
    this.files()[index] = file;
    this.changed();
    const renamed = await CoreFileUploader.instance.giveFreeName(file, others);
    const place = this.files().indexOf(file);
    if (place >= 0) {
      this.files()[place] = renamed;
      this.changed();
    }
  }

  private async restore(picked: CorePickedFiles | undefined, files: CoreFileUploaderFile[]): Promise<void> {
    const left = (await picked?.find()) ?? [];
    if (files === this.files()) {
      this.insert(left);
    }
  }

  /** When the site refuses a form, its files come back to where the next start of the app would delete them. */
  private async keepReturned(picked: CorePickedFiles, files: readonly CoreFileUploaderFile[]): Promise<void> {
    for (const file of files) {
      if (!isFileEntry(file) || !isTemporary(file)) {
        continue;
      }
      const kept = await picked.keep(file);
      const place = this.files().indexOf(file);
      if (kept !== file && place >= 0) {
        this.files()[place] = kept;
        this.changed();
      }
    }
  }

  /** What was just picked may have been found on the device already. */
  private insert(picked: readonly DeviceFileEntry[]): void {
    // The screen may have another list by now.
    const files = this.files();
    const missing = picked.filter((one) => !files.some((file) => isFileEntry(file) && file.toURL() === one.toURL()));
    if (missing.length) {
      // Where there is room for one file only, it had taken the place of the one before.
      files.splice(this.maxFiles() === 1 ? 0 : files.length, this.maxFiles() === 1 ? 1 : 0, ...missing);
      this.changed();
    }
  }

  private changed(): void {
    this.shown.set([...this.files()]);
    this.onChange.emit();
  }
}
