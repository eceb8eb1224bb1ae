import { Injectable } from '@angular/core';
import { CoreDelegateHandler, siteHandlers } from '@/classes/delegate';
import { CoreSite } from '@/classes/site';
import type { CoreSiteRequestPreSets } from '@/classes/site/types';
import { CoreFilepool } from '@/services/filepool';
import { CoreReadOptions, ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreInit, CoreLang, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { makeSingleton } from '@/singletons/singleton';
import { isPart, makeHandler } from '../handlers/make-handler';
import { getPermission, storeAnswer } from './permission';
import {
  CoreSitePluginsContent,
  CoreSitePluginsHandlerRecord,
  CoreSitePluginsPlugin,
  SitePluginRecord,
  SitePluginReply,
  toContent,
  toPlugin,
} from './plugin-records';
import { runScript } from './run-script';

/** The site runs the code of its plugins for it: one that hangs or breaks takes along all that is asked together with it. */
const ALONE: CoreSiteRequestPreSets = { skipQueue: true };

/** What the app asks for at its start must not hold it up each time. */
const AT_THE_START: CoreSiteRequestPreSets = {
  updateFrequency: CoreSite.FREQUENCY_RARELY,
  outlivesRefresh: true,
};

/** What a plugin of the site adds to one registry. */
export interface CoreSitePluginsServed extends CoreSitePluginsHandlerRecord {
  /** Unique among all of them, and fit for an address. */
  name: string;
  component: string;
  /** What the plugin serves: the type of activity, of question ... */
  servedType: string;
  /** The key of a text, or a text. */
  title: string;
  /** The answer of its `init`. */
  initResult?: CoreSitePluginsContent;
}

interface PluginsOfSite {
  enabled: readonly CoreSitePluginsPlugin[];
  served: readonly CoreSitePluginsServed[];
}

/** The screens that the plugins of a site bring: which there are, and what the site says is on them. */
@Injectable({ providedIn: 'root' })
export class CoreSitePluginsProvider {
  private readonly logger = CoreLogger.getInstance('CoreSitePluginsProvider');
  private served: readonly CoreSitePluginsServed[] = [];
  private readonly shared = new Map<string, Record<string, unknown>>();

  constructor() {
    CoreEvents.on(CoreEvents.LOGOUT, () => this.clear());
  }

  /**
   * Finds out what the plugins of the current site add, and tells the registries: at once what the device knows of them,
   * later what has changed.
   */
  async load(): Promise<void> {
    const site = CoreSites.instance.getCurrentSite();
    if (!site) {
      return;
    }
    const known = await ignoreErrors(this.readPlugins(site, { readingStrategy: ReadingStrategy.OnlyCache }));
    await this.add(known ?? (await this.readPlugins(site)), site);
    if (known) {
      void ignoreErrors(this.follow(known, site));
    }
  }

  private async follow(known: PluginsOfSite, site: CoreSite): Promise<void> {
    await CoreInit.instance.firstScreenShown;
    const current = await this.readPlugins(site);
    if (JSON.stringify(current) !== JSON.stringify(known)) {
      await this.add(current, site);
    }
  }

  private async readPlugins(site: CoreSite, options: CoreReadOptions = {}): Promise<PluginsOfSite> {
    const { plugins } = await site.read<{ plugins: SitePluginRecord[] }>(
      'tool_mobile_get_plugins_supporting_mobile',
      {},
      { ...ALONE, ...AT_THE_START, ...getReadingStrategyPreSets(options.readingStrategy) },
    );
    const enabled = plugins
      .map(toPlugin)
      .filter(({ component, addon }) => !site.isFeatureDisabled(`sitePlugin_${component}_${addon}`));
    const served = (await Promise.all(enabled.map((plugin) => this.prepare(plugin, site, options)))).flat();
    return { enabled, served };
  }

  private async add({ enabled, served }: PluginsOfSite, site: CoreSite): Promise<void> {
    const [made, permission] = await Promise.all([Promise.all(served.map(makeHandler)), getPermission(site)]);
    if (site.getId() !== CoreSites.instance.getCurrentSiteId()) {
      return;
    }

    // All in one go: screens of plugins that are open use what stands here.
    this.clear();
    this.served = served;
    enabled.forEach((plugin) => addTexts(plugin));
    const byRegistry: Record<string, CoreDelegateHandler[]> = {};
    for (const { registry, handler } of made.flat()) {
      (byRegistry[registry] ??= []).push(handler);
    }
    Object.assign(siteHandlers, { siteId: site.getId(), byRegistry });
    if (permission === 'allowed') {
      this.begin(site);
    }
    CoreEvents.trigger(CoreEvents.SITE_PLUGINS_LOADED, {}, site.getId());
  }

  /** The user has said whether plugins may run. Their parts of the app's own screens come and go with that. */
  async answer(site: CoreSite, answer: 'allowed' | 'declined'): Promise<void> {
    await storeAnswer(site, answer);
    if ((await getPermission(site)) === 'allowed' && site.getId() === CoreSites.instance.getCurrentSiteId()) {
      this.begin(site);
    }
    CoreEvents.trigger(CoreEvents.SITE_PLUGINS_LOADED, {}, site.getId());
  }

  /** What all screens of a plugin have: the data of its `init`, and what the script of that has added. */
  getShared(component: string): Readonly<Record<string, unknown>> {
    return this.shared.get(component) ?? {};
  }

  /** What serves a type in a registry: "CoreCourseModuleDelegate", "boat". */
  findServed(registry: string, servedType: string): CoreSitePluginsServed | undefined {
    return this.served.find((one) => one.delegate === registry && one.servedType === servedType);
  }

  findByName(name: string): CoreSitePluginsServed | undefined {
    return this.served.find((one) => one.name === name);
  }

  /** Asks a method of a plugin. Its answer may hold code: only `core-site-plugins-plugin-content` runs that. */
  async getContent(
    component: string,
    method: string,
    args: Readonly<Record<string, unknown>> = {},
    options: CoreReadOptions & { preSets?: CoreSiteRequestPreSets } = {},
  ): Promise<CoreSitePluginsContent> {
    const site = await CoreSites.instance.getSite(options.siteId);
    const reply = await site.read<SitePluginReply>(
      'tool_mobile_get_content',
      { component, method, args: await toPairs(args, site) },
      {
        ...ALONE,
        ...getReadingStrategyPreSets(options.readingStrategy),
        ...options.preSets,
      },
    );
    return toContent(reply);
  }

  /** What reaches beyond a plugin's own screens needs the same permission as they do. */
  private begin(site: CoreSite): void {
    this.served.forEach((one) => this.initialise(one));
    void this.addStyles(site);
    void this.keepParts(site);
  }

  /** The app's own screens work without a network: their parts are on the device before anybody has opened them. */
  private async keepParts(site: CoreSite): Promise<void> {
    await CoreInit.instance.firstScreenShown;
    const options = { siteId: site.getId(), preSets: AT_THE_START };
    await Promise.allSettled(
      this.served
        .filter(isPart)
        .map(({ component, method }) => method && this.getContent(component, method, {}, options)),
    );
  }

  private initialise({ component, name, initResult }: CoreSitePluginsServed): void {
    if (!initResult) {
      return;
    }
    const shared = Object.assign(this.shared.get(component) ?? {}, structuredClone(initResult.data));
    this.shared.set(component, shared);
    try {
      runScript(initResult.script, shared);
    } catch (error) {
      this.logger.error(`The 'init' of '${name}' fails`, error);
    }
  }

  private async addStyles(site: CoreSite): Promise<void> {
    const versions = new Map(this.served.map(({ styles }) => [styles?.url ?? '', styles?.version]));
    for (const [address, version] of versions) {
      const href = site.containsUrl(address)
        ? await CoreFilepool.instance
            .getSrcByUrl(site.getId(), address, 'CoreSitePlugins', undefined, version)
            .catch(() => '')
        : '';
      if (href && site.getId() === CoreSites.instance.getCurrentSiteId()) {
        const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href });
        link.dataset['sitePlugins'] = address;
        removeStyles(address);
        document.head.append(link);
      }
    }
  }

  private clear(): void {
    this.served = [];
    this.shared.clear();
    siteHandlers.byRegistry = {};
    CoreLang.instance.clearSitePluginsStrings();
    removeStyles();
  }

  private async prepare(
    plugin: CoreSitePluginsPlugin,
    site: CoreSite,
    options: CoreReadOptions,
  ): Promise<CoreSitePluginsServed[]> {
    const { component, addon } = plugin;
    const prepared = Object.entries(plugin.handlers).map(async ([name, handler]) => {
      try {
        const initResult = handler.init
          ? await this.getContent(
              component,
              handler.init,
              {},
              { ...options, siteId: site.getId(), preSets: AT_THE_START },
            )
          : undefined;
        const served: CoreSitePluginsServed = {
          ...handler,
          name: `siteplugin-${addon}-${name}`,
          component,
          servedType: component.slice(component.indexOf('_') + 1),
          title: titleOf(plugin, handler),
          initResult,
        };
        return initResult?.disabled ? [] : [served];
      } catch (error) {
        // The others work without it.
        this.logger.error(`'${name}' of the plugin '${addon}' is left out`, error);
        return [];
      }
    });
    return (await Promise.all(prepared)).flat();
  }
}

