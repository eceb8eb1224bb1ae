import { Injectable } from '@angular/core';
import type { AlertButton, AlertOptions } from '@ionic/angular';
import { CoreCanceledError } from '@/classes/errors';
import { CoreApp, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { holdInput } from '@/singletons/hold-input';
import { CoreOverlays, CorePromptButton } from '@/singletons/overlays';
import { AlertController, LoadingController, ToastController, Translate } from '@/singletons/platform';
import { ignoreErrors, wait } from '../utils/promises';
import { treatAnchors } from './anchors';
import { CoreDelayedLoadingElement } from './loading';

const OK_ROLE = 'ok';
const PROMPT_INPUT = 'promptinput';

/** Within this time a second tap is taken for a mistake. */
const PATIENCE_MS = 1000;

interface DisplayedAlert {
  message: string;
  creation: Promise<HTMLIonAlertElement>;
}

/** Alerts, questions, toasts and loading overlays. */
@Injectable({ providedIn: 'root' })
export class CoreDialogs {
  /** The alerts that are open or about to open, by their header and message. */
  private readonly displayedAlerts = new Map<string, DisplayedAlert>();

  async showAlertWithOptions(options: AlertOptions = {}, autocloseTime = 0): Promise<HTMLIonAlertElement> {
    let message = String(options.message ?? '');
    const hasHTMLTags = CoreTextUtils.instance.hasHTMLTags(message);
    if (hasHTMLTags) {
      message = await CoreTextUtils.instance.formatText(message);
    }

    const key = JSON.stringify([options.header ?? '', message]);
    const displayed = this.displayedAlerts.get(key) ?? this.findLongerAlert(message);
    if (displayed) {
      return displayed.creation;
    }
    this.closeShorterAlerts(message);

    // Noted before the alert exists: the same failure often arrives twice in one moment.
    const creation = createAlert({ ...options, message });
    this.displayedAlerts.set(key, { message, creation });
    const forget = (): void => {
      this.displayedAlerts.delete(key);
    };
    const alert = await creation.catch((error: unknown) => {
      forget();
      throw error;
    });
    void alert.onWillDismiss().then(forget);
    void alert.present().then(() => {
      if (hasHTMLTags) {
        treatAnchors(alert.querySelector('.alert-message'));
      }
    });
    if (autocloseTime > 0) {
      this.closeLater(alert, options, autocloseTime);
    }
    return alert;
  }

  /** Where the app says what is wrong and leads the user on, the failed page says the first half too. */
  private findLongerAlert(message: string): DisplayedAlert | undefined {
    return [...this.displayedAlerts.values()].find((displayed) => displayed.message.startsWith(`${message}<br>`));
  }

  private closeShorterAlerts(message: string): void {
    for (const displayed of this.displayedAlerts.values()) {
      if (message.startsWith(`${displayed.message}<br>`)) {
        void displayed.creation.then((alert) => alert.dismiss());
      }
    }
  }

  private closeLater(alert: HTMLIonAlertElement, options: AlertOptions, time: number): void {
    const timer = setTimeout(async () => {
      await alert.dismiss(undefined, 'timeout');
      const isCancel = (button: AlertButton | string): button is AlertButton =>
        typeof button !== 'string' && button.role === 'cancel' && !!button.handler;
      options.buttons?.find(isCancel)?.handler?.({});
    }, time);
    void alert.onWillDismiss().then(() => clearTimeout(timer));
  }

  showAlert(
    header: string | undefined,
    message: string | undefined,
    buttonText?: string,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement> {
    const buttons = [buttonText || Translate.instance.instant('core.ok')];
    return this.showAlertWithOptions({ header, message, buttons }, autocloseTime);
  }

  showAlertTranslated(
    header: string | undefined,
    message: string | undefined,
    buttonText?: string,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement> {
    const translate = (text?: string): string | undefined => text && Translate.instance.instant(text);
    return this.showAlert(translate(header), translate(message), translate(buttonText), autocloseTime);
  }

  async showConfirm(
    message: string,
    header?: string,
    okText?: string,
    cancelText?: string,
    options: AlertOptions = {},
  ): Promise<void> {
    const classes = [options.cssClass ?? ''].flat().join(' ');
    // A second tap would ask once more, and what is agreed to would be done twice.
    const letThrough = holdInput();
    const asked = this.showAlertWithOptions({
      ...options,
      header,
      message,
      cssClass: header ? classes : `${classes} core-nohead`,
      buttons: questionButtons(okText, cancelText),
    });
    // Not for long: the dialog itself may have to come over a slow network.
    const covered = Promise.race([asked.then((alert) => alert.present()), wait(PATIENCE_MS)]);
    void ignoreErrors(covered).then(letThrough);
    // The way it closes is the answer, whichever way that is. So one question asked twice gives both callers the answer.
    const { role } = await (await asked).onWillDismiss();
    if (role !== OK_ROLE) {
      throw new CoreCanceledError();
    }
  }

  showDeleteConfirm(
    translateMessage = 'core.areyousure',
    translateArgs: Record<string, unknown> = {},
    options?: AlertOptions,
  ): Promise<void> {
    const { instance: translate } = Translate;
    const message = translate.instant(translateMessage, translateArgs);
    return this.showConfirm(message, undefined, translate.instant('core.delete'), undefined, options);
  }

  async showPrompt(
    message: string,
    header?: string,
    placeholder: string = Translate.instance.instant('core.login.password'),
    type: 'password' | 'text' | 'email' | 'number' | 'search' | 'tel' | 'url' | 'textarea' = 'password',
  ): Promise<string> {
    const alert = await this.showAlertWithOptions({
      header,
      message,
      inputs: [{ name: PROMPT_INPUT, placeholder, type }],
      buttons: questionButtons(),
    });
    const { role, data } = await alert.onWillDismiss<{ values?: Record<string, string> }>();
    if (role !== OK_ROLE) {
      // Without a reason: nothing went wrong.
      return Promise.reject();
    }
    return data?.values?.[PROMPT_INPUT] ?? '';
  }

  async showTextareaPrompt(
    title: string,
    message: string,
    buttons: (string | CorePromptButton)[],
    placeholder = '',
  ): Promise<void> {
    await CoreOverlays.openModal('textarea', { title, message, buttons, placeholder });
  }

  async showDownloadAppNoticeModal(message: string, link?: string): Promise<void> {
    const { instance: translate } = Translate;
    const buttons: AlertButton[] = [{ text: translate.instant('core.ok'), role: 'cancel' }];
    if (link) {
      buttons.push({
        text: translate.instant('core.download'),
        handler: () => CoreUtils.instance.openInBrowser(link),
      });
    }
    const alert = await createAlert({ message, buttons });
    await alert.present();
    if (!CoreApp.instance.isAndroid() && !CoreApp.instance.isIOS()) {
      treatAnchors(alert.querySelector('.alert-message'));
    }
  }

  async showToast(text: string, needsTranslate = false, duration = 2000, cssClass = ''): Promise<HTMLIonToastElement> {
    const message = escapeHTML(needsTranslate ? Translate.instance.instant(text) : text);
    const toast = await ToastController.instance.create({ message, duration, cssClass, position: 'bottom' });
    void toast.present();
    return toast;
  }

  async showModalLoading(text?: string, needsTranslate = false): Promise<CoreDelayedLoadingElement> {
    const letThrough = holdInput();
    const shown = !text || needsTranslate ? Translate.instance.instant(text || 'core.loading') : text;
    // Without a network the overlay itself may not have arrived yet. Nobody may lose work for that.
    const loading = await ignoreErrors(LoadingController.instance.create({ message: escapeHTML(shown) }));
    const element = new CoreDelayedLoadingElement(letThrough, loading);
    void element.present();
    return element;
  }
}

/** What cleans the message is as large as a tenth of the first download, and nobody needs it before the first alert. */
async function createAlert(options: AlertOptions & { message: string }): Promise<HTMLIonAlertElement> {
  const { cleanPlainMarkup } = await import('./clean-html');
  // A dialog without a header has a name all the same.
  const htmlAttributes = { 'aria-label': Translate.instance.instant('core.notice') };
  return AlertController.instance.create({ htmlAttributes, ...options, message: cleanPlainMarkup(options.message) });
}

function questionButtons(okText?: string, cancelText?: string): AlertButton[] {
  return [
    { text: cancelText || Translate.instance.instant('core.cancel'), role: 'cancel' },
    { text: okText || Translate.instance.instant('core.ok'), role: OK_ROLE },
  ];
}
