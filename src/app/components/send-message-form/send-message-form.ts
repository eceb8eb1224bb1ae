import {
  Component,
  DestroyRef,
  ElementRef,
  afterNextRender,
  afterRenderEffect,
  computed,
  inject,
  input,
  model,
  output,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';
import { CoreApp, CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents, listenToSite } from '@/singletons/events';

/** The bar at the foot of a conversation. Bind its text in both directions: a message that isn't sent comes back. */
@Component({
  selector: 'core-send-message-form',
  imports: [CoreAutoFocusDirective, IonButton, IonIcon, TranslatePipe],
  templateUrl: 'send-message-form.html',
  styleUrl: 'send-message-form.css',
})
export class CoreSendMessageFormComponent {
  /** Empty again when it is submitted. */
  readonly message = model('');
  readonly placeholder = input('');
  readonly sendDisabled = input(false);
  /** The field takes the focus when it appears. */
  readonly showKeyboard = input(false);

  readonly onSubmit = output<string>();
  /** The bar has become higher or lower. */
  readonly onResize = output<void>();

  protected readonly canSend = computed(() => !this.sendDisabled() && !!this.message()?.trim());

  private readonly field = viewChild.required<ElementRef<HTMLTextAreaElement>>('field');
  private sendOnEnter = !CoreApp.instance.isMobile();
  private height = 0;

  constructor() {
    void this.readSetting();
    listenToSite<{ sendOnEnter: boolean }>(
      CoreEvents.SEND_ON_ENTER_CHANGED,
      ({ sendOnEnter }) => (this.sendOnEnter = sendOnEnter),
    );
    afterRenderEffect(() => this.fitHeight(this.message()));
    // Asking for the height would make the browser lay out the page once more; this is told it.
    const sizes = new ResizeObserver(([{ borderBoxSize }]) => this.heightChanged(borderBoxSize[0].blockSize));
    afterNextRender(() => sizes.observe(this.field().nativeElement));
    inject(DestroyRef).onDestroy(() => sizes.disconnect());
  }

  protected submit(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    if (this.canSend()) {
      const text = this.message().trim();
      this.message.set('');
      const { nativeElement: field } = this.field();
      // The button can't keep the focus when there is nothing to send.
      if (field.form?.contains(document.activeElement)) {
        field.focus();
      }
      this.onSubmit.emit(text);
    }
  }

  /** Enter sends or begins a new line, as the user chose. */
  protected enter(event: Event): void {
    // While a word is being composed, Enter chooses it.
    if (this.sendOnEnter && !(event as KeyboardEvent).isComposing) {
      this.submit(event);
    }
  }

  private async readSetting(): Promise<void> {
    const setting = CoreConstants.SETTINGS_SEND_ON_ENTER;
    this.sendOnEnter = !!(await CoreConfig.instance.get<number>(setting, Number(this.sendOnEnter)));
  }

  /** The field grows with its text, up to the limit of its styles. One line is as high as it is by itself. */
  private fitHeight(text: string): void {
    const { nativeElement: field } = this.field();
    field.style.height = '';
    if (text) {
      field.style.height = `${field.scrollHeight}px`;
    }
  }

  private heightChanged(height: number): void {
    if (this.height && this.height !== height) {
      this.onResize.emit();
    }
    this.height = height;
  }
}
