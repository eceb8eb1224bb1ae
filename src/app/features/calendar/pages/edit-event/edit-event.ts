/*
 * Loads an event, or the beginnings of a new one, into an EventForm and hands what comes out of it
 * to the sync service, which sends it or lets it wait. Loading keeps to an order: the event, its
 * types, the form, input restored from before, and last the places to choose from. Subscriptions
 * copy form values into signals, and a JSON text of them is compared with the first one to know
 * about changes. The content the user started from is kept in basedOn and compared with the
 * site's, to notice what somebody else has written.
 */
import { Component, ElementRef, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import type { Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreCourses } from '@/core/courses/services/courses';
import type { CoreCourseCategoryRecord } from '@/core/courses/services/records';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import type { CoreGroupRecord } from '@/services/groups';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { expireAnswers } from '@/services/sites/screen-data';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { isGone } from '@/services/utils/utils/ws-errors';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonCalendar, AddonCalendarProvider } from '../../services/calendar';
import { AddonCalendarHelper, AddonCalendarPlaces } from '../../services/calendar-helper';
import {
  AddonCalendarOffline,
  AddonCalendarSaved,
  CALENDAR_OUTBOX,
  marksSent,
  showForm,
} from '../../services/calendar-offline';
import type {
  AddonCalendarDeletedEventData,
  AddonCalendarEvent,
  AddonCalendarEventType,
  AddonCalendarSavedEventData,
} from '../../services/calendar-records';
import { AddonCalendarSync } from '../../services/calendar-sync';
import { AddonCalendarContent, contentOfEvent, inWords, isEqual } from '../../services/event-content';
import { formatEventTime } from '../../services/event-time';
import { EventForm } from './event-form';

/** A field with things to choose from. */
interface Choice {
  control: 'eventtype' | 'categoryid' | 'courseid' | 'groupcourseid' | 'groupid';
  label: string;
  /** Names are HTML. */
  options: readonly { id: number | string; name: string }[];
}

/** What was being written when the app was closed. */
interface Unsaved {
  contents: string;
  /**
   * Kept along with the input, since a form opened later would start from newer content and miss
   * what changed in between.
   */
  basedOn?: AddonCalendarContent;
}

