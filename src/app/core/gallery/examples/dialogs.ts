/*
 * Gives a number of dialogs a button each. The table pairs a label with a function that opens the
 * dialog; open() runs it on a press and sorts out its errors, so an entry needs no handling of its
 * own.
 */
import { Component } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { CoreCanceledError } from '@/classes/errors';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-dialogs',
  imports: [GalleryState, IonButton],
  template: `
    <app-gallery-state name="Press to see">
      @for (dialog of dialogs; track dialog.name) {
        <ion-button fill="outline" (click)="open(dialog.show)">{{ dialog.name }}</ion-button>
      }
    </app-gallery-state>
  `,
})
export class DialogsExample {
  /**
   * The functions put off the work, so building the table opens nothing. The loop tracks entries
   * by name, which therefore has to be unique.
   */
  protected readonly dialogs: { name: string; show: () => Promise<unknown> }[] = [
    { name: 'Error', show: () => this.dom.showErrorModal('The discussion was deleted by its author.') },
    { name: 'Network error', show: () => this.dom.showErrorModal('core.networkerrormsg', true) },
    { name: 'Question', show: () => this.dom.showDeleteConfirm() },
    { name: 'Prompt', show: () => this.dom.showPrompt('This lesson asks for a password.', 'Password') },
    { name: 'Toast', show: () => this.dom.showToast('Copied to the clipboard', false, 5000) },
    {
      name: 'Text',
      show: () =>
        CoreTextUtils.instance.viewText('Tides', '<p>The tide comes in twice a day.</p>', {
          displayCopyButton: true,
          files: [
            { filename: 'Tide table.pdf', fileurl: 'https://site.example/pluginfile.php/1/tides.pdf', filesize: 81920 },
          ],
        }),
    },
    { name: 'Image', show: () => this.dom.viewImage('assets/img/login_logo.png', 'Logo', undefined, undefined, true) },
    {
      name: 'Long prompt',
      show: () => this.dom.showTextareaPrompt('Feedback', '<p>What do you think?</p>', ['Cancel', { text: 'Send' }]),
    },
    {
      name: 'Loading',
      show: async () => {
        const loading = await this.dom.showModalLoading();
        // Nothing else here closes the loading dialog, so the timer has to. The function doesn't
        // wait for it and is done long before the five seconds are over.
        setTimeout(() => void loading.dismiss(), 5000);
      },
    },
  ];

  /**
   * Looked up at each use, so the instance is needed only when a button is pressed and not when
   * the page is made.
   */
  private get dom(): typeof CoreDomUtils.instance {
    return CoreDomUtils.instance;
  }

  protected async open(show: () => Promise<unknown>): Promise<void> {
    try {
      await show();
    } catch (error) {
      // A rejection without a value, or with CoreCanceledError, counts as a closed dialog and ends
      // here. Anything else is thrown on.
      if (error && !(error instanceof CoreCanceledError)) {
        throw error;
      }
    }
  }
}
