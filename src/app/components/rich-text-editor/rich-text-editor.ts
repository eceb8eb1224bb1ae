import {
  Component,
  DestroyRef,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { AbstractControl, ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLongPressDirective } from '@/directives/long-press';
import { CoreTextDraft } from '@/services/unsaved/drafts';
import type { CoreFormActionData } from '@/services/utils/dom/forms';
import { CoreDomUtils, CoreSites, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreEditorCaret, CoreEditorCommand } from './commands';
import {
  CoreEditedFiles,
  dropFrozenStyles,
  fillArea,
  pastedContent,
  showFiles,
  textOfArea,
  textOfSource,
} from './content';
import { CoreRichTextToolbarComponent } from './toolbar';

/**
 * A field for formatted text. The text lives in the control of the screen, as HTML with the plain addresses of all
 * files.
 */
@Component({
  selector: 'core-rich-text-editor',
  imports: [CoreLongPressDirective, CoreRichTextToolbarComponent, IonIcon, TranslatePipe],
  templateUrl: './rich-text-editor.html',
  styleUrl: './rich-text-editor.css',
  host: {
    '(click)': 'focusOnTap($event)',
    '(focusout)': 'leave($event)',
    '(document:selectionchange)': 'updateToolbarStyles()',
    '(document:visibilitychange)': 'draft.saveNow()',
    '(window:pagehide)': 'draft.saveNow()',
  },
  // Screens may also name the field of their form on the element.
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: CoreRichTextEditorComponent, multi: true }],
})
export class CoreRichTextEditorComponent implements ControlValueAccessor {
  /** Holds the text. */
  readonly control = input<AbstractControl | null>();
  readonly placeholder = input<string>('');
  /** Under which the text stands in the form around the editor. */
  readonly name = input<string>();
  /** What the edited item belongs to. */
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  /** Whether what is written is kept on the device until the form is sent or given up. */
  readonly autoSave = input<boolean | string>(true);
  /** For a text with marks of its own, which is no HTML: it is kept as it is typed. */
  readonly plain = input(false);
  /** Whether the user can write at once when the field appears. */
  readonly startsFocused = input(false);

  // Which draft belongs to the field.
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<string | number>();
  readonly elementId = input<string>();
  readonly draftExtraParams = input<Readonly<Record<string, unknown>> | null>();

  /** The new text, each time the user changes it. */
  readonly contentChanged = output<string>();

  protected readonly id = `core-rich-text-editor-${CoreUtils.instance.getUniqueId('CoreRichTextEditorComponent')}`;
  protected readonly ready = signal(false);
  private readonly showsFormats = signal(false);
  protected readonly rteEnabled = computed(() => this.showsFormats() && !this.plain());
  protected readonly toolbarHidden = signal(true);
  protected readonly toolbarStyles = signal<Record<string, boolean>>({});
  protected readonly text = signal('');
  /** The element that names the field on the screen around it. */
  protected readonly labelId = signal<string | null>(null);

  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  protected readonly draft = new CoreTextDraft(this.siteId, {
    text: () => this.text(),
    write: (text) => this.write(text),
  });
  protected readonly infoMessage = this.draft.message;
  /** The user has taken back a draft that was begun before somebody else changed the text: saved, it would replace that. */
  readonly isOutdated = this.draft.isOutdated.asReadonly();
  private readonly draftId = computed(() => {
    const field = this.elementId();
    if (!field || !CoreUtils.instance.isTrueOrOne(this.autoSave())) {
      return undefined;
    }
    const extra = Object.entries(this.draftExtraParams() ?? {}).sort(([a], [b]) => (a < b ? -1 : 1));
    const item = [this.component(), this.componentId(), this.contextLevel(), this.contextInstanceId(), field];
    return JSON.stringify([
      ...item.map((part) => String(part ?? '')),
      extra.map(([name, value]) => [name, `${value}`]),
    ]);
  });

  /** Changes when a text was not written in the field, and so has to get into it. */
  private readonly given = signal({});
  private readonly editor = viewChild<ElementRef<HTMLElement>>('editor');
  private readonly field = viewChild<ElementRef<HTMLInputElement>>('field');
  private readonly textarea = viewChild<ElementRef<HTMLTextAreaElement>>('textarea');
  private caret?: CoreEditorCaret;

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private changeForm?: (text: string) => void;
  private touchForm?: () => void;

  constructor() {
    void this.readSetting();

    effect((onCleanup) => {
      const control = this.control();
      if (control) {
        untracked(() => this.writeValue(control.value));
        const changes = control.valueChanges.subscribe((value: unknown) => this.writeValue(value));
        onCleanup(() => changes.unsubscribe());
      }
    });
    effect(() => {
      const id = this.draftId();
      untracked(() => this.draft.open(id));
    });
    effect(() => {
      const area = this.editor()?.nativeElement;
      const source = this.textarea()?.nativeElement;
      this.given();
      // Who types fast goes on in the old area until the new one is there.
      const text = untracked(this.text);
      this.caret = area && new CoreEditorCaret(area);
      if (area) {
        untracked(() => this.fill(area, text));
      } else if (source) {
        source.value = text;
      }
    });

    const appearing = effect(() => {
      if (this.editor() ?? this.textarea()) {
        appearing.destroy();
        if (untracked(this.startsFocused)) {
          this.focusRTE();
        }
      }
    });

    const forms = CoreEvents.on<CoreFormActionData>(CoreEvents.FORM_ACTION, ({ form, action }) => {
      if (form?.contains(this.element)) {
        this.draft.follow(action);
      }
    });
    inject(DestroyRef).onDestroy(() => {
      forms.off();
      this.draft.saveNow();
    });
    afterNextRender(() => this.findLabel());
  }

