/*
 * Shows what read() puts together from the site's event and what waits on the device for it, with
 * the latter on top. The page's computed signals derive from that one result, while reminders are
 * read apart and get their times from the event. Deleting and synchronising go through the sync
 * service first and then read again; edits made elsewhere and results of a sync arrive as events
 * and do the same. When the event is gone, the page goes back or, beside its list, stays with a
 * message.
 */
import { Component, DestroyRef, OnInit, computed, inject, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CorePlainNamePipe, plainName } from '@/pipes/plain-name';
import { CoreGroups } from '@/services/groups';
import { CoreLocalNotifications } from '@/services/local-notifications';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents, listenToSite } from '@/singletons/events';
import { idParam } from '@/singletons/params';
import { Network, Translate } from '@/singletons/platform';
import { AddonCalendar, AddonCalendarProvider } from '../../services/calendar';
import { AddonCalendarOffline } from '../../services/calendar-offline';
import type {
  AddonCalendarDeletedEventData,
  AddonCalendarEvent,
  AddonCalendarReminder,
  AddonCalendarSavedEventData,
} from '../../services/calendar-records';
import { AddonCalendarReminders, timeOf } from '../../services/calendar-reminders';
import { AddonCalendarSync, AddonCalendarSyncProvider, AddonCalendarSyncResult } from '../../services/calendar-sync';
import { formatEventTime, fromFieldValue, toFieldValue } from '../../services/event-time';

interface Shown {
  event: AddonCalendarEvent;
  /** What the site has, where the user has changed it here. */
  onSite?: AddonCalendarEvent;
  timeFormat: string;
  formattedtime: string;
  /** HTML, like the names below. Empty where there is nothing to name. */
  courseName: string;
  courseUrl: string;
  groupName: string;
  categoryPath: string;
}

/** Bars cut names that are longer than this. */
const LONG_NAME = 15;
const TOAST_MS = 3000;
const MINUTE = 60_000;

/** One event, with what can be done about it and when the device reminds of it. */
@Component({
  selector: 'page-addon-calendar-event',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreFaIconDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreModuleIconComponent,
    CoreNoticeComponent,
    CoreNotSentComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    IonInput,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './event.html',
  styleUrls: ['../../components/types.css', './event.css'],
})
export class AddonCalendarEventPage implements OnInit {
  readonly id = input.required({ transform: idParam });

  protected readonly shown = new CoreScreenData((options) => this.read(options), 'addon.calendar.errorloadevent');
  protected readonly event = computed(() => this.shown.data()?.event);
  protected readonly hasOffline = computed(() => !!this.event()?.offline || !!this.event()?.deleted);
  /** What the user must know before deciding about a change that the site has refused. */
  protected readonly otherVersion = computed(() => {
    // Needs both: a refusal of the waiting change and the site's version to show beside it.
    const { event, onSite, timeFormat = '' } = this.shown.data() ?? {};
    return event?.refusal && onSite ? { name: onSite.name, time: formatEventTime(onSite, timeFormat) } : undefined;
  });
  protected readonly isOnline = signal(CoreApp.instance.isOnline());
  protected readonly syncIcon = signal('sync');
  protected readonly canEdit = AddonCalendar.instance.canEditEventsInSite();
  protected readonly canDelete = AddonCalendar.instance.canDeleteEventsInSite();
  /**
   * Without a split view around the page the injected value is null, which counts as off.
   */
  protected readonly isSplitViewOn = computed(() => !!this.panes?.isOn());
  protected readonly showName = computed(
    () => this.isSplitViewOn() || plainName(this.event()?.name).length > LONG_NAME,
  );
  protected readonly locationUrl = computed(() =>
    CoreTextUtils.instance.buildAddressURL(plainName(this.event()?.location)),
  );