/** Makes an event, or changes one: of the site, or one that still waits on the device. */
@Component({
  selector: 'page-addon-calendar-edit-event',
  imports: [
    CoreEmptyBoxComponent,
    CoreInputErrorsComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMarkRequiredComponent,
    CoreNoticeComponent,
    CorePageHeaderComponent,
    CorePlainNamePipe,
    CoreRichTextEditorComponent,
    IonButton,
    IonCard,
    IonCheckbox,
    IonContent,
    IonIcon,
    IonInput,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRadio,
    IonRadioGroup,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    IonSpinner,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './edit-event.html',
  styleUrl: './edit-event.css',
})
export class AddonCalendarEditEventPage implements OnInit {
  /**
   * Above 0 for an event of the site, below 0 for one that waits on the device only, and 0 or
   * nothing for a new one.
   */
  readonly eventId = input(undefined, { transform: numberParam });
  /** That of the filter, for a new event. */
  readonly courseId = input(undefined, { transform: numberParam });
  /** When a new event begins, in ms. */
  readonly timestamp = input(undefined, { transform: numberParam });

  protected readonly component = AddonCalendarProvider.COMPONENT;
  protected readonly title = computed(() =>
    (this.eventId() ?? 0) > 0 ? 'addon.calendar.editevent' : 'addon.calendar.newevent',
  );
  protected readonly loaded = signal(false);
  protected readonly error = signal<unknown>(undefined);
  protected readonly eventForm = signal<EventForm | undefined>(undefined);
  protected readonly descriptionControl = new FormControl<string | null>('');
  protected readonly event = signal<AddonCalendarEvent | undefined>(undefined);
  protected readonly isNew = computed(() => !((this.eventId() ?? 0) > 0));
  /**
   * How many more the series has: 5 events give 4, and an unknown count is taken as 1 and gives 0.
   */
  protected readonly otherEventsCount = computed(() => Math.max(0, (this.event()?.eventcount ?? 1) - 1));
  protected readonly hasOffline = signal(false);
  protected readonly advanced = signal(false);

  /**
   * The keys are those of the validators' errors. A name of nothing but spaces fails by pattern
   * and reads like a missing one; end comes from the check in EventForm that the end is after the
   * beginning.
   */
  protected readonly errors: Record<string, string> = {
    required: Translate.instance.instant('core.required'),
    pattern: Translate.instance.instant('core.required'),
    end: Translate.instance.instant('addon.calendar.endbeforestart'),
  };
  protected readonly eventTypes = signal<readonly AddonCalendarEventType[]>([]);
  protected readonly categories = signal<readonly CoreCourseCategoryRecord[]>([]);
  protected readonly courses = signal<AddonCalendarPlaces>({ course: [], group: [] });
  protected readonly groups = signal<readonly CoreGroupRecord[]>([]);
  protected readonly loadingGroups = signal(false);
  protected readonly courseGroupSet = signal(false);
  /** Why something to choose from is missing. */
  protected readonly missing = signal<unknown>(undefined);

  // Fields of forms are no signals.
  protected readonly type = signal('');
  protected readonly repeat = signal(false);
  protected readonly isValid = signal(false);

  /** For whom the event is: its type, and what that needs. */
  protected readonly choices = computed<Choice[]>(() => {
    const types = this.eventTypes().map((id) => ({ id, name: Translate.instance.instant(`addon.calendar.type${id}`) }));
    const courses = (type: 'course' | 'group') => this.courses()[type].map(({ id, fullname: name }) => ({ id, name }));
    // A type that has no entry here, such as user, needs nothing but the type itself. The group
    // field appears only once groups are there, so a course without groups shows the course alone.
    const places: Partial<Record<string, Choice[]>> = {
      category: [{ control: 'categoryid', label: 'core.category', options: this.categories() }],
      course: [{ control: 'courseid', label: 'core.course', options: courses('course') }],
      group: [
        { control: 'groupcourseid', label: 'core.course', options: courses('group') },
        ...(this.groups().length ? [{ control: 'groupid', label: 'core.group', options: this.groups() } as const] : []),
      ],
    };
    return [
      { control: 'eventtype', label: 'addon.calendar.eventkind', options: types },
      ...(places[this.type()] ?? []),
    ];
  });

  /** What somebody else has made of the event since the user opened it. */
  protected readonly otherVersion = signal<{ name: string; time: string } | undefined>(undefined);
  /**
   * Inside the class this is the signal; the bare isGone() is the imported function that judges an
   * error. While it is true, submit() saves the event under a new id.
   */
  protected readonly isGone = signal(false);
  /** Its reminder was shown while only the device had it, and was tapped after that. */
  protected readonly isSent = signal(false);

  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('editEventForm');
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  private readonly block = new CoreSyncPageBlock();
  private basedOn?: AddonCalendarContent;
  /** What the device itself may have made of it counts as the user's own. */
  private sent: readonly (string | undefined)[] = [];
  /** What waits here is for all of its series: 1. */
  private ofSeries?: 0 | 1;
  private changes?: Subscription;
  /** What is in the form, and what was there at first. */
  private readonly contents = signal('');
  private readonly original = signal('');
  private readonly hasChanges = computed(() => this.contents() !== this.original());
  /**
   * Event 12 is kept under AddonCalendarEvent:12, a new one under the day it was begun for.
   * Without changes the second function gives undefined, so an untouched form leaves nothing to
   * restore.
   */
  private readonly unsaved = new CoreUnsavedFields<Unsaved>(
    () => `AddonCalendarEvent:${this.eventId() ?? this.dayOfNew()}`,
    () => (this.hasChanges() ? { contents: this.contents(), basedOn: this.basedOn } : undefined),
  );

  constructor() {
    // The signal is read at the moment of leaving, so settle() has to run before the page
    // navigates away by itself.
    askBeforeLeaving({
      hasChanges: () => this.hasChanges(),
      discard: () => {
        this.unsaved.end();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
      },
    });
  }

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.error.set(undefined);
    try {
      const eventId = this.eventId();
      // Must come first: it also sets basedOn, sent and ofSeries, and the form below is built with
      // ofSeries.
      const event = eventId ? await this.readEvent(eventId) : undefined;
      // readEvent() gives nothing only for a negative id under which nothing waits. No form is
      // made then, and loaded is still set below.
      if (eventId && !event) {
        this.isSent.set(true);
        return;
      }
      const types = await this.readTypes(event);
      const courseId = this.courseId();
      // A new event begins at the given time or now, cut to the full minute and turned into
      // seconds: 1800000059000 ms gives 30000000 minutes and so 1800000000 s.
      const start = event?.timestart ?? Math.floor((this.timestamp() ?? Date.now()) / 60_000) * 60;
      this.event.set(event);
      const given = event ?? { course: courseId ? { id: courseId } : undefined };
      this.setForm(new EventForm(given, start, types, this.ofSeries));
      this.descriptionControl.setValue(event?.description ?? '');
      const { description, location, timeduration, repeatid, repeats } = event ?? {};
      this.advanced.set(!!(description || location || timeduration || repeatid || repeats));
      // What was loaded becomes the starting point before anything is restored. In the other order
      // restored input would count as unchanged and could be left without a question.
      this.settle();
      const unsaved = await this.unsaved.restore();
      if (unsaved) {
        const [fields, text] = JSON.parse(unsaved.contents) as [object, string];
        // The stored values come in the order of makeControls(), and that matters: setting the
        // start moves the end, and setting a group's course clears the group. The stored end and
        // the stored group follow after and so put the right values back.
        this.eventForm()?.patchValue(fields);
        this.descriptionControl.setValue(text);
        // What somebody else has written since must not go unread.
        this.basedOn = unsaved.basedOn ?? this.basedOn;
        this.advanced.set(true);
      }
      // Comes after restoring, so that the groups are those of the restored course. It keeps its
      // own failures in missing, and the form stays usable.
      await this.readPlaces();
      if (this.hasOffline()) {
        void this.compareWithSite();
      }
    } catch (error) {
      // A failure without a reason becomes an empty object, as undefined stands for no failure.
      this.error.set(error ?? {});
    } finally {
      this.loaded.set(true);
    }
  }

  /** Only what the site says about the form: what is in it is the user's. */
  protected async refreshData({ target }: RefresherCustomEvent): Promise<void> {
    await expireAnswers();
    if (this.eventForm()) {
      await this.readTypes(this.event());
      await this.readPlaces();
    } else {
      await this.load();
    }
    void target.complete();
  }

  /**
   * Runs whenever the course of a group event is set, by the user or by code. The first value of a
   * form doesn't come through here, so readPlaces() reads its groups.
   */
  private async groupCourseSelected({ controls }: EventForm): Promise<void> {
    const courseId = controls.groupcourseid.value;
    if (!courseId) {
      return;
    }
    // A group of another course doesn't fit.
    controls.groupid.setValue(null);
    await this.readGroups(courseId);
    if (this.groups().length === 1) {
      controls.groupid.setValue(this.groups()[0].id);
    }
  }

  protected toggleAdvanced(): void {
    this.advanced.update((isOpen) => !isOpen);
  }

  protected async submit(): Promise<void> {
    const form = this.eventForm();
    if (!form?.valid) {
      return;
    }
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const given = this.eventId() ?? 0;
      // A new event gets a fresh id, and so does one that is gone from the site. An id of 0 is
      // replaced, -5 stays -5 as it already waits under that, and 12 stays 12 unless isGone() is
      // true.
      const isNew = given <= 0 || this.isGone();
      const eventId = isNew && given >= 0 ? await AddonCalendarOffline.instance.getNewId(this.siteId) : given;
      const data = this.toSaved(eventId, form);
      const saved = this.block.formIn(this.formElement(), this.unsaved);
      const { event, isSent } = await AddonCalendarSync.instance.saveEvent(data, this.siteId, saved);
      // Only after the save has succeeded is the change that waits under the old id dropped; a
      // failure before this leaves it untouched. The event triggered here lets the page of the old
      // event know that it has to close.
      if (this.isGone()) {
        // It goes on as a new one.
        await AddonCalendarOffline.instance.discard(given, 'save', this.siteId);
        const data: AddonCalendarDeletedEventData = { eventId: given };
        CoreEvents.trigger(AddonCalendarProvider.DELETED_EVENT_EVENT, data, this.siteId);
      }
      // Without this, going back below would ask about unsaved changes.
      this.settle();
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
      const name = isNew ? AddonCalendarProvider.NEW_EVENT_EVENT : AddonCalendarProvider.EDIT_EVENT_EVENT;
      CoreEvents.trigger(name, { event } satisfies AddonCalendarSavedEventData, this.siteId);
      await CoreNavigator.instance.back();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.calendar.errorsaveevent', true);
      // The loading sign stays until this is done, so the user goes on only when a newer version
      // is known.
      await this.goOnEditing();
    } finally {
      void loading.dismiss();
    }
  }

  /** Gives up an event that only the device has. */
  protected async discard(): Promise<void> {
    try {
      const question: string = Translate.instance.instant('core.areyousure');
      await CoreDomUtils.instance.showConfirm(question, undefined, Translate.instance.instant('core.discard'));
      const eventId = this.eventId() ?? 0;
      await AddonCalendarSync.instance.discardNewEvent(eventId, this.siteId);
      this.settle();
      this.unblockSync();
      CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
      CoreEvents.trigger(AddonCalendarProvider.NEW_EVENT_DISCARDED_EVENT, {}, this.siteId);
      await CoreNavigator.instance.back();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
  }

  protected unblockSync(): void {
    this.block.release();
  }

  private async readEvent(eventId: number): Promise<AddonCalendarEvent | undefined> {
    // What will be edited must not be sent meanwhile.
    await (eventId > 0
      ? this.block.takeSent(AddonCalendarSync.instance, eventId)
      : this.block.take(CALENDAR_OUTBOX.name, eventId));
    const saved = await AddonCalendarOffline.instance.getSaved(eventId, this.siteId);
    this.hasOffline.set(!!saved);
    if (saved) {
      this.basedOn = saved.data.basedOn;
      this.sent = marksSent(saved);
      this.ofSeries = saved.data.form.repeateditall;
      // The stored form holds no number of events, so that comes from the site's answer where
      // there is one. Otherwise it stays undefined and counts as a single event.
      const known = eventId > 0 ? await ignoreErrors(AddonCalendar.instance.getEvent(eventId)) : undefined;
      return { ...showForm(saved.data), eventcount: known?.eventcount };
    }
    if (eventId < 0) {
      return undefined;
    }
    const options = { readingStrategy: ReadingStrategy.PreferNetwork };
    const event = await AddonCalendar.instance.getEventToEdit(eventId, options);
    this.basedOn = contentOfEvent(event);
    return event;
  }

  private async readTypes(event?: AddonCalendarEvent): Promise<readonly AddonCalendarEventType[]> {
    // A failure here leaves the user's own calendar to choose, so the form works without an answer
    // from the site.
    const allowed = await ignoreErrors(AddonCalendar.instance.getAllowedEventTypes(this.courseId()));
    // Everybody has a calendar of their own.
    const types = allowed ?? (['user'] as const);
    // The event's present type is offered even if it isn't allowed for new ones: with user allowed
    // and a group event open, the list is user and group. Otherwise the field would hold a value
    // that it doesn't offer.
    const own = event?.formattedType;
    this.eventTypes.set(own && !types.includes(own) ? [...types, own] : types);
    return this.eventTypes();
  }

  protected async readPlaces(): Promise<void> {
    const types = this.eventTypes();
    this.missing.set(undefined);
    // Failures end up in missing instead of going to the caller. Courses are read first, and when
    // they fail the categories stay as they were.
    try {
      if (types.includes('course') || types.includes('group')) {
        this.courses.set(await AddonCalendarHelper.instance.getPlaces(types));
      }
      if (types.includes('category')) {
        this.categories.set(await CoreCourses.instance.getCategories(0, true));
      }
    } catch (error) {
      this.missing.set(error);
    }
    const courseId = this.eventForm()?.controls.groupcourseid.value;
    if (courseId) {
      await this.readGroups(courseId);
    }
  }

  private async readGroups(courseId: number): Promise<void> {
    this.courseGroupSet.set(true);
    this.loadingGroups.set(true);
    this.groups.set([]);
    let groups: readonly CoreGroupRecord[] = [];
    let failure: unknown;
    try {
      groups = await AddonCalendarHelper.instance.getGroupsFor(courseId);
    } catch (error) {
      failure = error;
    }
    // Only the course that is still chosen counts. If the user goes from course 2 to 3, a late
    // answer for 2 is dropped, and the loading sign waits for that of 3.
    if (this.eventForm()?.controls.groupcourseid.value === courseId) {
      this.groups.set(groups);
      this.missing.update((before) => failure ?? before);
      this.loadingGroups.set(false);
    }
  }

  private setForm(form: EventForm): void {
    // EventForm subscribed to its own changes first, in its constructor, so the right fields are
    // already switched on when form.valid is read here.
    const update = (): void => {
      const { eventtype, repeat } = form.getRawValue();
      this.type.set(eventtype);
      this.repeat.set(repeat);
      this.isValid.set(form.valid);
      this.readContents();
    };
    this.changes?.unsubscribe();
    this.changes = form.valueChanges.subscribe(update);
    this.changes.add(form.controls.groupcourseid.valueChanges.subscribe(() => void this.groupCourseSelected(form)));
    this.changes.add(this.descriptionControl.valueChanges.subscribe(() => this.readContents()));
    // Has to be set before update(), since readContents() takes the form from this signal.
    this.eventForm.set(form);
    update();
  }

  /** A new event that was begun for another day must not take the place of this one. */
  private dayOfNew(): string {
    const timestamp = this.timestamp();
    return timestamp ? new Date(timestamp).toDateString() : '';
  }

  private readContents(): void {
    // The raw value includes fields that are switched off, so a course picked before the type was
    // changed is kept too. A description of null counts as an empty one.
    this.contents.set(JSON.stringify([this.eventForm()?.getRawValue(), this.descriptionControl.value ?? '']));
  }

  /** There is nothing to lose any more. */
  private settle(): void {
    this.readContents();
    this.original.set(this.contents());
  }

  private toSaved(eventId: number, form: EventForm): Omit<AddonCalendarSaved, 'kind'> {
    const values = form.read(this.descriptionControl.value ?? '', this.event()?.repeatid);
    const nameOf = <Place extends { id: number }>(places: readonly Place[], id?: number): Place | undefined =>
      places.find((place) => place.id === id);
    // At most one of the two course ids is in the values, depending on the type. For other types
    // both are missing and the lookup finds nothing. A new event has nothing that it is based on.
    return {
      eventId,
      form: values,
      course: nameOf(this.courses()[values.courseid ? 'course' : 'group'], values.courseid ?? values.groupcourseid)
        ?.fullname,
      group: nameOf(this.groups(), values.groupid)?.name,
      category: nameOf(this.categories(), values.categoryid)?.name,
      basedOn: eventId > 0 ? this.basedOn : undefined,
    };
  }

  /** The site didn't take it, perhaps since somebody else was faster. The user sees both, and decides. */
  private async goOnEditing(): Promise<void> {
    const eventId = this.eventId();
    if (eventId) {
      // The block is taken again first, so that what the failed attempt may have left waiting
      // isn't sent while the user goes on.
      await this.block.take(CALENDAR_OUTBOX.name, eventId);
      this.hasOffline.set(!!(await AddonCalendarOffline.instance.getSaved(eventId, this.siteId)));
      await this.compareWithSite();
    }
  }

  /**
   * Needs basedOn and sent from readEvent(). It sets otherVersion when the site's content is
   * neither what the user started from nor something this device has sent, and isGone by the kind
   * of failure.
   */
  private async compareWithSite(): Promise<void> {
    const eventId = this.eventId() ?? 0;
    if (eventId <= 0 || !CoreApp.instance.isOnline()) {
      return;
    }
    try {
      // An answer from storage would say nothing about what others have done since.
      const options = { readingStrategy: ReadingStrategy.OnlyNetwork, siteId: this.siteId };
      const event = await AddonCalendar.instance.getEventToEdit(eventId, options);
      const now = contentOfEvent(event);
      // An own change may have reached the site although it still waits here; that isn't somebody
      // else's version.
      if (!isEqual(now, this.basedOn) && !this.sent.includes(inWords(now))) {
        this.otherVersion.set({ name: event.name, time: formatEventTime(event, 'core.strftimetime') });
        // From now on the user knows this version: it isn't reported again, and the next save is
        // based on it.
        this.basedOn = now;
      }
    } catch (error) {
      this.isGone.set(isGone(error));
    }
  }
}
