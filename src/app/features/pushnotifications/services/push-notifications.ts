import { Injectable, inject, signal } from '@angular/core';
import { CoreError } from '@/classes/errors';
import type { CoreSite } from '@/classes/site';
import { ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { KeyedLock, allPromises, ignoreErrors } from '@/services/utils/utils/promises';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreConfig, CoreInit, CoreSites, CoreWS } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { Device, Push } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';
import { whileVisible } from '@/singletons/while-visible';
import { readNotification } from './notification';
import { AddonPushNotificationsDelegate } from './push-delegate';

/** App setting: the counters, as JSON. */
const COUNTERS = 'AddonPushNotificationsCounters';
/** Setting of a site: what it knows of this device, as JSON. */
const REGISTRATION = 'AddonPushNotificationsRegistration';

/** Milliseconds until a site that didn't answer is asked again to forget the device. */
const RETRY_INTERVAL = 60_000;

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

interface SiteDevice {
  id: number;
  pushid: string;
  enable: boolean;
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
    CoreEvents.on<{ siteId?: string }>(CoreEvents.LOGOUT, ({ siteId }) => void ignoreErrors(this.sessionLeft(siteId)));
    CoreEvents.on<CoreSite>(CoreEvents.SITE_DELETED, (site) => {
      this.unregisterDeviceOnSite(site);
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
    const device = this.describeDevice();
    const before = known ? (JSON.parse(known) as Registration) : undefined;
    const isOff = !!before && (await findDevice(site, before))?.enable === false;
    if (before) {
      // Else the user would see this device twice, and one of them dead.
      const { uuid, appid } = before;
      await site.write('core_user_remove_user_device', { uuid, appid }, { changesNothing: true });
    }
    await site.write('core_user_add_user_device', device, { changesNothing: true });
    const added = isOff ? await findDevice(site, device) : undefined;
    if (added) {
      // Sites switch on what is new to them. The user had switched this device off.
      const off = { deviceid: added.id, enable: 0 };
      await site.write('message_airnotifier_enable_device', off, { changesNothing: true });
    }
    await site.setLocalSiteConfig(REGISTRATION, registration);
  }

  /** Where leaving an account means signing out, the next user of the device must not get its notifications. */
  private async sessionLeft(siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    if (site.isLoggedOut()) {
      this.unregisterDeviceOnSite(site);
      await site.deleteSiteConfig(REGISTRATION);
    }
  }

  /**
   * The device no longer keeps the token: only the record that is still at hand has it. Without a network it is tried
   * again for as long as the app runs.
   */
  private unregisterDeviceOnSite({ id: siteId, siteUrl, token }: CoreSite): void {
    if (!this.pushId || !token) {
      return;
    }
    const { uuid, appid } = this.describeDevice();
    const remove = async (): Promise<void> => {
      const site = await ignoreErrors(CoreSites.instance.getSite(siteId));
      if (!site || site.isLoggedOut()) {
        await CoreWS.instance.call('core_user_remove_user_device', { uuid, appid }, { siteUrl, wsToken: token });
      }
    };
    const end = whileVisible(RETRY_INTERVAL, () => tryOnce());
    const tryOnce = async (): Promise<void> => {
      const error: unknown = await remove().catch((reason: unknown) => reason);
      if (!error || errorCodeOf(error)) {
        end();
      }
    };
    void tryOnce();
  }

  private describeDevice(): Registration {
    const { model = '', platform = '', version = '', uuid } = Device.instance;
    const { app_id: appid, appname: name } = CoreConstants.CONFIG;
    return { appid, name, model, platform, version, pushid: this.pushId, uuid: uuid || this.pushId };
  }
}

export class AddonPushNotifications extends makeSingleton(AddonPushNotificationsProvider) {}

/** What the site knows of a device, where it tells. */
async function findDevice(site: CoreSite, { appid, pushid }: Registration): Promise<SiteDevice | undefined> {
  if (!site.wsAvailable('message_airnotifier_get_user_devices')) {
    return undefined;
  }
  const { devices } = await site.read<{ devices: SiteDevice[] }>(
    'message_airnotifier_get_user_devices',
    { appid },
    getReadingStrategyPreSets(ReadingStrategy.OnlyNetwork),
  );
  const device = devices.find((one) => one.pushid === pushid);
  return device && { ...device, enable: !!device.enable };
}
