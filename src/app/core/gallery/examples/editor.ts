/*
 * Shows the rich text editor empty, in a list row and with a long text, each with a form control
 * of its own. The first editor is drawn only when the app has started; the other two are there
 * from the beginning.
 */
import { Component, signal } from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreInit } from '@/singletons/companions';
import { GalleryState } from '../state';

@Component({
  selector: 'app-gallery-editor',
  imports: [CoreRichTextEditorComponent, GalleryState, IonCard, IonItem, IonLabel],
  template: `
    <app-gallery-state name="Empty">
      @if (started()) {
        <core-rich-text-editor [control]="empty" placeholder="Write your reply here" elementId="gallery" />
      }
    </app-gallery-state>
    <app-gallery-state name="In a row, with a label">
      <ion-card style="margin: 0">
        <ion-item>
          <div style="width: 100%; padding-block: 12px">
            <ion-label>Feedback for the author</ion-label>
            <core-rich-text-editor [control]="feedback" />
          </div>
        </ion-item>
      </ion-card>
    </app-gallery-state>
    <app-gallery-state name="Long">
      <core-rich-text-editor [control]="long" placeholder="Answer" />
    </app-gallery-state>
  `,
})
export class EditorExample {
  /** Drafts belong to a site; other screens open only once that is known. */
  protected readonly started = signal(false);
  /**
   * The control exists before its editor does, so it can be handed over as soon as the condition
   * in the template holds.
   */
  protected readonly empty = new FormControl('');
  protected readonly feedback = new FormControl('<p>Your <strong>map</strong> is clear.</p>');
  /**
   * The expression at the end adds twelve equal paragraphs. The line breaks between the elements
   * are part of the string, but HTML doesn't show them.
   */
  protected readonly long = new FormControl(`
    <h3>Between the tides</h3><p>Twice a day the sea leaves the <em>flats</em>, and twice a day it comes back.</p>
    <ul><li>Lugworms live in the sand.</li><li>Terns dive for small fish.</li></ul><h4>What we saw</h4>
    ${'<p>The water rose slowly around the posts, and the birds moved to the higher ground.</p>'.repeat(12)}`);

  constructor() {
    // The callback runs after the constructor even if the app has long been ready, so the signal
    // is still false when the page is constructed. Setting it then adds the first editor without
    // further work.
    void CoreInit.instance.ready().then(() => this.started.set(true));
  }
}
