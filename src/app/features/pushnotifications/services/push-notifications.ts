import { Injectable, inject, signal } from '@angular/core';
import { CoreError } from '@/classes/errors';
import type { CoreSite } from '@/classes/site';
import { KeyedLock, allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { CoreConfig, CoreInit, CoreSites, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { Device, Push } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { readNotification } from './notification';
import { AddonPushNotificationsDelegate } from './push-delegate';

/** App setting: the counters, as JSON. */
const COUNTERS = 'AddonPushNotificationsCounters';
/** Setting of a site: what it knows of this device, as JSON. */
const REGISTRATION = 'AddonPushNotificationsRegistration';

/** By site, then by what counts: messages, notifications. */
type Counters = Readonly<Record<string, Readonly<Record<string, number>>>>;

interface Registration {
  appid: string;
  name: string;
  model: string;
  platform: string;
  version: string;
  pushid: string;
  uuid: string;
}

/**
 * Lets the sites of all accounts on this device reach it, and knows how many new things wait in each. A browser gets no
 * id, so there only the numbers work.
 */
@Injectable({ providedIn: 'root' })
export class AddonPushNotificationsProvider {
  private readonly logger = CoreLogger.getInstance('AddonPushNotificationsProvider');
  private readonly delegate = inject(AddonPushNotificationsDelegate);
  private readonly counters = signal<Counters>({});
  private readonly countersRead = this.readCounters();
  private readonly lock = new KeyedLock();
  private pushId = '';
  private isRegistering = false;

  constructor() {
    Push.instance.notifications().subscribe((notification) => {
      const read = readNotification(notification);
      if (notification.tapped) {
        void CoreInit.instance.ready().then(() => this.delegate.clicked(read));
      } else {
        this.delegate.received(read);
      }
    });
    CoreEvents.on<{ siteId: string }>(CoreEvents.LOGIN, ({ siteId }) => {
      this.register();
      void this.registerDeviceOnSite(siteId);
    });
    CoreEvents.on<CoreSite>(CoreEvents.SITE_DELETED, (site) => {
      void this.unregisterDeviceOnSite(site);
      void this.countersRead.then(() => this.setSiteCounters(site.getId()));
    });
    if (CoreSites.instance.isLoggedIn()) {
      this.register();
    }
  }

  /** The id under which the device can be reached; empty when it can't. */
  getPushId(): string {
    return this.pushId;
  }

  /** No service for it is built in, so it can't be switched on. */
  async enableAnalytics(enable: boolean): Promise<void> {
    if (enable) {
      throw new CoreError('There is no analytics service');
    }
  }

  // Counters

  /** How many new things wait for the user of an account. Templates follow it. */
  getSiteCounter(siteId: string): number {
    return Object.values(this.counters()[siteId] ?? {}).reduce((sum, count) => sum + count, 0);
  }

  /** Says how many new things of one kind an account has, such as unread messages. */
  async updateAddonCounter(
    addon: string,
    count: number,
    siteId = CoreSites.instance.getCurrentSiteId(),
  ): Promise<void> {
    await this.countersRead;
    await this.setSiteCounters(siteId, { ...this.counters()[siteId], [addon]: count });
  }

  private async setSiteCounters(siteId: string, ofSite?: Readonly<Record<string, number>>): Promise<void> {
    const { [siteId]: _former, ...others } = this.counters();
    this.counters.set(ofSite ? { ...others, [siteId]: ofSite } : others);
    const total = Object.keys(this.counters()).reduce((sum, id) => sum + this.getSiteCounter(id), 0);
    await allPromises([
      CoreConfig.instance.set(COUNTERS, JSON.stringify(this.counters())),
      Push.instance.setBadge(total),
    ]);
  }

  private async readCounters(): Promise<void> {
    this.counters.set(JSON.parse(await CoreConfig.instance.get<string>(COUNTERS, '{}')) as Counters);
  }

  // Registration

  /** Only once somebody has signed in: the system may ask the user for permission, who should know what for. */
  private register(): void {
    if (this.isRegistering) {
      return;
    }
    this.isRegistering = true;
    Push.instance.register().subscribe({
      next: async (pushId) => {
        this.pushId = pushId;
        const siteIds = await CoreSites.instance.getLoggedInSitesIds();
        await Promise.all(siteIds.map((siteId) => this.registerDeviceOnSite(siteId)));
      },
      error: (error: unknown) => {
        this.logger.error('The device could not be registered', error);
        this.isRegistering = false;
      },
    });
  }

  /** What fails is tried again at the next sign-in or start. */
  private async registerDeviceOnSite(siteId: string): Promise<void> {
    if (this.pushId) {
      const registration = this.lock.run(siteId, () => this.tellSite(siteId));
      await registration.catch((error: unknown) => this.logger.error('A site could not be told of the device', error));
    }
  }

  /** Tells a site how to reach the device, unless it knows. */
  private async tellSite(siteId: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const registration = JSON.stringify(this.describeDevice());
    const known = await site.getLocalSiteConfig(REGISTRATION, '');
    if (site.isLoggedOut() || known === registration || !site.wsAvailable('core_user_add_user_device')) {
      return;
    }
    if (known) {
      // Else the user would see this device twice, and one of them dead.
      const { uuid, appid } = JSON.parse(known) as Registration;
      await site.write('core_user_remove_user_device', { uuid, appid }, { changesNothing: true });
    }
    await site.write('core_user_add_user_device', this.describeDevice(), { changesNothing: true });
    await site.setLocalSiteConfig(REGISTRATION, registration);
  }

  /** The account is gone from the device, its database too; the record still has the token. */
  private async unregisterDeviceOnSite({ siteUrl, token }: CoreSite): Promise<void> {
    if (!this.pushId || !token) {
      return;
    }
    const { uuid, appid } = this.describeDevice();
    const call = CoreWS.instance.call('core_user_remove_user_device', { uuid, appid }, { siteUrl, wsToken: token });
    await ignoreErrors(call);
  }

  private describeDevice(): Registration {
    const { model = '', platform = '', version = '', uuid } = Device.instance;
    const { app_id: appid, appname: name } = CoreConstants.CONFIG;
    return { appid, name, model, platform, version, pushid: this.pushId, uuid: uuid || this.pushId };
  }
}

export class AddonPushNotifications extends makeSingleton(AddonPushNotificationsProvider) {}
