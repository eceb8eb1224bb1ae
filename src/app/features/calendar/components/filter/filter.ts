/*
 * Holds a working copy of the calendar's filter while the user changes it, and sends out the whole
 * filter after each change. The inputs are copied into signals at the start; the setters change
 * these and hand over to one method, which builds a complete filter and triggers an event for the
 * current site. The opener gets no result back: AddonCalendarScreen hears of the choice by
 * listening for that event.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreCourseRecord } from '@/core/courses/services/records';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { AddonCalendarProvider } from '../../services/calendar';
import type { AddonCalendarEventType, AddonCalendarFilter } from '../../services/calendar-records';
import { ALL_TYPES, TYPE_ICONS, newFilter } from '../../services/event-types';

/** Chooses which events the calendar shows: by their type, and by a course. Every change holds at once. */
@Component({
  selector: 'addon-calendar-filter-popover',
  imports: [
    CoreFaIconDirective,
    CoreFormatTextDirective,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonRadio,
    IonRadioGroup,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './filter.html',
  styleUrl: '../types.css',
})
export class AddonCalendarFilterPopoverComponent implements OnInit {
  readonly courses = input<readonly CoreCourseRecord[]>([]);
  readonly filter = input<AddonCalendarFilter>(newFilter());

  protected readonly typeKeys = ALL_TYPES;
  protected readonly typeIcons = TYPE_ICONS;
  protected readonly types = signal<Readonly<Record<AddonCalendarEventType, boolean>>>(newFilter());
  /** The values of radio buttons are texts; empty for all courses. */
  protected readonly courseId = signal('');
  protected readonly showCourses = computed(() => {
    const { course, category, group } = this.types();
    return course || category || group;
  });

  /**
   * Inputs aren't set yet when the fields are made, so the signals begin with a default filter and
   * take over the given one here.
   */
  ngOnInit(): void {
    this.types.set(this.filter());
    this.courseId.set(String(this.filter().courseId ?? ''));
  }

  /**
   * A value that is already held triggers nothing, so a control that reports the state it was just
   * given causes no new reading.
   */
  protected setType(type: AddonCalendarEventType, isShown: boolean): void {
    if (this.types()[type] !== isShown) {
      this.types.update((types) => ({ ...types, [type]: isShown }));
      this.onChange();
    }
  }

  protected setCourse(courseId: string): void {
    if (this.courseId() !== courseId) {
      this.courseId.set(courseId);
      this.onChange();
    }
  }

  private onChange(): void {
    const { course, group, site, user, category } = this.types();
    // Picked by name because the signal holds the whole filter after ngOnInit. With its "filtered:
    // false" among the values, the search for false below would succeed even with all five types
    // on.
    const types = { course, group, site, user, category };
    // The empty text gives 0 and so null; '12' gives 12, a number that can be compared with the
    // ids of the courses.
    const courseId = Number(this.courseId()) || null;
    const filter: AddonCalendarFilter = {
      ...types,
      courseId,
      categoryId: this.courses().find(({ id }) => id === courseId)?.categoryid ?? null,
      filtered: courseId !== null || Object.values(types).includes(false),
    };
    CoreEvents.trigger(AddonCalendarProvider.FILTER_CHANGED_EVENT, filter, CoreSites.instance.getCurrentSiteId());
  }
}