  // Reminders
  protected readonly notificationsEnabled = CoreLocalNotifications.instance.isAvailable();
  private readonly allReminders = signal<readonly AddonCalendarReminder[]>([]);
  /** In minutes. */
  private readonly defaultTime = signal(0);
  /** In seconds. */
  protected readonly currentTime = signal(Date.now() / 1000);
  /**
   * The times are worked out anew when the event moves or the default changes. Reminders whose
   * time isn't above 0 are left out, and map() gives a new array, so sorting doesn't touch the one
   * in the signal.
   */
  protected readonly reminders = computed(() => {
    const timestart = this.event()?.timestart ?? 0;
    return this.allReminders()
      .map((reminder) => ({ ...reminder, at: timeOf({ ...reminder, timestart }, this.defaultTime()) }))
      .filter(({ at }) => at > 0)
      .sort((a, b) => a.at - b.at);
  });
  /**
   * The clock moves once a minute, so this may turn true up to a minute late. An event that starts
   * at 1800000060 and takes 5400 s has ended from 1800005460 on.
   */
  protected readonly hasEnded = computed(() => {
    const { timestart = 0, timeduration = 0 } = this.event() ?? {};
    return timestart + timeduration <= this.currentTime();
  });
  protected readonly isChoosing = signal(false);
  protected readonly notificationTimeText = signal('');
  /**
   * A minute ahead, so that the field doesn't offer a moment that passes while choosing.
   */
  protected readonly notificationMin = computed(() => toFieldValue(this.currentTime() + 60));
  /**
   * A reminder may still come while the event goes on, so the limit is its end and not its start.
   */
  protected readonly notificationMax = computed(() => {
    const { timestart = 0, timeduration = 0 } = this.event() ?? {};
    return toFieldValue(timestart + timeduration);
  });

  private readonly panes = inject(CoreSplitViewComponent, { optional: true });
  private readonly destroyRef = inject(DestroyRef);
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /**
   * Set while this page deletes, so that its own deletion event isn't taken for a replacement.
   */
  private isDeleting = false;
  /** The event was gone on the site, and went on as a new one. */
  private isReplaced = false;

  constructor() {
    const network = Network.instance.onChange().subscribe(() => this.isOnline.set(CoreApp.instance.isOnline()));
    const clock = setInterval(() => this.currentTime.set(Date.now() / 1000), MINUTE);
    // Both the subscription and the timer would outlive the page, so they end with it.
    this.destroyRef.onDestroy(() => {
      network.unsubscribe();
      clearInterval(clock);
    });

    listenToSite<AddonCalendarSavedEventData>(AddonCalendarProvider.EDIT_EVENT_EVENT, ({ event }) => {
      if (event?.id === this.id()) {
        void this.reload();
      }
    });
    // Only remembered here: when this comes from the form, that is still on top, so going back has
    // to wait for ionViewDidEnter().
    listenToSite<AddonCalendarDeletedEventData>(AddonCalendarProvider.DELETED_EVENT_EVENT, ({ eventId }) => {
      this.isReplaced ||= eventId === this.id() && !this.isDeleting;
    });
    listenToSite<AddonCalendarSyncResult>(AddonCalendarSyncProvider.AUTO_SYNCED, (data) => this.checkSyncResult(data));
    listenToSite<{ time: number }>(AddonCalendarProvider.DEFAULT_NOTIFICATION_TIME_CHANGED, ({ time }) =>
      this.defaultTime.set(time),
    );
  }

  ngOnInit(): void {
    void this.open();
  }

  /**
   * Ionic calls this also on the return from the form, which is when the page of a replaced event
   * has to close.
   */
  ionViewDidEnter(): void {
    if (this.isReplaced) {
      void CoreNavigator.instance.back();
    }
  }

  protected async open(): Promise<void> {
    void this.loadReminders();
    await this.shown.open();
    await this.loadReminders();
    if (this.canEdit && this.event()?.canedit && this.isOnline()) {
      // Its form may be needed when there is no network.
      void ignoreErrors(AddonCalendar.instance.getEventToEdit(this.id()));
    }
  }

  protected async refresh({ target }: RefresherCustomEvent): Promise<void> {
    await this.synchronize();
    void target.complete();
  }

