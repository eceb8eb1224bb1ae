/*
 * Shows the file components in three settings: files known only by their details, a file that is
 * really written to the device, and a list of attachments that mixes both kinds. The constructor
 * starts writing two small files; the first joins the attachments, the second goes into the
 * `localFile` signal. The whole template waits for that signal, so nothing is drawn until both
 * writes are done.
 */
import { Component, inject, signal } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreFolderComponent } from '@/components/folder/folder';
import { CoreLocalFileComponent } from '@/components/local-file/local-file';
import type { DeviceFileEntry } from '@/device/file';
import type { CoreFileUploaderFile } from '@/services/file-uploader';
import { CoreFileProvider } from '@/services/file';
import { CoreInit } from '@/singletons/companions';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-files',
  imports: [
    CoreAttachmentsComponent,
    CoreFilesComponent,
    CoreFolderComponent,
    CoreLocalFileComponent,
    GalleryState,
    IonCard,
  ],
  template: `
    @if (localFile(); as file) {
      <app-gallery-state name="Files of a site">
        <ion-card>
          <core-folder name="School" />
          <core-files [files]="siteFiles" />
        </ion-card>
      </app-gallery-state>
      <app-gallery-state name="A file of the device">
        <ion-card><core-local-file manage="true" [file]="file" (onRename)="localFile.set($event.file)" /></ion-card>
      </app-gallery-state>
      <app-gallery-state name="Attachments">
        <ion-card>
          <core-attachments
            required="true"
            acceptedTypes="image .pdf"
            maxSubmissions="3"
            [maxSize]="5000000"
            [files]="attachments"
          />
        </ion-card>
      </app-gallery-state>
    }
  `,
})
export class FilesExample {
  private readonly deviceFiles = inject(CoreFileProvider);

  /**
   * The entries carry less and less: the first has every detail, the second lacks a mimetype, and
   * the last has neither extension nor date and a size of 0. 3_145_728 is 3 * 1024 * 1024.
   */
  protected readonly siteFiles = [
    { filename: 'Timetable.pdf', filesize: 184_320, timemodified: 1_798_700_000, mimetype: 'application/pdf' },
    {
      filename: 'Observations from the field trip to the rocky shore, second group.xlsx',
      filesize: 3_145_728,
      timemodified: 1_798_700_000,
    },
    { filename: 'README', filesize: 0 },
  ];
  protected readonly attachments: CoreFileUploaderFile[] = [{ filename: 'Drawing.png', filesize: 52_000 }];
  protected readonly localFile = signal<DeviceFileEntry | undefined>(undefined);

  constructor() {
    void this.makeFile();
  }

  private async makeFile(): Promise<void> {
    await CoreInit.instance.ready();
    const kept = await this.deviceFiles.writeFile('tmp/gallery/Sketch of the shore.txt', 'Rocks, weed, sand.');
    // A plain array doesn't tell the view about a push, so this has to come before `localFile` is
    // set: core-attachments is created only then and finds both entries.
    this.attachments.push(Object.assign(kept, { offline: true }));
    // A rename in the view sets this signal too, so core-local-file then gets the renamed entry.
    this.localFile.set(await this.deviceFiles.writeFile('tmp/gallery/My answer.txt', 'Limpets hold on.'));
  }
}
