import {
  Component,
  DestroyRef,
  ElementRef,
  afterNextRender,
  afterRenderEffect,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUtils } from '@/singletons/companions';
import { CoreEditorCommand, EDITOR_COMMANDS } from './commands';

/** A finger needs this width, in pixels. */
const BUTTON_WIDTH = 48;

/** Below this width and height a screen is a phone's. */
const PHONE_SIZE = 576;

/** The buttons of the rich text editor: one row, in pages where they don't fit. */
@Component({
  selector: 'core-rich-text-toolbar',
  imports: [IonIcon, TranslatePipe],
  templateUrl: './toolbar.html',
  styleUrl: './toolbar.css',
  // Pressed here, the caret and the selection must stay where they are in the text.
  host: { '(mousedown)': 'mouseDownAction($event)' },
})
export class CoreRichTextToolbarComponent {
  /** Whether formatted text is written, not its source. */
  readonly rteEnabled = input(true);
  /** For each element, whether the caret stands in one. */
  readonly toolbarStyles = input<Readonly<Record<string, boolean>>>({});

  readonly format = output<CoreEditorCommand>();
  readonly scanQR = output<void>();
  readonly toggleEditor = output<void>();
  readonly hideToolbar = output<void>();

  protected readonly commands = EDITOR_COMMANDS;
  protected readonly canScanQR = CoreUtils.instance.canScanQR();
  protected readonly isPhone = signal(false);

  private readonly width = signal(0);
  private readonly buttonCount = computed(
    () => EDITOR_COMMANDS.length + 1 + Number(this.canScanQR) + Number(this.isPhone()),
  );
  protected readonly numToolbarButtons = computed(() => {
    const fitting = Math.floor(this.width() / BUTTON_WIDTH);
    // The arrows take the room of two.
    return fitting >= this.buttonCount() ? this.buttonCount() : Math.max(fitting - 2, 1);
  });
  protected readonly toolbarArrows = computed(() => this.numToolbarButtons() < this.buttonCount());
  protected readonly toolbarPrevHidden = signal(true);
  protected readonly toolbarNextHidden = signal(true);

  /** The one button that the tab key stops at; arrow keys lead to the others. */
  private readonly lastFocused = signal('core.editor.bold');
  protected readonly tabStop = computed(() => (this.rteEnabled() ? this.lastFocused() : 'core.editor.toggle'));

  private readonly slider = viewChild.required<ElementRef<HTMLElement>>('slider');

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const sizes = new ResizeObserver(([{ contentRect }]) => {
      this.width.set(contentRect.width);
      this.isPhone.set(Math.min(innerWidth, screen.width, screen.height) < PHONE_SIZE);
    });
    afterNextRender(() => sizes.observe(element));
    inject(DestroyRef).onDestroy(() => sizes.disconnect());

    afterRenderEffect(() => {
      // The buttons have their widths only now.
      this.numToolbarButtons();
      this.updateToolbarArrows();
    });
  }

  protected mouseDownAction(event: Event): void {
    event.preventDefault();
  }

  protected stopBubble(event: Event): void {
    event.stopPropagation();
  }

  protected updateToolbarArrows(): void {
    const { scrollLeft, clientWidth, scrollWidth } = this.slider().nativeElement;
    // In right-to-left layouts the position is negative.
    const position = Math.abs(scrollLeft);
    this.toolbarPrevHidden.set(position <= 1);
    this.toolbarNextHidden.set(position + clientWidth >= scrollWidth - 1);
  }

  protected slide(pages: 1 | -1): void {
    const slider = this.slider().nativeElement;
    const forward = this.isRtl() ? -1 : 1;
    slider.scrollBy({ left: pages * forward * slider.clientWidth, behavior: 'smooth' });
  }

  protected focused(event: FocusEvent): void {
    const name = (event.target as HTMLElement).dataset['name'];
    if (name) {
      this.lastFocused.set(name);
    }
  }

  /** Arrow keys walk through the buttons, as in every toolbar. */
  protected moveByKey(event: KeyboardEvent): void {
    const slider = this.slider().nativeElement;
    const buttons = Array.from(slider.querySelectorAll<HTMLElement>('button:enabled'));
    const position = buttons.indexOf(event.target as HTMLElement);
    const forward = this.isRtl() ? -1 : 1;
    const target = {
      ArrowRight: position + forward,
      ArrowLeft: position - forward,
      Home: 0,
      End: buttons.length - 1,
    }[event.key];
    const next = target === undefined ? undefined : buttons[target];
    if (next) {
      event.preventDefault();
      next.focus();
    }
  }

  private isRtl(): boolean {
    return getComputedStyle(this.slider().nativeElement).direction === 'rtl';
  }
}
