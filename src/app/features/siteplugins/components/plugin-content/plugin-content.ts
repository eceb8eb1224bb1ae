import {
  Component,
  DestroyRef,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { siteHandlers } from '@/classes/delegate';
import type { CoreSiteRequestPreSets } from '@/classes/site/types';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreLinkDirective } from '@/directives/link';
import { expireAnswers } from '@/services/sites/screen-data';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { openPluginPage } from '../../services/open-page';
import { CoreSitePluginsPermission, getPermission } from '../../services/permission';
import type { CoreSitePluginsContent } from '../../services/plugin-records';
import { CoreSitePlugins } from '../../services/site-plugins';
import { CoreCompileHtmlComponent, CoreLiveComponent } from '../compile-html/compile-html';

type Arguments = Readonly<Record<string, unknown>>;

/**
 * What a method of a plugin has put on a screen. Nothing of it runs before it is clear that the current site itself has
 * sent it, that nobody on the way could change it, and that the user doesn't mind.
 */
@Component({
  selector: 'core-site-plugins-plugin-content',
  imports: [
    CoreCompileHtmlComponent,
    CoreEmptyBoxComponent,
    CoreLinkDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    IonButton,
    TranslatePipe,
  ],
  templateUrl: './plugin-content.html',
  styles: ':host { display: block } .choice { margin-top: var(--core-space-4) }',
})
export class CoreSitePluginsPluginContentComponent {
  readonly component = input.required<string>();
  readonly method = input.required<string>();
  readonly args = input<Arguments>();
  /** The answer of the plugin's `init`. */
  readonly initResult = input<CoreSitePluginsContent>();
  /** Further fields for the template. */
  readonly data = input<Readonly<Record<string, unknown>>>();
  readonly preSets = input<CoreSiteRequestPreSets>();
  readonly pageTitle = input<string>();
  /** What the browser shows in place of it; the site's first page when absent. */
  readonly pageUrl = input<string>();

  readonly onLoadingContent = output<void>();
  readonly onContentLoaded = output<void>();
  readonly created = output<CoreLiveComponent>();

  readonly dataLoaded = signal(false);
  readonly permission = signal<CoreSitePluginsPermission | undefined>(undefined);
  protected readonly failure = signal<unknown>(undefined);

  protected readonly site = CoreSites.instance.getCurrentSite();
  private readonly answer = signal<CoreSitePluginsContent | undefined>(undefined);
  protected readonly content = computed(() => this.answer()?.template ?? '');
  protected readonly script = computed(() => this.answer()?.script ?? '');
  protected readonly forceCompile = signal(true);
  protected readonly jsData = computed(() => ({
    ...(this.answer() && CoreSitePlugins.instance.getShared(this.component())),
    ...this.data(),
    initResult: this.initResult(),
    pageTitle: this.pageTitle(),
    templates: this.answer()?.templates,
    refreshContent: (showSpinner = true) => this.refreshContent(showSpinner),
    updateContent: (args: Arguments) => this.updateContent(args),
    openContent: (title: string, args: Arguments, component?: string, method?: string) =>
      this.openContent(title, args, component, method),
    ...this.answer()?.data,
  }));
  protected readonly browserUrl = computed(() => this.pageUrl() ?? this.site?.getURL() ?? '');

  readonly compileComponent = viewChild(CoreCompileHtmlComponent);
  private readonly destroyRef = inject(DestroyRef);
  /** What the content has asked for in place of `args`. */
  private ownArgs?: Arguments;
  private latestLoad?: object;

  constructor() {
    effect(() => {
      // Hosts make a new record of the same arguments.
      this.request();
      untracked(() => {
        this.ownArgs = undefined;
        void this.load();
      });
    });
    // A screen can have several parts of plugins: one answer is for all of them.
    const answered = CoreEvents.on(CoreEvents.SITE_PLUGINS_LOADED, () => {
      if (this.permission() && this.permission() !== 'allowed') {
        void this.load();
      }
    });
    this.destroyRef.onDestroy(() => answered.off());
  }

  private readonly request = computed(() => JSON.stringify([this.component(), this.method(), this.args()]));

  /** Asks the site again. */
  async refreshContent(showSpinner = true): Promise<void> {
    await expireAnswers();
    await this.load(showSpinner);
  }

  /** Calls a function of the component on the screen. Gives nothing when it has none of that name. */
  callComponentFunction(name: string): unknown {
    const instance = this.compileComponent()?.componentInstance;
    const called = instance?.[name];
    return typeof called === 'function' ? called.call(instance) : undefined;
  }

  hasComponentFunction(name: string): boolean {
    return typeof this.compileComponent()?.componentInstance?.[name] === 'function';
  }

  protected async allow(): Promise<void> {
    if (this.site) {
      await CoreSitePlugins.instance.answer(this.site, 'allowed');
    }
  }

  /** The user has taken the browser instead. */
  protected async decline(): Promise<void> {
    if (this.site && this.permission() === 'unasked') {
      await CoreSitePlugins.instance.answer(this.site, 'declined');
    }
  }

  protected componentCreated(instance: CoreLiveComponent): void {
    // From now on new data goes into it, and what the user has entered stays.
    this.forceCompile.set(false);
    this.created.emit(instance);
  }

  protected async load(showSpinner = true): Promise<void> {
    const load = (this.latestLoad = {});
    this.onLoadingContent.emit();
    if (showSpinner) {
      this.dataLoaded.set(false);
    }
    try {
      // A page can open before the texts of its plugin are there, and what its `init` does.
      await siteHandlers.known;
      const permission = this.site ? await getPermission(this.site) : 'declined';
      const content = permission === 'allowed' ? await this.fetchContent() : undefined;
      if (load !== this.latestLoad || this.destroyRef.destroyed || !this.isOfCurrentSite()) {
        return;
      }
      this.permission.set(permission);
      this.forceCompile.set(true);
      this.answer.set(content);
      this.failure.set(undefined);
    } catch (error) {
      if (load !== this.latestLoad || this.destroyRef.destroyed) {
        return;
      }
      if (this.answer()) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.siteplugins.errorload', true);
      } else {
        this.failure.set(error);
      }
    }
    this.dataLoaded.set(true);
    this.onContentLoaded.emit();
  }

  /** Shows the answer to other arguments in its own place. */
  private async updateContent(args: Arguments): Promise<void> {
    this.ownArgs = { ...this.args(), ...args };
    await this.refreshContent();
  }

  private openContent(title: string, args: Arguments, component = this.component(), method = this.method()): void {
    openPluginPage({
      ...{ title, component, method },
      args: { ...this.args(), ...args },
      initResult: this.initResult(),
    });
  }

  private currentArgs(): Arguments {
    return this.ownArgs ?? this.args() ?? {};
  }

  private fetchContent(): Promise<CoreSitePluginsContent> {
    return CoreSitePlugins.instance.getContent(this.component(), this.method(), this.currentArgs(), {
      siteId: this.site?.getId(),
      preSets: this.preSets(),
    });
  }

  private isOfCurrentSite(): boolean {
    return this.site?.getId() === CoreSites.instance.getCurrentSiteId();
  }
}