  // The screen's side

  /** Empties the field. */
  clearText(): void {
    this.write('');
  }

  writeValue(value: unknown): void {
    const text = typeof value === 'string' ? value : '';
    if (text !== this.text()) {
      this.draft.begin(text);
      this.show(text);
    }
  }

  registerOnChange(change: (text: string) => void): void {
    this.changeForm = change;
  }

  registerOnTouched(touch: () => void): void {
    this.touchForm = touch;
  }

  // The user's side

  protected onChange(): void {
    const area = this.editor()?.nativeElement;
    if (area) {
      dropFrozenStyles(area);
    }
    const source = this.textarea()?.nativeElement.value ?? '';
    const text = area ? textOfArea(area) : this.plain() ? source : textOfSource(source);
    if (text !== this.text()) {
      this.setText(text);
      this.tell(text);
    }
    this.beginParagraph();
    this.updateToolbarStyles();
  }

  protected paste(event: ClipboardEvent): void {
    const content = event.clipboardData && pastedContent(event.clipboardData);
    if (!content) {
      this.refuseFiles(event, event.clipboardData);
      return;
    }
    event.preventDefault();
    if (content.html) {
      this.caret?.insert('insertHTML', content.html);
    }
    if (content.isWithoutPictures) {
      void CoreDomUtils.instance.showToast('core.editor.nofiles', true);
    }
    showFiles(this.editor()!.nativeElement, this.files());
  }

  /** The browser would put an address into the text that only this device knows, and only until the app is closed. */
  protected refuseFiles(event: Event, data: DataTransfer | null): void {
    if (data?.files.length) {
      event.preventDefault();
      void CoreDomUtils.instance.showToast('core.editor.nofiles', true);
    }
  }

  protected buttonAction(command: CoreEditorCommand): void {
    this.caret?.format(command);
    this.updateToolbarStyles();
  }

  protected async scanQR(): Promise<void> {
    const text = await CoreUtils.instance.scanQR();
    if (text) {
      this.caret?.insert('insertText', text);
    }
  }

  /** Goes over to the source of the text, or back. */
  protected toggleEditor(): void {
    this.showsFormats.update((enabled) => !enabled);
    afterNextRender(() => this.focusRTE(), { injector: this.injector });
  }

  protected showToolbar(): void {
    this.toolbarHidden.set(false);
  }

  protected hideToolbar(): void {
    this.toolbarHidden.set(true);
  }

  protected enterArea(): void {
    this.showToolbar();
    document.execCommand('defaultParagraphSeparator', false, 'p');
    document.execCommand('styleWithCSS', false, 'false');
    this.beginParagraph();
  }

  protected leave(event: FocusEvent): void {
    if (!this.element.contains(event.relatedTarget as Node | null)) {
      this.hideToolbar();
      this.control()?.markAsTouched();
      this.touchForm?.();
    }
  }

  protected updateToolbarStyles(): void {
    if (this.caret?.remember()) {
      this.toolbarStyles.set(this.caret.styles());
    }
  }

  /** The whole box is the field, also where it has no text. */
  protected focusOnTap({ target }: Event): void {
    const element = target as Element;
    if (!element.closest('.core-rte-editor, .core-textarea, button')) {
      this.focusRTE();
    } else if (element.matches('img, video, audio')) {
      this.caret?.goBehind(element);
    }
  }

  protected focusRTE(): void {
    if (this.caret) {
      this.caret.restore();
    } else {
      this.textarea()?.nativeElement.focus();
    }
  }

  private async readSetting(): Promise<void> {
    this.showsFormats.set(await CoreDomUtils.instance.isRichTextEditorEnabled());
    this.ready.set(true);
  }

  private write(text: string): void {
    this.show(text);
    this.tell(text);
  }

  private show(text: string): void {
    this.setText(text);
    this.given.set({});
  }

  private setText(text: string): void {
    this.text.set(text);
    const field = this.field()?.nativeElement;
    if (field) {
      // Who reads the form at this moment must not get the text of the last rendering.
      field.value = text;
    }
  }

  private fill(area: HTMLElement, text: string): void {
    fillArea(area, text, this.files());
    if (document.activeElement === area) {
      getSelection()?.selectAllChildren(area);
      getSelection()?.collapseToEnd();
      this.beginParagraph();
    }
  }

  /** In an empty area the first line would be the only one without a paragraph. */
  private beginParagraph(): void {
    const area = this.editor()?.nativeElement;
    if (area && document.activeElement === area && !area.hasChildNodes()) {
      const paragraph = document.createElement('p');
      paragraph.append(document.createElement('br'));
      area.append(paragraph);
      getSelection()?.setPosition(paragraph, 0);
    }
  }

  private files(): CoreEditedFiles {
    return { siteId: this.siteId, component: this.component(), componentId: this.componentId() };
  }

  private tell(text: string): void {
    const control = this.control();
    if (control) {
      control.setValue(text);
      control.markAsDirty();
    } else {
      this.changeForm?.(text);
    }
    this.contentChanged.emit(text);
    this.draft.changed();
  }

  /** Many screens have the name of the field above it, not in it. */
  private findLabel(): void {
    const label = this.element.closest('ion-item')?.querySelector('ion-label');
    // Until the framework has drawn the label, its `textContent` is empty.
    if (label && CoreTextUtils.instance.cleanTags(label.innerHTML, true).trim()) {
      label.id ||= `${this.id}-label`;
      this.labelId.set(label.id);
    }
  }
}
