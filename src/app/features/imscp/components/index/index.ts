import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from '@/components/navigation-bar/navigation-bar';
import { CoreOpenOutsideComponent } from '@/components/open-outside/open-outside';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import { publishContents } from '@/core/courses/services/content-pages';
import { CoreContentHost, CoreContentPublication } from '@/services/content-host';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreNavigator, CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { AddonModImscpTocPage } from '../../pages/toc/toc';
import { AddonModImscp, AddonModImscpItem } from '../../services/imscp';

/** The screen of a package: one of its pages, with ways to the others. */
@Component({
  selector: 'addon-mod-imscp-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreIframeComponent,
    CoreNavbarButtonsComponent,
    CoreNavigationBarComponent,
    CoreOpenOutsideComponent,
    IonButton,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styles: `
    .package {
      display: flex;
      flex-direction: column;
    }
    core-navigation-bar {
      margin: 8px;
    }
    core-iframe {
      flex: 1;
      min-height: 0;
    }
  `,
})
export class AddonModImscpIndexComponent extends CoreCourseResourceFrameComponent<CoreActivityRecord> {
  override readonly component = 'mod_imscp';
  protected override readonly viewed = ['mod_imscp_view_imscp', 'imscpid'] as const;

  // The description has its button in the bar, and pulling down scrolls the page in the frame.
  override readonly displayDescription = signal(false);
  override readonly canPull = signal(false);

  private readonly mayDownload = !!CoreSites.instance.getCurrentSite()?.canDownloadFiles();
  protected readonly isPlayable = computed(() => this.mayDownload && CoreContentHost.instance.isAvailable());
  protected readonly items = signal<readonly AddonModImscpItem[]>([]);
  protected readonly src = signal('');
  private readonly current = signal(CoreNavigator.instance.getRecords<{ item: string }>().item);
  private publication?: CoreContentPublication;
  /** What is published: a page that is being read loads anew only when something has changed. */
  private published = '';

  /** Headings have no page of their own, or that of the entry below them: going on must not stop there. */
  private readonly pages = computed(() => [...new Set(this.items().flatMap(({ href }) => href ?? []))]);
  private readonly place = computed(() => this.pages().indexOf(this.current() ?? ''));
  protected readonly previousItem = computed(() => this.pages()[this.place() - 1]);
  protected readonly nextItem = computed(() => this.pages()[this.place() + 1]);

  constructor() {
    super();
    this.destroyRef.onDestroy(() => this.publication?.end());
  }

  protected async showToc(): Promise<void> {
    const href = await openModal<string>(
      AddonModImscpTocPage,
      { items: this.items(), selected: this.current() },
      Translate.instance.instant('addon.mod_imscp.toc'),
    );
    if (href) {
      this.turnTo(href);
    }
  }

  protected turnTo(href: unknown): void {
    this.loadItem(href);
    // Phones that are short of memory load the page again when the reader comes back.
    CoreNavigator.instance.addRecords({ item: href });
  }

  private loadItem(href: unknown): void {
    const address = String(href);
    const [, path, place] = /^([^?#]*)(.*)$/.exec(address) ?? [];
    const isOutside = CoreUrlUtils.instance.isHttpURL(address);
    this.current.set(address);
    this.src.set(isOutside ? address : (this.publication?.addressOf(path, place) ?? ''));
  }

  protected override showKnown(): Promise<CoreActivityRecord> {
    return this.fetchContent({ readingStrategy: ReadingStrategy.OnlyCache });
  }

  protected override async fetchContent(options?: CoreReadOptions): Promise<CoreActivityRecord> {
    const [courseId, cmId] = [this.courseId(), this.module().id];
    const [record, contents] = await Promise.all([
      AddonModImscp.instance.getPackage(courseId, cmId, options),
      AddonModImscp.instance.getContents(courseId, cmId, options),
    ]);
    const version = JSON.stringify(contents);
    if (this.isPlayable() && !this.destroyRef.destroyed && version !== this.published) {
      this.published = version;
      this.publication?.end();
      this.publication = publishContents(contents, this.component, cmId);
      this.items.set(AddonModImscp.instance.getItems(contents));
      const href = this.place() < 0 ? this.pages()[0] : this.current();
      if (href) {
        this.loadItem(href);
      }
    }
    return record;
  }

  protected override invalidateContent(): Promise<void> {
    this.published = '';
    return AddonModImscp.instance.invalidatePackage(this.courseId(), this.module().id);
  }
}
