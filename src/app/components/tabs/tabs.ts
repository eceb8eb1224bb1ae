import {
  Component,
  ElementRef,
  computed,
  contentChildren,
  effect,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '../loading/loading';
import { CoreTabComponent } from './tab';

/** Tabs inside a page. The bar scrolls when they don't fit; it goes when there is only one. */
@Component({
  selector: 'core-tabs',
  imports: [CoreLoadingComponent, IonBadge, IonIcon, TranslatePipe],
  templateUrl: './tabs.html',
  styleUrl: './tabs.css',
})
export class CoreTabsComponent {
  /** The tab to begin with. Hidden ones count. */
  readonly selectedIndex = input(0);
  readonly hideUntil = input<unknown>(true);
  /** Others are still being looked for. The bar has its place until then, so that nothing jumps. */
  readonly moreToCome = input(false);
  /** Set when the tabs stand inside a component of a page, not in the page itself. */
  readonly parentScrollable = input<unknown>(false);
  readonly ionChange = output<CoreTabComponent>();

  protected readonly tabs = contentChildren(CoreTabComponent);
  protected readonly shownTabs = computed(() =>
    this.tabs()
      .map((tab, index) => ({ tab, index }))
      .filter(({ tab }) => tab.show()),
  );
  /** The tab itself: its place changes when others come and go. */
  private readonly selectedTab = signal<CoreTabComponent | undefined>(undefined);
  protected readonly selected = computed(() => this.tabs().findIndex((tab) => tab === this.selectedTab()));

  protected readonly showPrevButton = signal(false);
  protected readonly showNextButton = signal(false);

  private readonly bar = viewChild<ElementRef<HTMLElement>>('bar');
  private readonly slides = viewChild<ElementRef<HTMLElement>>('slides');

  constructor() {
    effect(() => {
      const shown = this.shownTabs();
      const wanted = this.selectedIndex();
      if (!this.hideUntil() || !shown.length || shown.some(({ index }) => index === this.selected())) {
        return;
      }
      // The first selection, or the selected tab went away.
      const next = shown.find(({ index }) => index === wanted) ?? shown[0];
      untracked(() => this.selectTab(next.index, false));
    });

    // The browser tells sizes when it has laid out the page. Asking for them earlier would make it do so once more.
    const sizes = new ResizeObserver(() => {
      this.slideTo(this.selected());
      this.slideChanged();
    });
    effect((onCleanup) => {
      [this.bar(), this.slides()].forEach((part) => part && sizes.observe(part.nativeElement));
      onCleanup(() => sizes.disconnect());
    });
  }

  selectTab(index: number, tellOthers = true): void {
    const tab = this.tabs()[index];
    if (!tab || tab === this.selectedTab()) {
      return;
    }
    if (tab.opensPage()) {
      tab.ionSelect.emit(tab);
      return;
    }
    this.selectedTab.set(tab);
    this.tabs().forEach((other) => other.select(other === tab));
    if (tellOthers) {
      // The first one is brought into view when the bar has its width.
      this.slideTo(index);
      this.ionChange.emit(tab);
    }
  }

  slidePrev(): void {
    this.slideBy(-1);
  }

  slideNext(): void {
    this.slideBy(1);
  }

  /** Called when the bar has moved. */
  slideChanged(): void {
    const bar = this.bar()?.nativeElement;
    if (bar) {
      // In right-to-left layouts the position is negative.
      const position = Math.abs(bar.scrollLeft);
      this.showPrevButton.set(position > 1);
      this.showNextButton.set(position + bar.clientWidth < bar.scrollWidth - 1);
    }
  }

  /** The page around the tabs came into view. */
  pageEntered(): void {
    // While it was hidden the bar had no width.
    this.slideChanged();
  }

  pageLeft(): void {
    // Nothing goes on in the bar of a hidden page.
  }

  /** Arrow keys walk through the tabs, as in every tab bar. */
  protected moveByKey(event: KeyboardEvent): void {
    const shown = this.shownTabs();
    // Not the selected one: those that open a page are only walked over.
    const position = shown.findIndex(({ tab }) => `${tab.id()}-tab` === (event.currentTarget as Element).id);
    const isRtl = getComputedStyle(this.bar()!.nativeElement).direction === 'rtl';
    const target = {
      ArrowRight: position + (isRtl ? -1 : 1),
      ArrowLeft: position + (isRtl ? 1 : -1),
      Home: 0,
      End: shown.length - 1,
    }[event.key];
    const next = target === undefined ? undefined : shown[target];
    if (next) {
      event.preventDefault();
      if (!next.tab.opensPage()) {
        this.selectTab(next.index);
      }
      document.getElementById(`${next.tab.id()}-tab`)?.focus();
    }
  }

  private slideBy(direction: 1 | -1): void {
    const bar = this.bar()?.nativeElement;
    const forward = bar && getComputedStyle(bar).direction === 'rtl' ? -1 : 1;
    bar?.scrollBy({ left: direction * forward * bar.clientWidth, behavior: 'smooth' });
  }

  /** Only the bar moves: the page stays where its reader is. */
  private slideTo(index: number): void {
    const bar = this.bar()?.nativeElement;
    const tab = bar?.querySelector(`#${CSS.escape(this.tabs()[index]?.id() ?? '')}-tab`);
    if (bar && tab) {
      const [around, box] = [bar.getBoundingClientRect(), tab.getBoundingClientRect()];
      bar.scrollBy({ left: box.left + box.width / 2 - around.left - around.width / 2 });
    }
  }
}
