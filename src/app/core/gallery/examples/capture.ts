/*
 * Tries out the capture of pictures, video and sound and shows the outcome as text. A button hands
 * a function to show(), which waits for the start of the app, runs it and puts its text into the
 * result.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CoreCanceledError } from '@/classes/errors';
import { CoreCaptureRequest, captureMedia, takePicture } from '@/core/emulator/capture';
import { CoreInitDelegate } from '@/services/init';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-capture',
  imports: [GalleryState, IonButton],
  template: `
    <app-gallery-state name="Press to capture">
      <ion-button fill="outline" (click)="show(picture)">Picture</ion-button>
      @for (type of types; track type) {
        <ion-button fill="outline" (click)="show(media(type))">{{ type }}</ion-button>
      }
      <p role="status">{{ result() }}</p>
    </app-gallery-state>
  `,
})
export class CaptureExample {
  protected readonly types = ['captureimage', 'video', 'audio'] as const;
  protected readonly result = signal('');
  private readonly init = inject(CoreInitDelegate);

  protected readonly picture = (): Promise<string> => takePicture();

  /**
   * Only builds the function and captures nothing yet. If it began at once, the capture would open
   * before show() has waited for the start.
   */
  protected media(type: CoreCaptureRequest['type']): () => Promise<string> {
    return async () => {
      const { name, size, type: mimetype } = await captureMedia({ type, maxTime: 60000 });
      return `${name}, ${mimetype}, ${size} bytes`;
    };
  }

  protected async show(capture: () => Promise<string>): Promise<void> {
    // This page opens while the app still starts, but what is captured goes into its files.
    await this.init.ready();
    try {
      this.result.set(await capture());
    } catch (error) {
      // Cancelling is an ordinary outcome and gets a text of its own. Any other error goes on, and
      // the result keeps what it showed before.
      if (!(error instanceof CoreCanceledError)) {
        throw error;
      }
      this.result.set('Cancelled');
    }
  }
}
