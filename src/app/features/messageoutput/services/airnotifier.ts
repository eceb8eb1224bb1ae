/*
 * Reads the devices that the site knows for this app and switches the notifications of one of them
 * on or off. getUserDevices adds to the site's answer which device is the one in hand, found by
 * its push ID. enableDevice sends a single change and turns a refusal inside the answer into an
 * error.
 */
import { Injectable } from '@angular/core';
import { AddonPushNotifications } from '@/features/pushnotifications';
import { ReadingStrategy, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreWSErrorSource } from '@/classes/errors';
import { checkStatus } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { makeSingleton } from '@/singletons/singleton';

/** A device that the site can reach. */
export interface AddonMessageOutputAirnotifierDevice {
  id: number;
  name: string;
  model: string;
  platform: string;
  version: string;
  pushid: string;
  /** Whether notifications are sent to it. */
  enable: boolean;
  /** The app runs on it. */
  current: boolean;
}

/** The devices to which the site sends the user's notifications. */
@Injectable({ providedIn: 'root' })
export class AddonMessageOutputAirnotifierProvider {
  async getUserDevices(siteId?: string): Promise<AddonMessageOutputAirnotifierDevice[]> {
    const site = await CoreSites.instance.getSite(siteId);
    // The site can't say which device is asking, so `current` is left out of the type here and
    // worked out below.
    const { devices } = await site.read<{ devices: Omit<AddonMessageOutputAirnotifierDevice, 'current'>[] }>(
      'message_airnotifier_get_user_devices',
      { appid: CoreConstants.CONFIG.app_id },
      {
        cacheKey: 'AddonMessageOutputAirnotifier:devices',
        ...getReadingStrategyPreSets(ReadingStrategy.PreferNetwork),
      },
    );
    const pushId = AddonPushNotifications.instance.getPushId();
    // `enable` becomes a real boolean, whether it comes as 1 or as true. Without a push ID of its
    // own the app marks no device as current, even if a device in the list has an empty one.
    return devices.map((device) => ({
      ...device,
      enable: !!device.enable,
      current: !!pushId && device.pushid === pushId,
    }));
  }

  /** Fails with the site's reason when it refuses. */
  async enableDevice(deviceId: number, enable: boolean, siteId?: string): Promise<void> {
    const site = await CoreSites.instance.getSite(siteId);
    const { success, warnings } = await site.write<{ success: boolean; warnings?: CoreWSErrorSource[] }>(
      'message_airnotifier_enable_device',
      { deviceid: deviceId, enable: Number(enable) },
      { changesNothing: true },
    );
    // A refusal arrives as an ordinary answer with `success` false, so the request itself doesn't
    // fail: this check has to follow it.
    checkStatus({ status: success, warnings });
  }
}

export class AddonMessageOutputAirnotifier extends makeSingleton(AddonMessageOutputAirnotifierProvider) {}
