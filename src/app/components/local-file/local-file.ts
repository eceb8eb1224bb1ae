/*
 * Shows one stored file as a row that can be opened or picked, renamed and deleted. The `file`
 * input feeds an effect that fills the display signals through `show`, while the handlers act on
 * the input itself. Renaming refreshes the display from the moved entry and then reports it; the
 * component never changes its input, so the host has to pass the new entry back in. Results go out
 * through the outputs, and failures end in an error message.
 */
import { Component, effect, input, output, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import { TranslatePipe } from '@ngx-translate/core';
import type { DeviceFileEntry } from '@/device/file';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';
import { CoreSupressEventsDirective } from '@/directives/supress-events';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import {
  CoreDomUtils,
  CoreFile,
  CoreMimetypeUtils,
  CoreTextUtils,
  CoreTimeUtils,
  CoreUtils,
} from '@/singletons/companions';

/** The row of a file on the device. */
@Component({
  selector: 'core-local-file',
  imports: [
    CoreAutoFocusDirective,
    CoreSupressEventsDirective,
    FormsModule,
    IonButton,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonThumbnail,
    TranslatePipe,
  ],
  templateUrl: './local-file.html',
  styleUrl: '../file/file.css',
})
export class CoreLocalFileComponent {
  readonly file = input.required<DeviceFileEntry>();
  /** Whether it can be renamed and deleted here. */
  readonly manage = input<unknown>(false);
  /** Whether a tap chooses the file instead of opening it. */
  readonly pick = input<unknown>(false);
  readonly onPick = output<DeviceFileEntry>();
  readonly onDelete = output<void>();
  /** Carries the file under its new name. */
  readonly onRename = output<{ file: DeviceFileEntry }>();

  protected readonly fileName = signal('');
  protected readonly fileExtension = signal('');
  protected readonly fileIcon = signal('');
  protected readonly size = signal('');
  protected readonly timemodified = signal('');
  protected readonly editMode = signal(false);
  /**
   * Starts as the full name with its ending each time editing begins.
   */
  protected readonly newFileName = signal('');

  constructor() {
    // Runs again when the host passes another entry.
    effect(() => void this.show(this.file()));
  }

  /**
   * Editing comes before picking, and picking before opening. The event is stopped in all three
   * cases, so a tap in edit mode does nothing more.
   */
  protected async fileClicked(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    if (this.editMode()) {
      return;
    }
    if (CoreUtils.instance.isTrueOrOne(this.pick())) {
      this.onPick.emit(this.file());
      return;
    }
    try {
      await CoreUtils.instance.openFile(this.file().toURL());
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.erroropenfilenoapp', true);
    }
  }

  protected activateEdit(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    this.newFileName.set(this.file().name);
    this.editMode.set(true);
  }

  /**
   * Works out the final name, makes sure that it is free, moves the file and only then leaves edit
   * mode. After a name that is taken or a failed move, the field stays open for another try.
   */
  protected async changeName(newName: string, event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    // Blank input stays empty and ends editing without a change. The ending is added before the
    // comparison, so typing "picture" for `picture.png` also counts as unchanged.
    const name = newName.trim() && this.withEnding(newName.trim());
    if (!name || name === this.file().name) {
      this.editMode.set(false);
      return;
    }

    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      const { path, folder } = placeOf(this.file());
      const target = `${folder}${CoreTextUtils.instance.removeSpecialCharactersForFiles(name)}`;
      // Finding a file under the target name is the bad case here; a rejected lookup means that
      // the name is free.
      if (await promiseWorks(CoreFile.instance.getFile(target))) {
        void CoreDomUtils.instance.showErrorModal('core.errorfileexistssamename', true);
        // The `finally` block still takes the loading indicator away.
        return;
      }
      const file = await CoreFile.instance.moveFile(path, target);
      this.editMode.set(false);
      // The row shows the new name even before the host reacts to `onRename`.
      await this.show(file);
      this.onRename.emit({ file });
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorrenamefile', true);
    } finally {
      void loading.dismiss();
    }
  }

  protected async deleteFile(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    try {
      // If this rejects, the removal is skipped and the `catch` block takes over.
      await CoreDomUtils.instance.showDeleteConfirm('core.confirmdeletefile');
      await CoreFile.instance.removeFileByFileEntry(this.file());
      // Sent after the removal has succeeded, so the host can drop the row.
      this.onDelete.emit();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordeletefile', true);
    }
  }

  /** Whoever calls a picture "Whale" still means a picture. */
  private withEnding(name: string): string {
    const ending = CoreMimetypeUtils.instance.getFileExtension(this.file().name);
    // For `picture.png`, "Whale" becomes "Whale.png" and "whale.jpg" is left alone. If the present
    // name has no ending, the typed one is used as it is.
    return ending && !CoreMimetypeUtils.instance.getFileExtension(name) ? `${name}.${ending}` : name;
  }

  /**
   * Name, ending and icon appear at once because they come from the name alone; size and time
   * follow when the metadata has been read.
   */
  private async show(file: DeviceFileEntry): Promise<void> {
    this.fileName.set(file.name);
    this.fileExtension.set(CoreMimetypeUtils.instance.getFileExtension(file.name) ?? '');
    this.fileIcon.set(CoreMimetypeUtils.instance.getFileIcon(file.name));
    const metadata = await ignoreErrors(CoreFile.instance.getMetadata(file));
    // Tests the metadata and not the size, so an empty file still gets a size, while unreadable
    // metadata leaves the text blank.
    this.size.set(metadata ? CoreTextUtils.instance.bytesToSize(metadata.size, 2) : '');
    const time = metadata?.modificationTime.getTime();
    this.timemodified.set(time ? CoreTimeUtils.instance.userDate(time, 'core.strftimedatetimeshort') : '');
  }
}

/**
 * Splits `tmp/picture.png` into that path and the folder `tmp/`, slash included, so a new name can
 * be appended directly. Without a slash, `lastIndexOf` gives -1 and the folder is empty.
 */
function placeOf(file: DeviceFileEntry): { path: string; folder: string } {
  const path = CoreFile.instance.removeBasePath(file.toURL());
  return { path, folder: path.slice(0, path.lastIndexOf('/') + 1) };
}
