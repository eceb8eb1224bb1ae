/*
 * Asks a site for a password reset by username or by email address, and turns the reply into a
 * message or a step back. resetPassword checks the form, sends one of the two arguments with the
 * other left empty, and hands the reply to treatResponse. That sorts it by status: data errors and
 * unsent messages keep the user here with the form as it was, and other replies lead back to the
 * previous page. Thrown errors are shown in a modal too.
 */
import { Component, ElementRef, OnInit, inject, input, viewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreLoginHelperProvider, CoreLoginRequestPasswordResetResult } from '@/core/login/services/helper';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { Platform, Translate } from '@/singletons/platform';

/** Replies after which no message was sent, though the site found nothing wrong with the request. */
const notSent = ['emailpasswordconfirmnotsent', 'emailpasswordconfirmnoemail'];

/** Asks a site to send the way to a new password. */
@Component({
  selector: 'page-core-login-forgotten-password',
  imports: [
    CoreAutoFocusDirective,
    CorePageHeaderComponent,
    IonButton,
    IonContent,
    IonInput,
    IonItem,
    IonRadio,
    IonRadioGroup,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './forgotten-password.html',
  styleUrl: '../../login.css',
})
export class CoreLoginForgottenPasswordPage implements OnInit {
  private readonly loginHelper = inject(CoreLoginHelperProvider);
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('resetPasswordForm');

  readonly siteUrl = input('');
  readonly username = input<string>();

  protected readonly autoFocus = Platform.instance.is('tablet');
  protected readonly myForm = new FormGroup({
    field: new FormControl<'username' | 'email'>('username', { nonNullable: true, validators: Validators.required }),
    value: new FormControl('', { nonNullable: true, validators: Validators.required }),
  });

  ngOnInit(): void {
    // Done here and not where the form is made, because inputs have no bound value yet while the
    // fields are initialised.
    this.myForm.controls.value.setValue(this.username() ?? '');
  }

  protected async resetPassword(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();

    const { field, value } = this.myForm.getRawValue();
    // Stops before the loading modal is opened, so there is nothing to dismiss on this path.
    if (!value) {
      void CoreDomUtils.instance.showErrorModal('core.login.usernameoremail', true);
      return;
    }

    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      // Fixed before the request, so the reply is read against what was sent. With field "email"
      // and value "ann" the call gets '' as username and "ann" as email.
      const isMail = field === 'email';
      const response = await this.loginHelper.requestPasswordReset(
        this.siteUrl(),
        isMail ? '' : value,
        isMail ? value : '',
      );
      // Awaited so that a failure in it reaches the catch below, and the loading modal stays until
      // the step back is done.
      await this.treatResponse(response, isMail);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModal(error);
    } finally {
      await loading.dismiss();
    }
  }

  private async treatResponse(response: CoreLoginRequestPasswordResetResult, isMail: boolean): Promise<void> {
    if (response.status === 'dataerror') {
      this.showError(isMail, response.warnings ?? []);
    } else if (notSent.includes(response.status)) {
      void CoreDomUtils.instance.showErrorModal(response.notice);
    } else {
      // Comes before the navigation, while the form element still belongs to a page on display.
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), true);
      await CoreNavigator.instance.back();
      // Opened once the step back has finished, so it appears over the page the user returns to.
      void CoreDomUtils.instance.showAlert(Translate.instance.instant('core.success'), response.notice);
    }
  }

  /** The site complains about both arguments; the user filled in one. */
  protected showError(isMail: boolean, warnings: readonly { item?: string; message?: string }[]): void {
    // With isMail true, warnings on "username" and then "email" give the second one: the first is
    // about the argument that was sent empty.
    const warning = warnings.find(({ item }) => item === (isMail ? 'email' : 'username'));
    if (warning) {
      void CoreDomUtils.instance.showErrorModal(warning.message);
    }
  }
}