export class CoreSitePlugins extends makeSingleton(CoreSitePluginsProvider) {}

const prefixOf = (addon: string): string => `plugin.${addon}.`;

function titleOf({ addon, lang }: CoreSitePluginsPlugin, { displaydata }: CoreSitePluginsHandlerRecord): string {
  const title = displaydata?.title ?? 'pluginname';
  const isOwn = Object.values(lang).some((texts) => title in texts);
  return isOwn ? prefixOf(addon) + title : title;
}

function addTexts({ addon, lang }: CoreSitePluginsPlugin): void {
  for (const [language, texts] of Object.entries(lang)) {
    CoreLang.instance.addSitePluginsStrings(language, texts, prefixOf(addon));
  }
}

function removeStyles(address?: string): void {
  document.head.querySelectorAll<HTMLLinkElement>('link[data-site-plugins]').forEach((link) => {
    if (!address || link.dataset['sitePlugins'] === address) {
      link.remove();
    }
  });
}

/** Sites take names and values. They always want to know for whom, and in which language. */
async function toPairs(
  args: Readonly<Record<string, unknown>>,
  site: CoreSite,
): Promise<{ name: string; value: string }[]> {
  const applang = await CoreLang.instance.getCurrentLanguage();
  return Object.entries({ userid: site.getUserId(), applang, ...args })
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([name, value]) => ({ name, value: typeof value === 'object' ? JSON.stringify(value) : String(value) }));
}
