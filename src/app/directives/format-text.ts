import {
  ApplicationRef,
  ComponentRef,
  Directive,
  EffectRef,
  ElementRef,
  EnvironmentInjector,
  Injector,
  OnChanges,
  OnDestroy,
  SimpleChanges,
  createComponent,
  effect,
  inject,
  input,
  inputBinding,
  output,
  untracked,
} from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreFilter } from '@/services/filter';
import { CoreTextElementToShow, CoreTextElementsDelegate } from '@/services/text-elements';
import { cleanHtmlToFragment } from '@/services/utils/dom/clean-html';
import { measureTogether } from '@/services/utils/dom/measure-together';
import { CoreDomUtils, CoreTextUtils, CoreUtils } from '@/singletons/companions';
import { CoreEventObserver, CoreEvents } from '@/singletons/events';
import { Translate } from '@/singletons/platform';
import { siteOf, treatElements } from './format-text/elements';
import type { CoreSite } from '@/classes/site';
import { addMagnifyingGlasses, fitTables } from './format-text/images';

/** On windows of this size and more, both ways, texts are never cut. */
const LARGE_WINDOW = 576;

/** Markup, characters written as such, formulas, and words in several languages or lines. */
const NEEDS_WORK = /[<&\\${\n\r]/;

/**
 * Shows HTML of a site or of its users: safe, in the reader's language, with working links, and with its files from the
 * device. All such text is put on screen through this element.
 */
@Directive({ selector: 'core-format-text', host: { class: 'opacity-hide', '(click)': 'elementClicked($event)' } })
export class CoreFormatTextDirective implements OnChanges, OnDestroy {
  readonly text = input<string | null>();
  /** By default the current site. */
  readonly siteId = input<string>();
  /** What the files in the text belong to. */
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  /** Whether images are made to fit. Not where other things are placed over them. */
  readonly adaptImg = input<unknown>(true);
  /** Only the words, without markup. */
  readonly clean = input<unknown>();
  /** With `clean`: in one line. */
  readonly singleLine = input<unknown>();
  /** A tap shows the whole text on a page of its own. */
  readonly fullOnClick = input<unknown>();
  readonly fullTitle = input<string>();
  /** Marked wherever it stands in the text. */
  readonly highlight = input<string>();
  /** Whether the site's text filters apply; by default when the context is known. */
  readonly filter = input<unknown>();
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();
  /** The site sent the text without its own filters. */
  readonly wsNotFiltered = input<unknown>();
  /** In pixels: a higher text is cut, with a way to see the rest. */
  readonly maxHeight = input<number | string>();
  /** Puts components into the text. It gets the cleaned elements, and gives the places in them that it has made. */
  readonly insert = input<(container: HTMLElement) => CoreTextElementToShow[]>();

  /** The text has got its final elements, also when it is empty. */
  readonly afterRender = output<void>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** Asked for what only some texts need: lists are full of plain names. */
  private readonly injector = inject(Injector);
  private readonly isOn = CoreUtils.instance.isTrueOrOne;
  private canBeCut = false;
  private showMoreDisplayed = false;
  private loadingChangedListener?: CoreEventObserver;
  private appearance?: ResizeObserver;
  private renders = 0;
  private instanceId?: number;
  private languageWatch?: EffectRef;
  /** What features show inside the text. */
  private components: ComponentRef<unknown>[] = [];

  ngOnChanges(changes: SimpleChanges): void {
    const names = ['text', 'insert', 'filter', 'contextLevel', 'contextInstanceId'];
    if (names.some((name) => changes[name])) {
      this.hideShowMore();
      void this.formatAndRenderContents();
    }
  }

  ngOnDestroy(): void {
    this.renders++;
    this.loadingChangedListener?.off();
    this.appearance?.disconnect();
    this.destroyComponents();
  }

  private async formatAndRenderContents(): Promise<void> {
    const render = ++this.renders;
    const text = this.text()?.trim();
    if (!text) {
      this.destroyComponents();
      this.element.replaceChildren();
      this.finishRender();
      return;
    }

    if (!this.highlight() && !this.maxHeight() && !this.insert() && !NEEDS_WORK.test(text)) {
      // At once: most names are like that, and lists are full of them.
      this.destroyComponents();
      this.element.textContent = text;
      this.finishRender();
      return;
    }

    if (text.includes('lang="')) {
      this.followLanguage();
    }
    const maxHeight = Number(this.maxHeight()) || 0;
    if (maxHeight && !this.element.hasAttribute('maxHeight')) {
      this.element.setAttribute('maxHeight', String(maxHeight));
    }
    if (!this.element.hasAttribute('singleLine')) {
      this.element.setAttribute('singleLine', String(this.isOn(this.singleLine())));
    }

    // Newer input can come meanwhile, or the element can go.
    const isCurrent = (): boolean => render === this.renders;
    const site = await siteOf(this.siteId());
    const contents = isCurrent() && (await this.formatContents(text, site));
    if (!contents || !isCurrent()) {
      return;
    }

    // Media keep their natural size while the height is measured.
    this.element.classList.add('core-disable-media-adapt');
    this.destroyComponents();
    this.element.replaceChildren(...contents.container.childNodes);
    this.components = contents.elements.map((element) => this.showComponent(element));
    this.canBeCut = false;
    if (maxHeight && this.element.hasChildNodes()) {
      await this.cut(maxHeight);
      if (!isCurrent()) {
        return;
      }
    }
    addMagnifyingGlasses(this.element, (image) => this.viewImage(image));
    this.element.classList.remove('core-disable-media-adapt');
    fitTables(this.element);
    if (this.canBeCut || !this.element.isConnected) {
      this.listenToLoading();
    }
    this.finishRender();
  }

  /** On a covered page once it is seen again: only then can the text be measured. */
  private followLanguage(): void {
    let shown = Translate.instance.getCurrentLang();
    this.languageWatch ??= effect(
      () => {
        const language = Translate.instance.getCurrentLang();
        // In a form, the text can hold what the user has filled in.
        if (language !== shown && !this.element.closest('form')) {
          shown = language;
          untracked(() => void this.formatAndRenderContents());
        }
      },
      { injector: this.injector },
    );
  }

  private showComponent({ place, component, inputs, bindings = [] }: CoreTextElementToShow): ComponentRef<unknown> {
    const shown = createComponent(component, {
      hostElement: place,
      environmentInjector: this.injector.get(EnvironmentInjector),
      elementInjector: this.injector,
      bindings: [...Object.entries(inputs).map(([name, value]) => inputBinding(name, () => value)), ...bindings],
    });
    this.injector.get(ApplicationRef).attachView(shown.hostView);
    // At once, since the text is measured next.
    shown.changeDetectorRef.detectChanges();
    // Using it neither opens nor folds the text around it.
    place.addEventListener('click', (event) => event.stopPropagation());
    return shown;
  }

  private destroyComponents(): void {
    this.components.forEach((component) => component.destroy());
    this.components = [];
  }

  /** The text as elements, ready to be shown. */
  private async formatContents(
    text: string,
    site?: CoreSite,
  ): Promise<{ container: HTMLElement; elements: CoreTextElementToShow[] }> {
    // Screens call the site's front page course 0.
    const instanceId = this.contextInstanceId();
    const isFrontPage = this.contextLevel() === 'course' && typeof instanceId === 'number' && instanceId <= 0;
    this.instanceId = (isFrontPage && site?.getSiteHomeId()) || instanceId;
    const options = {
      clean: this.isOn(this.clean()),
      singleLine: this.isOn(this.singleLine()),
      highlight: this.highlight(),
      courseId: this.courseId(),
      wsNotFiltered: this.isOn(this.wsNotFiltered()),
    };
    const fragment = cleanHtmlToFragment(await CoreFilter.instance.formatText(text, options));
    const container = fragment.ownerDocument.createElement('div');
    container.append(fragment);

    await CoreFilter.instance.treatElements(container, options, this.isFiltered());
    const surroundings = { siteId: site?.getId(), component: this.component(), componentId: this.componentId() };
    const elements = await this.injector.get(CoreTextElementsDelegate).takeOut(container, surroundings);
    await treatElements(container, {
      ...surroundings,
      site,
      content: this.injector.get(IonContent, null, { optional: true }),
      adaptImages: this.isOn(this.adaptImg()),
    });
    elements.push(...(this.insert()?.(container) ?? []));
    return { container, elements };
  }

  private isFiltered(): boolean {
    const filter = this.filter();
    return filter === undefined || filter === null
      ? !!this.contextLevel() && this.contextInstanceId() !== undefined && this.contextInstanceId() !== null
      : this.isOn(filter);
  }

  private finishRender(): void {
    this.element.classList.remove('opacity-hide');
    this.afterRender.emit();
  }

  /** Text that appears together with the rest of its page can only be measured then. */
  private listenToLoading(): void {
    this.loadingChangedListener ??= CoreEvents.on<{ loaded: boolean; uniqueId: string }>(
      CoreEvents.CORE_LOADING_CHANGED,
      ({ loaded, uniqueId }) => {
        if (loaded && this.element.parentElement?.closest(`#${CSS.escape(uniqueId)}`)) {
          fitTables(this.element);
          if (this.canBeCut) {
            this.showCut(this.isHigherThan(Number(this.maxHeight()) || 0));
          }
        }
      },
    );
  }

  private async cut(maxHeight: number): Promise<void> {
    const { isTooHigh, isHidden } = await measureTogether(() => {
      this.canBeCut = this.isOn(this.fullOnClick()) || isSmallWindow();
      return { isTooHigh: this.canBeCut && this.isHigherThan(maxHeight), isHidden: !this.element.offsetHeight };
    });
    this.showCut(isTooHigh);
    if (this.canBeCut && isHidden) {
      this.measureWhenShown();
    }
  }

  /** A list below the page that was opened from it, for example, appears without a word. */
  private measureWhenShown(): void {
    this.appearance?.disconnect();
    this.appearance = new ResizeObserver(() => {
      if (this.element.offsetHeight) {
        this.appearance?.disconnect();
        this.showCut(this.isHigherThan(Number(this.maxHeight()) || 0));
      }
    });
    this.appearance.observe(this.element);
  }

  private showCut(isTooHigh: boolean): void {
    if (isTooHigh && !this.showMoreDisplayed) {
      this.displayShowMore(Number(this.maxHeight()));
    } else if (!isTooHigh && this.showMoreDisplayed) {
      this.hideShowMore();
    }
  }

  private isHigherThan(maxHeight: number): boolean {
    const { style } = this.element;
    const current = style.maxHeight;
    if (current) {
      style.maxHeight = '';
    }
    const height = CoreDomUtils.instance.getElementHeight(this.element);
    if (current) {
      style.maxHeight = current;
    }
    return !height || height > maxHeight * textScale();
  }

  private displayShowMore(maxHeight: number): void {
    const label = document.createElement('button');
    label.type = 'button';
    label.className = 'core-show-more';
    label.textContent = Translate.instance.instant('core.showmore');
    this.element.append(label);
    this.element.classList.toggle('core-expand-in-fullview', this.isOn(this.fullOnClick()));
    this.element.classList.add('core-text-formatted', 'core-shortened');
    this.element.style.maxHeight = `${maxHeight * textScale()}px`;
    this.element.addEventListener('scroll', this.showScrolledTo);
    this.showMoreDisplayed = true;
  }

  /** Keys and searches also reach what is cut off. Scrolled there, the text would not find back to its beginning. */
  private readonly showScrolledTo = (): void => {
    if (this.element.classList.contains('core-shortened') && this.element.scrollTop) {
      this.element.classList.remove('core-shortened');
      this.element.querySelector(':focus')?.scrollIntoView({ block: 'nearest' });
    }
  };

  private hideShowMore(): void {
    this.element.querySelector(':scope > .core-show-more')?.remove();
    this.element.classList.remove('core-expand-in-fullview', 'core-text-formatted', 'core-shortened');
    this.element.style.maxHeight = '';
    this.showMoreDisplayed = false;
  }

  protected elementClicked(event: Event): void {
    const text = this.text()?.trim();
    const fullOnClick = this.isOn(this.fullOnClick());
    if (event.defaultPrevented || !text || (!fullOnClick && !this.showMoreDisplayed) || this.isBeingMarked()) {
      return;
    }
    event.preventDefault();
    event.stopPropagation();
    if (!fullOnClick) {
      this.element.classList.toggle('core-shortened');
      return;
    }

    const title = this.fullTitle() || Translate.instance.instant('core.description');
    const filter = this.filter();
    void CoreTextUtils.instance.viewText(title, text, {
      component: this.component(),
      componentId: this.componentId(),
      filter: filter === undefined || filter === null ? undefined : this.isOn(filter),
      contextLevel: this.contextLevel(),
      instanceId: this.instanceId,
      courseId: this.courseId(),
    });
  }

  /** Whoever marks words with the mouse, to copy them, ends with a click too. */
  private isBeingMarked(): boolean {
    const selection = getSelection();
    return !!selection && !selection.isCollapsed && selection.containsNode(this.element, true);
  }

  private viewImage(image: HTMLImageElement): void {
    void CoreDomUtils.instance.viewImage(
      image.getAttribute('data-original-src') || image.src,
      image.alt,
      this.component(),
      this.componentId(),
      true,
    );
  }
}

function isSmallWindow(): boolean {
  return window.innerWidth < LARGE_WINDOW || window.innerHeight < LARGE_WINDOW;
}

/** Large text is cut after as many lines as text of the normal size. */
function textScale(): number {
  return parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
}
