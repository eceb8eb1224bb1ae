import { Component, ComponentRef, DestroyRef, ElementRef, OnInit, inject, input, output, signal } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { CoreRouterOutletComponent } from '@/components/router-outlet/router-outlet';
import type { CoreOpenPage, CorePageParams } from '@/services/navigator';
import { LIST_UNCOVERED } from '@/services/page-returns';
import { CorePageStacks } from '@/services/page-stacks';
import { CoreNavigator } from '@/singletons/companions';
import { CoreSplitViewPlaceholderPage } from './placeholder';

interface DetailView {
  url: string;
  element: HTMLElement;
  ref: ComponentRef<unknown>;
}

/**
 * A list, and the page opened from it: side by side on wide screens, one after the other on narrow ones. It stands
 * around the whole content of the list's page, whose route is made by `splitViewRoute`. A page beside the list gets it
 * with `inject(CoreSplitViewComponent, { optional: true })`; what `CoreNavigator.push` opens covers both.
 */
@Component({
  selector: 'core-split-view',
  imports: [CoreRouterOutletComponent],
  template: `
    <div class="master"><ng-content /></div>
    <ion-router-outlet (stackWillChange)="detailChanged($event)" />
  `,
  styleUrl: './split-view.css',
  host: { '[class.has-detail]': 'hasDetail()', '[class.on]': 'isOn()' },
})
export class CoreSplitViewComponent implements OnInit {
  /** From which size of the window on both are shown. */
  readonly when = input('(min-width: 768px)');
  /** Tells when they join and part. */
  readonly splitPaneChanged = output<boolean>();
  /** The address of the page that opens beside the list, from the list's own on; empty when there is none. */
  readonly detailOpened = output<string>();

  /** Whether both are shown side by side. */
  readonly isOn = signal(false);
  /** The page that is open beside the list, if it has a name. */
  readonly openPage = signal<CoreOpenPage | undefined>(undefined);
  protected readonly hasDetail = signal(false);

  private readonly destroyed = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly route = inject(ActivatedRoute);
  private readonly router = inject(Router);
  private readonly stacks = inject(CorePageStacks);
  private readonly outlet = inject(CoreRouterOutletComponent, { optional: true });
  /** Half of a window has no room for two. */
  private readonly outer = inject(CoreSplitViewComponent, { optional: true, skipSelf: true });
  private detail?: HTMLElement;

  ngOnInit(): void {
    const wide = matchMedia(this.when());
    const isOn = (): boolean => wide.matches && !this.outer?.isOn();
    const changed = (): void => {
      this.isOn.set(isOn());
      this.splitPaneChanged.emit(isOn());
    };
    this.isOn.set(isOn());
    wide.addEventListener('change', changed);
    this.destroyed.onDestroy(() => wide.removeEventListener('change', changed));
    this.passHooksOn();
  }

  /** Opens a page beside the list, in place of what stands there; on narrow screens over the list. */
  push(page: string, params?: CorePageParams): Promise<boolean> {
    return CoreNavigator.instance.push(page, params, {
      beside: this.route.snapshot,
      root: this.isOn(),
      animated: false,
    });
  }

  /**
   * Opens a page that nobody has asked for, such as the first of a list. What somebody reads there, or has just tapped,
   * stays, as does the page that covers the list by now. Gives whether it opened.
   */
  async openFirst(page: string, params?: CorePageParams): Promise<boolean> {
    await CoreNavigator.instance.settled();
    const isAlone = this.router.url.split('?')[0] === this.getMasterPath();
    return this.isOn() && isAlone && this.push(page, params);
  }

  /** Opens a page beside the list by its route, when it has no name: from the list's own on. */
  pushPath(path: string, params?: CorePageParams): Promise<boolean> {
    return CoreNavigator.instance.openPath(`${this.getMasterPath()}/${path}`, params, {
      root: this.isOn(),
      animated: false,
    });
  }

  /** Opens a page over the one that stands beside the list, with a way back to it. */
  pushOver(page: string, params?: CorePageParams): Promise<boolean> {
    return CoreNavigator.instance.push(page, params, { beside: this.route.snapshot });
  }

  /** Leaves only the list. */
  async emptyDetails(): Promise<void> {
    await CoreNavigator.instance.openRoot(this.getMasterPath());
  }

  /** Whether a row's page is the open one, to mark it with "core-split-item-selected". Records don't count. */
  isOpen(page: string, params: CorePageParams = {}): boolean {
    const open = this.openPage();
    const ids = { ...this.route.snapshot.params, ...open?.params };
    return (
      open?.name === page &&
      Object.entries(params).every(([name, value]) => typeof value === 'object' || ids[name] === String(value))
    );
  }

  /** Whether the user is writing, or has tapped something, in the page beside the list. */
  hasFocus(): boolean {
    return !!this.detail?.contains(document.activeElement);
  }

  protected detailChanged({ enteringView }: { enteringView: DetailView }): void {
    const list = this.getMasterPath();
    const isEmpty = enteringView.ref.instance instanceof CoreSplitViewPlaceholderPage;
    const openedWithList = !this.detail && !isEmpty;
    if (isEmpty && this.hasDetail() && !this.isOn()) {
      this.element.closest('ion-router-outlet > *')?.dispatchEvent(new CustomEvent(LIST_UNCOVERED));
    }
    this.detail = enteringView.element;
    this.hasDetail.set(!isEmpty);
    this.openPage.set(isEmpty ? undefined : CoreNavigator.instance.findPage(enteringView.url));
    this.detailOpened.emit(enteringView.url.slice(list.length + 1));

    // The first page in its place has none below it there. The page is about to set up its button itself.
    queueMicrotask(() => {
      const backButton = enteringView.element.querySelector('ion-back-button');
      if (backButton) {
        backButton.defaultHref = openedWithList ? this.getWayBack(list) : list;
      }
    });
  }

  /** Whoever followed a link to a page has not seen its list, and goes back to where the link was. */
  private getWayBack(list: string): string {
    const below = this.stacks.getAddressesBelow();
    return this.outlet?.canGoBack() ? below[below.indexOf(list) + 1] : list;
  }

  /** When the list's page is covered or shown again, so is the page beside it. The framework tells only the first. */
  private passHooksOn(): void {
    const page = this.element.closest('ion-router-outlet > *');
    let covered: HTMLElement | undefined;
    for (const hook of ['ionViewWillLeave', 'ionViewDidLeave', 'ionViewWillEnter', 'ionViewDidEnter']) {
      const pass = (): void => {
        if (hook === 'ionViewWillLeave') {
          covered = this.detail;
        }
        // One that opened together with the list has heard it already.
        if (covered && covered === this.detail) {
          covered.dispatchEvent(new CustomEvent(hook));
        }
        if (hook === 'ionViewDidEnter') {
          covered = undefined;
        }
      };
      page?.addEventListener(hook, pass);
      this.destroyed.onDestroy(() => page?.removeEventListener(hook, pass));
    }
  }

  /** Lists open at several places: inside any tab, beside another list, or outside the main menu. */
  private getMasterPath(): string {
    return this.router.serializeUrl(this.router.createUrlTree(['.'], { relativeTo: this.route }));
  }
}
