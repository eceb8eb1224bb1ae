/*
 * Takes a text and the details needed to format it as inputs, and offers the template two actions:
 * closing the modal and copying the text. Nothing is handed back to the opener when it closes.
 */
import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreFileComponent } from '@/components/file/file';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUtils } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';

/** A text on a page of its own, with its files. */
@Component({
  selector: 'page-core-viewer-text',
  imports: [
    CoreFileComponent,
    CoreFormatTextDirective,
    CoreModalHeaderComponent,
    IonButton,
    IonCard,
    IonContent,
    IonFooter,
    IonIcon,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: 'text.html',
  styleUrl: 'text.css',
})
export class CoreViewerTextPage {
  readonly title = input('');
  /**
   * Serves both the template and copyText(), and defaults to an empty string, so copying never
   * passes undefined.
   */
  readonly content = input('');
  /**
   * This input and those below have no default: they stay undefined until the opener sets them,
   * and the template has to cope with that.
   */
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  readonly files = input<CoreWSFileRecord[]>();
  readonly filter = input<boolean>();
  readonly contextLevel = input<string>();
  readonly instanceId = input<number>();
  readonly courseId = input<number>();
  readonly displayCopyButton = input<boolean>();

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  protected copyText(): void {
    // Copies the input exactly as it was given, so any markup in it is copied too, not the text as
    // displayed.
    void CoreUtils.instance.copyToClipboard(this.content());
  }
}
