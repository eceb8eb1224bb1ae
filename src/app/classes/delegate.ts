import type { CoreSite } from '@/classes/site';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';

/** What every handler of a registry offers. */
export interface CoreDelegateHandler {
  /** Unique in its registry. */
  name: string;
  /** Whether the handler works on the current site. A failure counts as no. */
  isEnabled(): boolean | Promise<boolean>;
}

/** The function that a handler has under a name. */
type HandlerFunction<Handler, Name extends keyof Handler> = Extract<
  NonNullable<Handler[Name]>,
  (...params: never[]) => unknown
>;

/** What the plugins of a site add to registries. They are known a little later than features. */
export const siteHandlers: {
  siteId?: string;
  byRegistry: Readonly<Record<string, readonly CoreDelegateHandler[]>>;
  known?: Promise<unknown>;
  /** Asks for them again. Only there while the site has failed to tell. */
  tryAgain?: () => void;
} = { byRegistry: {} };

/**
 * The base of every handler registry: features register handlers, and the place that shows them asks the registry.
 * Which of them are enabled is found out again whenever the situation of the site changes.
 */
export class CoreDelegate<Handler extends CoreDelegateHandler = CoreDelegateHandler> {
  protected readonly logger: CoreLogger;

  /** All handlers, and those that work on the current site, by their key. */
  protected readonly handlers = new Map<string, Handler>();
  protected readonly enabledHandlers = new Map<string, Handler>();

  /** The property that holds a handler's key. */
  protected readonly handlerNameProperty: string = 'name';

  /** A site disables a handler by this prefix and the handler's name. */
  protected readonly featurePrefix?: string;

  /** Answers for handlers that are missing or lack a function. */
  protected readonly defaultHandler?: Handler;

  /** Whether the enabled handlers have been found out at least once. */
  handlersInitialized = false;
  /** Completes when they have. */
  readonly handlersInitPromise: Promise<void>;

  protected lastUpdateHandlersStart = 0;
  /** Checks under way, by site and name of handler: a handler is never asked twice at once. */
  protected readonly updatePromises = new Map<string, Map<string, Promise<void>>>();

  private readonly handlersInitResolve: () => void;
  private updatePlanned = false;
  private latestUpdate?: Promise<void>;

  constructor(
    private readonly delegateName: string,
    listenSiteEvents = true,
  ) {
    this.logger = CoreLogger.getInstance(delegateName);
    const { promise, resolve } = Promise.withResolvers<void>();
    this.handlersInitPromise = promise;
    this.handlersInitResolve = resolve;

    if (listenSiteEvents) {
      CoreEvents.onMultiple([CoreEvents.LOGIN, CoreEvents.SITE_UPDATED, CoreEvents.SITE_PLUGINS_LOADED], () => {
        this.latestUpdate = this.updateHandlers();
      });
    }
    // Made after the user signed in, it would know nothing until the next event of the site.
    this.planUpdate();
  }

  /** Returns false, and keeps the first handler, when the key is taken. An update that follows at once enables it. */
  registerHandler(handler: Handler): boolean {
    const key = this.getHandlerKey(handler);
    if (this.handlers.has(key)) {
      this.logger.log(`Handler '${key}' already registered`);
      return false;
    }

    this.logger.log(`Registered handler '${key}'`);
    this.handlers.set(key, handler);
    this.planUpdate();
    return true;
  }

  getHandler(handlerName: string, enabled = false): Handler | undefined {
    return (enabled ? undefined : this.handlers.get(handlerName)) ?? this.enabledHandlers.get(handlerName);
  }

  /** The enabled handler with a key, also when a plugin of the site brings it. */
  async findHandler(handlerName: string): Promise<Handler | undefined> {
    if (!CoreSites.instance.isLoggedIn()) {
      // Work of accounts that aren't open: nobody is there for whom a feature could be switched off.
      return this.handlers.get(handlerName);
    }
    await this.handlersInitPromise;
    await this.latestUpdates();
    if (!this.enabledHandlers.has(handlerName)) {
      await this.allHandlersKnown();
    }
    return this.enabledHandlers.get(handlerName);
  }

  /** Completes when also those of the site's plugins are known. */
  async allHandlersKnown(): Promise<void> {
    siteHandlers.tryAgain?.();
    await Promise.all([this.handlersInitPromise, siteHandlers.known]);
    await this.latestUpdates();
  }

  /** The name of the enabled handler with a key; empty when there is none. */
  getHandlerName(name: string): string {
    return this.enabledHandlers.get(name)?.name ?? '';
  }

  hasHandler(name: string, enabled = false): boolean {
    return (enabled ? this.enabledHandlers : this.handlers).has(name);
  }

  hasFunction(handlerName: string, fnName: keyof Handler & string, onlyEnabled = true): boolean {
    return typeof this.getHandler(handlerName, onlyEnabled)?.[fnName] === 'function';
  }

