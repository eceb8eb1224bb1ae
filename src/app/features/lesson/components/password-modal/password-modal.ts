/*
 * Shows a form with the password field and hands its content to whoever opened the modal. The
 * button and the enter key lead to the same method, which announces the submission and then
 * dismisses with the text. Whether the password is right is not checked here.
 */
import { Component, ElementRef, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { AddonModLessonPasswordFieldComponent } from './password-field';

/** Asks for the password of a lesson. Closes with what was typed, or with nothing. */
@Component({
  selector: 'page-addon-mod-lesson-password-modal',
  imports: [
    AddonModLessonPasswordFieldComponent,
    CoreModalHeaderComponent,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    TranslatePipe,
  ],
  template: `
    <ion-header [modalTitle]="'core.login.password' | translate" (close)="closeModal()" />
    <ion-content class="addon-mod_lesson-password-modal">
      <form #passwordForm novalidate (submit)="submitPassword($event, field.password())">
        <ion-card>
          <addon-mod-lesson-password-field #field (entered)="submitPassword($event, field.password())" />
        </ion-card>
        <div class="core-actions">
          <ion-button type="submit">
            {{ 'addon.mod_lesson.continue' | translate }}
            <ion-icon slot="end" name="arrow-forward" aria-hidden="true" />
          </ion-button>
        </div>
      </form>
    </ion-content>
  `,
})
export class AddonModLessonPasswordModalPage {
  /**
   * Undefined until the view has been rendered. Both ways out pass it along with their form event.
   */
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('passwordForm');

  protected submitPassword(event: Event, password: string): void {
    // Without this the browser would carry out its own form submission and load a page.
    event.preventDefault();
    event.stopPropagation();
    // Announced before the dismissal, while the form element still belongs to an open modal.
    CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, CoreSites.instance.getCurrentSiteId());
    // An untouched field gives an empty string, which differs from the undefined of a cancelled
    // modal.
    void ModalController.instance.dismiss(password);
  }

  /**
   * Closing counts as cancelling the form, so it triggers a different event from a submission.
   */
  protected closeModal(): void {
    CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), CoreSites.instance.getCurrentSiteId());
    void ModalController.instance.dismiss();
  }
}
