import { CoreError } from '@/classes/errors';
import type { CoreSite } from '@/classes/site';
import type { CoreSitePublicConfigRecord } from '@/classes/site/types';
import { allPromises, ignoreErrors, wait } from '@/services/utils/utils/promises';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import type { CoreLogger } from '@/singletons/logger';
import type { CoreSitesStore } from './store';
import type { CoreStoredSites } from './stored';
import { askTwiceIfRefused, wantsNewerClient } from './versions';

/** How long a site may hold up what the device has of it. What it says later counts too. */
const PATIENCE_MS = 300;

/** Who is signed in. */
export class CoreSitesSession {
  protected sessionRestored = false;

  constructor(
    protected readonly store: CoreSitesStore,
    protected readonly stored: CoreStoredSites,
    protected readonly logger: CoreLogger,
  ) {}

  async loadSite(siteId: string, pageName?: string, params?: Readonly<Record<string, unknown>>): Promise<boolean> {
    this.logger.debug(`Load site ${siteId}`);
    const site = await this.stored.get(siteId);
    // Whatever follows: what treats an expired session works on the current site.
    this.stored.current = site;

    if (site.isLoggedOut()) {
      CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, { pageName, params }, siteId);
      return false;
    }
    if (CoreApp.instance.isOnline() && !(await this.isWelcome(site, { pageName, params }))) {
      return false;
    }
    if (this.stored.current !== site) {
      // The user went into another account or signed out while this site was asked.
      return false;
    }

    this.inBackground(this.login(siteId));
    this.inBackground(CoreSites.instance.updateSiteInfo(siteId));
    return true;
  }

  /** Whether the site still takes this session. A site that is slow to tell is taken to do so until it has told. */
  protected async isWelcome(site: CoreSite, target: Readonly<Record<string, unknown>>): Promise<boolean> {
    let isLate = false;
    // Both questions at once: the user waits for the answers.
    const answer = Promise.all([this.wantsOtherToken(site), this.askForConfig(site)]).then(
      async ([mustSignIn, config]) => {
        if (mustSignIn) {
          // Who works already may finish what they write, and comes back to where they are.
          CoreEvents.trigger(CoreEvents.SESSION_EXPIRED, isLate ? { isRead: true } : target, site.getId());
        }
        return !mustSignIn && (await this.acceptsThisClient(site, config));
      },
    );
    const goOn = wait(PATIENCE_MS).then(() => (isLate = true));
    return Promise.race([answer, goOn]);
  }

  /** Whether the site got the extension plugin after this account was added: its tokens can do more. */
  protected wantsOtherToken(site: CoreSite): Promise<boolean> {
    return site.checkIfLocalMobileInstalledAndNotUsed().then(
      () => true,
      () => false,
    );
  }

  /** Nothing when the site doesn't tell it. */
  protected askForConfig(site: CoreSite): Promise<CoreSitePublicConfigRecord | undefined> {
    return askTwiceIfRefused(() => ignoreErrors(site.getPublicConfig()), wantsNewerClient);
  }

  protected acceptsThisClient(site: CoreSite, config?: CoreSitePublicConfigRecord): Promise<boolean> {
    // Named, since the user may be in another account by now.
    return CoreSites.instance.checkRequiredMinimumVersion(config, site.getId()).then(
      () => true,
      () => false,
    );
  }

  async login(siteId: string): Promise<void> {
    try {
      await this.store.setCurrent(siteId);
    } finally {
      // On a full device only the next start doesn't know of it. Without the event the main menu would stay empty.
      CoreEvents.trigger(CoreEvents.LOGIN, {}, siteId);
    }
  }

  async logout(): Promise<void> {
    await this.store.ready;
    const steps: Promise<void>[] = [];
    const siteId = this.stored.current?.id;
    if (this.stored.current && siteId) {
      // Sites answer with a text or with a number.
      const forced = String(this.stored.current.getStoredConfig('tool_mobile_forcelogout')) === '1';
      this.stored.current = undefined;
      if (forced) {
        steps.push(this.setSiteLoggedOut(siteId, true));
      }
      steps.push(this.store.clearCurrent());
    }

    try {
      await allPromises(steps);
    } finally {
      CoreEvents.trigger(CoreEvents.LOGOUT, {}, siteId);
    }
  }

  /** Loads the site that was current when the app was closed. */
  async restoreSession(): Promise<void> {
    if (this.sessionRestored) {
      throw new CoreError('Session already restored.');
    }
    await this.store.ready;
    this.sessionRestored = true;

    try {
      const row = await this.store.currentRow();
      await this.stored.make(row);
      if (this.stored.current) {
        // On a slow device somebody may sign in before the start has come this far.
        return;
      }
      this.logger.debug(`Restore session in site ${row.id}`);
      await this.loadSite(row.id);
    } catch (error) {
      // Nobody was signed in, or the site is gone: the user starts signed out.
      this.logger.debug('No session restored', error);
    }
  }

  async setSiteLoggedOut(siteId: string, loggedOut: boolean): Promise<void> {
    const site = await this.stored.get(siteId);
    site.setLoggedOut(loggedOut);
    if (loggedOut) {
      const info = site.getInfo();
      if (info) {
        // With this key anybody could open the user's files.
        site.setInfo({ ...info, userprivateaccesskey: undefined });
      }
      await this.store.forgetTokens(siteId, JSON.stringify(site.getInfo()));
    } else {
      await this.store.update(siteId, { token: '', loggedOut: 0 });
    }
  }

  /** For steps that nobody waits for. */
  inBackground(step: Promise<unknown>): void {
    step.catch((error: unknown) => this.logger.error('A step of the session failed', error));
  }
}