  /** Finds out again which handlers are enabled. */
  async updateHandlers(): Promise<void> {
    const now = Date.now();
    this.logger.debug('Updating handlers for current site.');
    this.lastUpdateHandlersStart = now;

    // A plugin can't take the place of a feature.
    const { siteId, byRegistry } = siteHandlers;
    const isHere = siteId === CoreSites.instance.getCurrentSiteId();
    const added = ((isHere && byRegistry[this.delegateName]) || []) as readonly Handler[];
    const handlers = [
      ...this.handlers.values(),
      ...added.filter((handler) => !this.handlers.has(this.getHandlerKey(handler))),
    ];
    await Promise.all(handlers.map((handler) => this.updateHandler(handler)));

    // Updates may end out of order: only the latest one may publish.
    if (this.isLastUpdateCall(now)) {
      // Plugins of the site before this one.
      const keys = new Set(handlers.map((handler) => this.getHandlerKey(handler)));
      for (const key of this.enabledHandlers.keys()) {
        if (!keys.has(key)) {
          this.enabledHandlers.delete(key);
        }
      }
      this.handlersInitialized = true;
      this.handlersInitResolve();
      this.updateData();
    }
  }

  /** Finds out again whether one handler is enabled. */
  updateHandler(handler: Handler): Promise<void> {
    const siteId = CoreSites.instance.getCurrentSiteId();
    let siteUpdates = this.updatePromises.get(siteId);
    if (!siteUpdates) {
      siteUpdates = new Map();
      this.updatePromises.set(siteId, siteUpdates);
    }

    let update = siteUpdates.get(handler.name);
    if (!update) {
      update = this.checkHandler(handler, siteId).finally(() => siteUpdates.delete(handler.name));
      siteUpdates.set(handler.name, update);
    }
    return update;
  }

  isLastUpdateCall(time: number): boolean {
    return !this.lastUpdateHandlersStart || time === this.lastUpdateHandlersStart;
  }

  isFeatureDisabled(handler: Handler, site?: CoreSite): boolean {
    return this.featurePrefix !== undefined && !!site?.isFeatureDisabled(this.featurePrefix + handler.name);
  }

  /** Called when the enabled handlers are known, for what a registry derives from them. */
  updateData(): void {
    // Nothing to derive here.
  }

  /** Calls a function of an enabled handler, or else of the default handler. Gives nothing when neither has it. */
  protected executeFunctionOnEnabled<Name extends keyof Handler & string>(
    handlerName: string,
    fnName: Name,
    params?: Parameters<HandlerFunction<Handler, Name>>,
  ): ReturnType<HandlerFunction<Handler, Name>> | undefined {
    return this.execute(this.enabledHandlers.get(handlerName), fnName, params);
  }

  /** The same with any registered handler, enabled or not. */
  protected executeFunction<Name extends keyof Handler & string>(
    handlerName: string,
    fnName: Name,
    params?: Parameters<HandlerFunction<Handler, Name>>,
  ): ReturnType<HandlerFunction<Handler, Name>> | undefined {
    return this.execute(this.handlers.get(handlerName), fnName, params);
  }

  protected execute<Name extends keyof Handler & string>(
    handler: Handler | undefined,
    fnName: Name,
    params?: Parameters<HandlerFunction<Handler, Name>>,
  ): ReturnType<HandlerFunction<Handler, Name>> | undefined {
    const owner = [handler, this.defaultHandler].find((candidate) => candidate?.[fnName]);
    if (!owner) {
      return undefined;
    }
    const call = owner[fnName] as (...params: unknown[]) => ReturnType<HandlerFunction<Handler, Name>>;
    return call.apply(owner, params ?? []);
  }

  /** One update for all handlers that arrive together. Before somebody signs in there is nothing to find out. */
  private planUpdate(): void {
    if (this.updatePlanned) {
      return;
    }
    this.updatePlanned = true;
    this.latestUpdate = Promise.resolve().then(() => {
      this.updatePlanned = false;
      return CoreSites.instance.isLoggedIn() ? this.updateHandlers() : undefined;
    });
  }

  /** Completes when no update is under way: another one may begin while one waits for the first. */
  private async latestUpdates(): Promise<void> {
    let update: Promise<void> | undefined;
    do {
      update = this.latestUpdate;
      await update;
    } while (update !== this.latestUpdate);
  }

  private async checkHandler(handler: Handler, siteId: string): Promise<void> {
    let enabled = false;
    try {
      enabled =
        CoreSites.instance.isLoggedIn() &&
        !this.isFeatureDisabled(handler, CoreSites.instance.getCurrentSite()) &&
        (await handler.isEnabled());
    } catch (error) {
      this.logger.debug(`Handler '${handler.name}' could not tell whether it is enabled`, error);
    }

    if (CoreSites.instance.getCurrentSiteId() !== siteId) {
      return; // The answer is about a site that was left meanwhile.
    }
    if (enabled) {
      this.enabledHandlers.set(this.getHandlerKey(handler), handler);
    } else {
      this.enabledHandlers.delete(this.getHandlerKey(handler));
    }
  }

  private getHandlerKey(handler: Handler): string {
    const key = (handler as unknown as Record<string, unknown>)[this.handlerNameProperty];
    return typeof key === 'string' && key ? key : handler.name;
  }
}
