/*
 * Shows a modal with one password field and passes what was typed to whoever opened it. Each input
 * event copies the field into a signal, which enables the button and supplies the text to submit.
 * The Enter key and the form's submit event lead to the same method. Both ways out first announce
 * what became of the form, then dismiss the modal, with the text or without any.
 */
import { Component, ElementRef, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreShowPasswordComponent } from '@/components/show-password/show-password';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';

/** Asks for the key of a course. Closes with what was typed, or with nothing. */
@Component({
  selector: 'page-core-courses-self-enrol-password',
  imports: [
    CoreAutoFocusDirective,
    CoreModalHeaderComponent,
    CoreShowPasswordComponent,
    IonButton,
    IonContent,
    IonInput,
    IonItem,
    TranslatePipe,
  ],
  template: `
    <ion-header [modalTitle]="'core.courses.selfenrolment' | translate" (close)="close()" />
    <ion-content class="ion-padding">
      <form #enrolPasswordForm novalidate (submit)="submitPassword($event, password())">
        <ion-item>
          <core-show-password name="password">
            <ion-input
              core-auto-focus
              name="password"
              type="password"
              autocomplete="off"
              enterkeyhint="go"
              [clearOnEdit]="false"
              [placeholder]="'core.courses.password' | translate"
              [attr.aria-label]="'core.courses.password' | translate"
              (ionInput)="password.set($event.detail.value ?? '')"
              (keydown.enter)="submitPassword($event, password())"
            />
          </core-show-password>
        </ion-item>
        <div class="core-actions">
          <ion-button type="submit" [disabled]="!password()">{{ 'core.courses.enrolme' | translate }}</ion-button>
        </div>
      </form>
    </ion-content>
  `,
})
export class CoreCoursesSelfEnrolPasswordPage {
  protected readonly password = signal('');

  /**
   * Undefined until the view exists. Needed just to name the form in the submitted and cancelled
   * events.
   */
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('enrolPasswordForm');

  /**
   * Stopping the default keeps the browser from sending the form itself, and keeps Enter in the
   * field from also causing a submit event, which would run this a second time.
   */
  protected submitPassword(event: Event, password: string): void {
    event.preventDefault();
    event.stopPropagation();
    // The button is disabled while the field is empty, but Enter still gets here; the modal then
    // stays open. The text is passed on as typed, without trimming.
    if (password) {
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, CoreSites.instance.getCurrentSiteId());
      void ModalController.instance.dismiss(password);
    }
  }

  /**
   * Dismisses without data, which is how the opener can tell a cancelled form from a submitted
   * one, whose text is never empty.
   */
  protected close(): void {
    CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), CoreSites.instance.getCurrentSiteId());
    void ModalController.instance.dismiss();
  }
}
