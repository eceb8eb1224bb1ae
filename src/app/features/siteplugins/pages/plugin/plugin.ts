/*
 * Works out which method of which plugin fills the page, and ties that content to pulling and to
 * the events of the page. The page is told this in one of two ways: by inputs and navigation
 * records, or by `handler`, a name that is looked up among what the plugins serve. The lookup ends
 * later than the first rendering, so its result goes into the signal `served`, and `shown` and
 * `canPull` follow it.
 */
import { Component, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { siteHandlers } from '@/classes/delegate';
import type { CoreSiteRequestPreSets } from '@/classes/site/types';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreNavigator, CoreUtils } from '@/singletons/companions';
import { CoreSitePluginsPluginContentComponent } from '../../components/plugin-content/plugin-content';
import { followPage } from '../../services/page-events';
import type { CoreSitePluginsContent } from '../../services/plugin-records';
import { CoreSitePlugins, CoreSitePluginsServed } from '../../services/site-plugins';

/** What can't stand in an address. */
interface PluginPageRecords {
  args: Record<string, unknown>;
  initResult: CoreSitePluginsContent;
  jsData: Record<string, unknown>;
  preSets: CoreSiteRequestPreSets;
}

/** A page that a plugin of the site fills. */
@Component({
  selector: 'page-core-site-plugins-plugin',
  imports: [
    CorePageHeaderComponent,
    CoreSitePluginsPluginContentComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './plugin.html',
})
export class CoreSitePluginsPluginPage implements OnInit {
  /** An entry of the main menu, which knows all the rest. */
  readonly handler = input<string>();

  readonly title = input('');
  readonly component = input('');
  readonly method = input('');
  readonly ptrEnabled = input<unknown>(true);

  protected readonly records = CoreNavigator.instance.getRecords<PluginPageRecords>();
  protected readonly served = signal<CoreSitePluginsServed | undefined>(undefined);
  /**
   * What was looked up wins field by field. Without a `handler`, `served` stays undefined and all
   * four values come from the inputs and records.
   */
  protected readonly shown = computed(() => {
    const served = this.served();
    return {
      title: served?.title ?? this.title(),
      component: served?.component ?? this.component(),
      method: served?.method ?? this.method(),
      initResult: served?.initResult ?? this.records.initResult,
    };
  });
  /**
   * `??` passes over only null and undefined: a `ptrenabled` of 0 from the plugin still beats an
   * input of true, and pulling is off.
   */
  protected readonly canPull = computed(
    () =>
      !CoreUtils.instance.isFalseOrZero(this.served()?.ptrenabled ?? this.ptrEnabled()) && this.content()?.dataLoaded(),
  );

  readonly content = viewChild(CoreSitePluginsPluginContentComponent);
  /**
   * Has to run while the page is constructed, since `followPage` injects. The content doesn't
   * exist by then, hence a function that looks it up at each event.
   */
  protected readonly contentCreated = followPage(() => this.content());

  ngOnInit(): void {
    void this.findHandler();
  }

  protected async refreshData(refresher: HTMLIonRefresherElement): Promise<void> {
    await this.content()?.refreshContent(false);
    void refresher.complete();
  }

  /** When the app starts with this page, the plugins aren't known yet. */
  private async findHandler(): Promise<void> {
    const name = this.handler();
    if (name) {
      // Before this settles, the list of served handlers can still be empty and the name would
      // find nothing.
      await siteHandlers.known;
      this.served.set(CoreSitePlugins.instance.findByName(name));
    }
  }
}
