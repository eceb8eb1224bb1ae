import { Component, ComponentRef, DestroyRef, OnInit, inject, input, output, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import type { CorePageParams } from '@/services/navigator';
import { CoreNavigator } from '@/singletons/companions';
import { CoreSplitViewPlaceholderPage } from './placeholder';

interface DetailView {
  url: string;
  element: HTMLElement;
  ref: ComponentRef<unknown>;
}

/**
 * A list, and the page opened from it: side by side on wide screens, one after the other on narrow ones. It stands
 * around the whole content of the list's page, and the pages that open beside it are that page's child routes
 * (`splitViewRoute`).
 */
@Component({
  selector: 'core-split-view',
  imports: [IonRouterOutlet],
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
  protected readonly hasDetail = signal(false);

  private readonly destroyed = inject(DestroyRef);
  private readonly route = inject(ActivatedRoute);

  ngOnInit(): void {
    const wide = matchMedia(this.when());
    const changed = (): void => {
      this.isOn.set(wide.matches);
      this.splitPaneChanged.emit(wide.matches);
    };
    this.isOn.set(wide.matches);
    wide.addEventListener('change', changed);
    this.destroyed.onDestroy(() => wide.removeEventListener('change', changed));
  }

  /** Opens a page beside the list, in place of what stands there; on narrow screens over the list. */
  push(page: string, params?: CorePageParams): Promise<boolean> {
    return CoreNavigator.instance.push(page, params, { root: this.isOn(), animated: false });
  }

  /** The same with the route of the page, from the list's own on. */
  pushPath(path: string, params?: CorePageParams): Promise<boolean> {
    return CoreNavigator.instance.openPath(`${this.getMasterPath()}/${path}`, params, {
      root: this.isOn(),
      animated: false,
    });
  }

  /** Leaves only the list. */
  async emptyDetails(): Promise<void> {
    await CoreNavigator.instance.openRoot(this.getMasterPath());
  }

  protected detailChanged({ enteringView }: { enteringView: DetailView }): void {
    this.hasDetail.set(!(enteringView.ref.instance instanceof CoreSplitViewPlaceholderPage));
    this.detailOpened.emit(enteringView.url.split(/[?#]/)[0].slice(this.getMasterPath().length + 1));

    // Opened by its address, a page has none below it: its back button leads to the list.
    const backButton = enteringView.element.querySelector('ion-back-button');
    if (backButton) {
      backButton.defaultHref = this.getMasterPath();
    }
  }

  /** Lists open at several places: inside any tab, or outside the main menu. */
  private getMasterPath(): string {
    const segments = this.route.snapshot.pathFromRoot.flatMap(({ url }) => url);
    return `/${segments.map(({ path }) => path).join('/')}`;
  }
}
