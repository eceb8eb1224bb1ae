import { Observable, Subject, filter, map } from 'rxjs';
import { CoreError } from '@/classes/errors';
import { DeviceLocalNotifications, DeviceNotification, DeviceNotificationEvent } from '@/device/local-notifications';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { Translate } from '@/singletons/platform';

const STORE = 'CoreLocalNotificationsScheduled';
/** Timers stand still while the device sleeps, so the clock is looked at every minute. */
const LONGEST_TIMER = 60_000;

/** A notification that waits for its time, in ms. */
interface Waiting extends DeviceNotification {
  id: number;
  trigger: { at: number };
}

/**
 * Notifications of a browser. A closed app can't show any: those that came due meanwhile appear when it opens again. The
 * service worker (public/notifications.js) shows them, since phones allow nobody else to, and tells of taps.
 */
export class LocalNotificationsMock extends DeviceLocalNotifications {
  protected readonly logger = CoreLogger.getInstance('LocalNotificationsMock');
  protected readonly events = new Subject<{ name: DeviceNotificationEvent; notification: DeviceNotification }>();
  protected waiting = readWaiting();
  protected timer?: ReturnType<typeof setTimeout>;
  /** Many reminders are set at once. */
  private asking?: Promise<void>;

  constructor() {
    super();
    if (this.isAvailable()) {
      navigator.serviceWorker.addEventListener('message', ({ data }: MessageEvent<unknown>) => this.receive(data));
      // A tap may have opened the app.
      void navigator.serviceWorker.getRegistration().then((worker) => worker?.active?.postMessage('clicked?'));
      this.waitForNext();
    }
  }

  isAvailable(): boolean {
    return 'Notification' in window && !!navigator.serviceWorker;
  }

  async schedule(notification: DeviceNotification): Promise<void> {
    if (!this.isAvailable() || Notification.permission === 'denied') {
      throw new CoreError(Translate.instance.instant('core.notificationsblocked'));
    }
    if (Notification.permission === 'default') {
      // Not awaited: the user may take his time, and there is some until it is due.
      this.asking ??= ignoreErrors(this.askPermission()).then(() => (this.asking = undefined));
    }

    const at = Number(notification.trigger?.at ?? Date.now());
    const complete = { ...notification, id: notification.id ?? 0, trigger: { ...notification.trigger, at } };
    this.change((waiting) => waiting.set(complete.id, complete));
    this.events.next({ name: 'schedule', notification: complete });
  }

  async cancel(ids: number | number[]): Promise<void> {
    const cancelled: Waiting[] = [];
    this.change((waiting) => {
      cancelled.push(...[ids].flat().flatMap((id) => waiting.get(id) ?? []));
      [ids].flat().forEach((id) => waiting.delete(id));
    });
    for (const id of [ids].flat()) {
      (await this.getShown(id)).forEach((shown) => shown.close());
    }
    cancelled.forEach((notification) => this.events.next({ name: 'cancel', notification }));
  }

  async isTriggered(id: number): Promise<boolean> {
    return (await this.getShown(id)).length > 0;
  }

  async getAllScheduled(): Promise<DeviceNotification[]> {
    return [...this.waiting.values()];
  }

  on(event: DeviceNotificationEvent): Observable<DeviceNotification> {
    return this.events.pipe(
      filter(({ name }) => name === event),
      map(({ notification }) => notification),
    );
  }

  private async getShown(id: number): Promise<Notification[]> {
    const worker = await navigator.serviceWorker?.getRegistration();
    return worker?.getNotifications({ tag: String(id) }) ?? [];
  }

  private async askPermission(): Promise<void> {
    if ((await Notification.requestPermission()) === 'denied') {
      // The user has just decided so: that is no error.
      void CoreDomUtils.instance.showToast('core.notificationsblocked', true, 8000);
    }
  }

  private change(apply: (waiting: Map<number, Waiting>) => void): void {
    // Another tab may have set some since.
    this.waiting = readWaiting();
    apply(this.waiting);
    localStorage.setItem(STORE, JSON.stringify([...this.waiting.values()]));
    this.waitForNext();
  }

  private waitForNext(): void {
    clearTimeout(this.timer);
    if (this.waiting.size) {
      const next = Math.min(...[...this.waiting.values()].map(({ trigger }) => trigger.at));
      const delay = Math.min(Math.max(0, next - Date.now()), LONGEST_TIMER);
      this.timer = setTimeout(() => this.showDue(), delay);
    }
  }

  private showDue(): void {
    // Another tab may have shown or cancelled some.
    this.waiting = readWaiting();
    const due = [...this.waiting.values()].filter(({ trigger }) => trigger.at <= Date.now());
    if (!due.length) {
      this.waitForNext();
      return;
    }
    this.change((waiting) => due.forEach(({ id }) => waiting.delete(id)));
    for (const notification of due) {
      this.show(notification).catch((error: unknown) => this.logger.error('Notification not shown', error));
    }
  }

  private async show(notification: Waiting): Promise<void> {
    const worker = await navigator.serviceWorker.ready;
    await worker.showNotification(notification.title ?? '', {
      body: notification.text,
      tag: String(notification.id),
      silent: notification.sound === null,
      data: notification,
    });
    this.events.next({ name: 'trigger', notification });
  }

  private receive(message: unknown): void {
    const notification = (message as { clicked?: DeviceNotification } | null)?.clicked;
    if (notification) {
      this.events.next({ name: 'click', notification });
    }
  }
}

function readWaiting(): Map<number, Waiting> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORE) ?? '[]');
    const waiting = Array.isArray(stored) ? stored.filter(isWaiting) : [];
    return new Map(waiting.map((notification) => [notification.id, notification]));
  } catch {
    return new Map();
  }
}

function isWaiting(value: Partial<Waiting> | null): value is Waiting {
  return typeof value?.id === 'number' && typeof value.trigger?.at === 'number';
}
