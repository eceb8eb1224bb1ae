import { Component, ElementRef, OnInit, computed, inject, input, output, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';
import { CoreSearchHistory, CoreSearchHistoryRecord } from '@/services/search-history';
import { ignoreErrors } from '@/services/utils/utils/promises';

/** The field of a search, with what was searched there before. */
@Component({
  selector: 'core-search-box',
  imports: [CoreAutoFocusDirective, IonButton, IonCard, IonIcon, IonItem, IonLabel, IonList, TranslatePipe],
  templateUrl: 'search-box.html',
  styleUrl: 'search-box.css',
  host: { '(focusout)': 'hideHistory($event)', '(keydown.escape)': 'historyShown.set(false)' },
})
export class CoreSearchBoxComponent implements OnInit {
  /** Each search has a history of its own. */
  readonly searchArea = input('');
  readonly placeholder = input<string>();
  readonly searchLabel = input<string>();
  readonly initialSearch = input('');
  /** How many characters a search takes at least. */
  readonly lengthCheck = input<number | string>(3);
  readonly autocorrect = input<string>('on');
  readonly spellcheck = input<boolean | string>(true);
  readonly autoFocus = input<boolean | string>(false);
  readonly showClear = input(true);
  readonly disabled = input(false);

  readonly onSubmit = output<string>();
  readonly onClear = output<void>();

  protected readonly searchText = signal('');
  protected readonly searched = signal('');
  protected readonly history = signal<CoreSearchHistoryRecord[]>([]);
  protected readonly historyShown = signal(false);
  protected readonly canSearch = computed(() => {
    const { length } = this.searchText();
    return !this.disabled() && length > 0 && length >= Number(this.lengthCheck());
  });

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngOnInit(): void {
    this.searchText.set(this.initialSearch() ?? '');
    void this.loadHistory();
  }

  /** A form ignores the key while its button is disabled, and on a slow phone that button follows the text late. */
  protected enterPressed(event: Event): void {
    // In some languages the key first ends a word.
    if (!(event as KeyboardEvent).isComposing) {
      void this.submitForm(event);
    }
  }

  protected async submitForm(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    if (!this.canSearch()) {
      return;
    }
    const text = this.searchText();
    this.searched.set(text);
    this.historyShown.set(false);
    this.onSubmit.emit(text);
    if (matchMedia('(pointer: coarse)').matches) {
      // The keyboard of a phone would cover what is found.
      (document.activeElement as HTMLElement | null)?.blur();
    }

    // The search itself doesn't depend on its history.
    await ignoreErrors(CoreSearchHistory.instance.saveSearch(this.searchArea(), text));
    await this.loadHistory();
  }

  protected clearForm(): void {
    this.searchText.set('');
    this.searched.set('');
    this.onClear.emit();
  }

  protected historyClicked(text: string, event: Event): void {
    this.searchText.set(text);
    void this.submitForm(event);
  }

  protected showHistory(): void {
    this.historyShown.set(this.history().length > 0);
  }

  protected hideHistory(event: FocusEvent): void {
    if (!this.element.contains(event.relatedTarget as Node | null)) {
      this.historyShown.set(false);
    }
  }

  private async loadHistory(): Promise<void> {
    const history = CoreSearchHistory.instance.getSearchHistory(this.searchArea());
    this.history.set((await ignoreErrors(history)) ?? []);
  }
}