  /** Sends what waits, then reads again. */
  protected async synchronize(done?: () => void): Promise<void> {
    // refresh() hands over no callback, so its presence tells that the user asked for the sync
    // itself. Then warnings and failures are shown; after pulling down they are passed over. The
    // event is read again either way.
    const isAsked = !!done;
    this.syncIcon.set('spinner');
    try {
      const sync = AddonCalendarSync.instance;
      const result = await (isAsked ? sync.syncEventsNow(this.siteId) : sync.syncEvents(this.siteId));
      if (isAsked && result.warnings.length) {
        void CoreDomUtils.instance.showErrorModal(result.warnings[0]);
      }
    } catch (error) {
      if (isAsked) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
      }
    }
    await this.shown.refresh();
    await this.loadReminders();
    this.syncIcon.set('sync');
    done?.();
  }

  protected openEdit(): void {
    void CoreNavigator.instance.push('AddonCalendarEditEventPage', { eventId: this.id() });
  }

  protected async deleteEvent(): Promise<void> {
    const event = this.event();
    if (!event) {
      return;
    }
    try {
      // Rejects when the user cancels, which skips the deletion and goes to the catch below.
      const all = await this.askWhatToDelete(event);
      // Must be set before the event is triggered, as this page listens to it too.
      this.isDeleting = true;
      const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
      let isSent: boolean;
      try {
        // Gets the site's version too, where the user has changed the event here. The answer tells
        // whether the deletion was sent or waits.
        isSent = await AddonCalendarSync.instance.deleteEvent(event, all, this.siteId, this.shown.data()?.onSite);
      } finally {
        void loading.dismiss();
      }
      const data: AddonCalendarDeletedEventData = { eventId: event.id };
      CoreEvents.trigger(AddonCalendarProvider.DELETED_EVENT_EVENT, data, this.siteId);
      // A deletion that only waits keeps the page open, from where it can still be undone.
      if (isSent) {
        await this.leave();
      } else {
        await this.reload();
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.calendar.errordeleteevent', true);
      if (!CoreDomUtils.instance.isCanceledError(error)) {
        // Somebody else may have changed it: that is what the user decides about now.
        await this.shown.refresh();
      }
    } finally {
      this.isDeleting = false;
    }
  }

  protected async undoDelete(): Promise<void> {
    const event = this.event();
    // The id used below is that of the waiting deletion, not of the event shown, so that exactly
    // that entry is dropped.
    const deletion = event && (await AddonCalendarOffline.instance.getUnsent(this.siteId)).getDeletion(event);
    if (deletion) {
      await AddonCalendarOffline.instance.discard(deletion.data.eventId, 'delete', this.siteId);
      // Reminders are planned again in the background; a failure there doesn't keep the deletion
      // from being taken back.
      void ignoreErrors(AddonCalendarReminders.instance.plan(this.siteId));
      const data: AddonCalendarDeletedEventData = { eventId: deletion.data.eventId };
      CoreEvents.trigger(AddonCalendarProvider.UNDELETED_EVENT_EVENT, data, this.siteId);
    }
    await this.reload();
  }

  protected chooseNotificationTime(): void {
    // Times are in seconds. For an event in three days this proposes a moment two days from now;
    // for one in two hours the day before is past, and a minute from now is proposed, which is
    // also the field's lower limit.
    const { timestart = 0 } = this.event() ?? {};
    // A day before is what people mostly want; otherwise now.
    const proposed = Math.max(timestart - 86400, Date.now() / 1000 + 60);
    this.notificationTimeText.set(toFieldValue(proposed));
    this.isChoosing.set(true);
  }

  protected async addNotificationTime(): Promise<void> {
    const event = this.event();
    const time = fromFieldValue(this.notificationTimeText());
    // Written with a negation since an empty field gives NaN: asking whether that is above now is
    // false, and so it is refused too.
    if (!event || !(time > Date.now() / 1000)) {
      void CoreDomUtils.instance.showErrorModal('addon.calendar.remindertimepast', true);
      return;
    }
    // Who types isn't held back by the field's limits.
    if (time > event.timestart + event.timeduration) {
      void CoreDomUtils.instance.showErrorModal('addon.calendar.remindertoolate', true);
      return;
    }
    try {
      await AddonCalendarReminders.instance.add(event, time, this.siteId);
      this.isChoosing.set(false);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    await this.loadReminders();
  }

  protected async cancelNotification(id: number, event: Event): Promise<void> {
    // Otherwise the tap would also reach the element that holds the button.
    event.preventDefault();
    event.stopPropagation();
    await AddonCalendarReminders.instance.cancel(id, this.siteId);
    await this.loadReminders();
  }

  private async reload(): Promise<void> {
    await this.shown.reload();
    await this.loadReminders();
  }

  /**
   * Deletion is looked at first, since there is nothing to read again for an event that is gone.
   * Otherwise the page reads again if something of its event waited or the sync names its id.
   */
  private checkSyncResult({ deleted, events }: AddonCalendarSyncResult): void {
    if (deleted?.includes(this.id())) {
      // Beside its list it can stay: nobody is held up by it there.
      void (this.isSplitViewOn() ? this.tellDeleted() : this.leave());
    } else if (this.hasOffline() || events?.some(({ id }) => id === this.id())) {
      // What waited was sent, or refused.
      void this.reload();
    }
  }

  private async leave(): Promise<void> {
    // The message isn't waited for, so it doesn't hold up the way back.
    void this.tellDeleted();
    // Once this page is closed, going back would close another one.
    if (!this.destroyRef.destroyed) {
      await CoreNavigator.instance.back();
    }
  }

  private tellDeleted(): Promise<unknown> {
    return CoreDomUtils.instance.showToast('addon.calendar.eventcalendareventdeleted', true, TOAST_MS);
  }

  /** Gives whether all of its series goes. Fails when the user has changed their mind. */
  private async askWhatToDelete({ name, repeatid, eventcount = 0 }: AddonCalendarEvent): Promise<boolean> {
    const words = (key: string, $a?: unknown): string => Translate.instance.instant(key, { $a });
    // The name is HTML: it becomes plain text first and is then escaped, so that its signs show as
    // they are and don't work as tags in the question.
    const question = words('addon.calendar.confirmeventdelete', CoreTextUtils.instance.escapeHTML(plainName(name)));
    // The choice between one and all makes sense only for a series of two or more. An unknown
    // count is 0 and so asks about the one event.
    if (!repeatid || eventcount < 2) {
      await CoreDomUtils.instance.showDeleteConfirm(question);
      return false;
    }
    // Stays false unless a handler changes it, matching the radio button that is checked at first.
    let all = false;
    await CoreDomUtils.instance.showConfirm(question, undefined, words('core.delete'), undefined, {
      inputs: [false, true].map((value) => ({
        type: 'radio',
        value,
        checked: !value,
        label: value ? words('addon.calendar.deleteallevents', eventcount) : words('addon.calendar.deleteoneevent'),
        // Runs when the button is chosen, so the last choice holds when the user confirms.
        handler: () => (all = value),
      })),
    });
    return all;
  }

  private async loadReminders(): Promise<void> {
    if (this.notificationsEnabled) {
      const reminders = AddonCalendarReminders.instance;
      // Failures count as a default of 0 and an empty list, so the event is shown without its
      // reminders rather than not at all.
      this.defaultTime.set((await ignoreErrors(reminders.getDefaultTime(this.siteId))) ?? 0);
      this.allReminders.set((await ignoreErrors(reminders.getReminders(this.id(), this.siteId))) ?? []);
    }
  }

  private async read(options: CoreReadOptions): Promise<Shown> {
    const unsent = await AddonCalendarOffline.instance.getUnsent(this.siteId);
    const changed = unsent.events.find(({ id }) => id === this.id());
    // Not awaited yet: how a failure counts depends on whether a change waits here. With one the
    // site's answer may be missing, as for an event that only the device has; without one the
    // failure is the page's.
    const onSite = AddonCalendar.instance.getEvent(this.id(), options);
    const known = await (changed ? ignoreErrors(onSite) : onSite);
    // What the user has changed here holds, also when nothing else is known.
    const event = unsent.withDeletion({ ...known, ...changed } as AddonCalendarEvent);
    const timeFormat = await AddonCalendar.instance.getTimeFormat(options);
    const { course, category, groupid, groupname } = event;
    const site = await CoreSites.instance.getSite(this.siteId);
    // The site's home is a course by its id too, but the page gives neither name nor link for it.
    const hasCourse = course && course.id !== site.getSiteHomeId();
    // Names that came with the event are used; others are asked for only where they are missing,
    // and without a course, group or category the text is empty. onSite is set only when a change
    // waits here, as otherwise it would just repeat the event.
    return {
      event,
      onSite: changed && known,
      timeFormat,
      formattedtime: formatEventTime(event, timeFormat),
      courseName: hasCourse ? (course.fullname ?? (await nameOfCourse(course.id, options))) : '',
      courseUrl: hasCourse ? (course.viewurl ?? site.createSiteUrl('/course/view.php', { id: course.id })) : '',
      groupName: groupid ? (groupname ?? (await nameOfGroup(groupid, course?.id, options))) : '',
      categoryPath: category ? (category.nestedname ?? (await nameOfCategory(category.id, options))) : '',
    };
  }
}

/**
 * A name that can't be read becomes empty, so it doesn't keep the event from being shown.
 */
async function nameOfCourse(courseId: number, options: CoreReadOptions): Promise<string> {
  return (await ignoreErrors(CoreCourses.instance.getCourse(courseId, options)))?.fullname ?? '';
}

/** Older sites don't send it with the event. */
async function nameOfGroup(groupId: number, courseId = 0, { siteId, readingStrategy }: CoreReadOptions) {
  const groups = CoreGroups.instance.getUserGroupsInCourse(courseId, { siteId, readingStrategy });
  return (await ignoreErrors(groups))?.find(({ id }) => id === groupId)?.name ?? '';
}

async function nameOfCategory(categoryId: number, options: CoreReadOptions): Promise<string> {
  const categories = await ignoreErrors(CoreCourses.instance.getCategories(0, true, options));
  return categories?.find(({ id }) => id === categoryId)?.name ?? '';
}
