import { Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { ModalController } from '@/singletons/platform';
import { CoreIframeComponent } from '../iframe/iframe';
import { CoreModalHeaderComponent } from '../page-header/modal-header';

export interface CoreRecaptchaResult {
  /** The site took the answer back because too much time had passed. */
  expired: boolean;
  value: string;
}

/** What the challenge calls on its own window when it can, so that nothing needs to be sent. */
type ChallengeWindow = Window & {
  recaptchacallback?: (value: string) => void;
  recaptchaexpiredcallback?: () => void;
};

/** Shows the site's own page with the challenge, and closes with the answer. */
@Component({
  selector: 'core-recaptcha-modal',
  imports: [CoreIframeComponent, CoreModalHeaderComponent, IonContent, TranslatePipe],
  templateUrl: 'recaptcha-modal.html',
  host: { '(window:message)': 'onIframeMessage($event)' },
})
export class CoreRecaptchaModalComponent {
  readonly recaptchaUrl = input.required<string>();

  private expired = false;
  private value = '';
  private frame?: HTMLIFrameElement;

  protected frameLoaded(frame: HTMLIFrameElement): void {
    this.frame = frame;
    try {
      const challenge = frame.contentWindow as ChallengeWindow;
      challenge.recaptchacallback = (value) => this.onRecaptchaCallback(value);
      challenge.recaptchaexpiredcallback = () => this.onRecaptchaExpiredCallback();
    } catch {
      // A page of another origin keeps its window to itself: it sends messages.
    }
  }

  protected onIframeMessage(event: MessageEvent<unknown>): void {
    // Any page can send such messages: only those of the challenge count.
    if (!event.source || event.source !== this.frame?.contentWindow) {
      return;
    }
    const { environment, context, action, value } = (event.data ?? {}) as Partial<Record<string, unknown>>;
    if (environment !== 'radudiduz' || context !== 'recaptcha') {
      return;
    }
    if (action === 'callback' && typeof value === 'string') {
      this.onRecaptchaCallback(value);
    } else if (action === 'expired') {
      this.onRecaptchaExpiredCallback();
    }
  }

  private onRecaptchaCallback(value: string): void {
    this.expired = false;
    this.value = value;
    this.closeModal();
  }

  /** The modal stays open, so that the user can try again. */
  private onRecaptchaExpiredCallback(): void {
    this.expired = true;
    this.value = '';
  }

  protected closeModal(): void {
    const result: CoreRecaptchaResult = { expired: this.expired, value: this.value };
    void ModalController.instance.dismiss(result);
  }
}
