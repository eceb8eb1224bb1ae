/*
 * Turns an event into form controls and back into the values that are stored and sent. Once the
 * constructor has set the controls up, two subscriptions keep them consistent: one moves the end
 * along with the beginning, the other switches fields on and off by type, duration and repetition.
 * Times are texts in the fields and seconds elsewhere; the first seconds are kept in times and
 * handed to each conversion back. read() itself doesn't check whether the form is valid.
 */
import { AbstractControl, FormControl, FormGroup, ValidationErrors, Validators } from '@angular/forms';
import { plainName } from '@/pipes/plain-name';
import type { AddonCalendarEvent, AddonCalendarEventType } from '../../services/calendar-records';
import type { AddonCalendarForm } from '../../services/calendar-ws';
import { fromFieldValue, toFieldValue } from '../../services/event-time';

const HOUR = 3600;
const MOST_REPEATS = 99;

/** The fields of an event. Those that its type, its duration or its series don't need are switched off. */
export class EventForm extends FormGroup<ReturnType<typeof makeControls>> {
  /** What the fields for times stood for first: they don't show all of it. */
  private readonly times: { start: number; until: number };

  /** @param ofSeries Whether the change is for all of its series: 1. */
  constructor(
    event: Partial<AddonCalendarEvent>,
    start: number,
    types: readonly AddonCalendarEventType[],
    ofSeries: 0 | 1 = 0,
  ) {
    const { timeduration = 0 } = event;
    // Without a duration the end is filled in an hour after the start, 1800000060 giving
    // 1800003660, but duration is 0 then and read() leaves the end out.
    const times = { start, until: start + (timeduration || HOUR) };
    super(makeControls(event, times, types, ofSeries));
    this.times = times;
    // Can't be given in makeControls(), as it needs the start of this very form.
    this.controls.timedurationuntil.addValidators((control) => this.checkEnd(control));
    this.switchFields();

    let before = this.getStart();
    this.controls.timestart.valueChanges.subscribe(() => {
      // While the start is empty the difference is NaN, so nothing moves and before keeps the last
      // real start. Moving the start from 10:00 to 11:30 turns an end of 11:00 into 12:30.
      const moved = this.getStart() - before;
      if (moved) {
        // It takes as long as before.
        const until = fromFieldValue(this.controls.timedurationuntil.value, this.times.until) + moved;
        this.controls.timedurationuntil.setValue(toFieldValue(until));
        before = this.getStart();
      }
    });
    this.valueChanges.subscribe(() => this.switchFields());
  }

  /** What the user has entered, as it is stored and sent. */
  read(description: string, repeatid?: number): AddonCalendarForm {
    const value = this.getRawValue();
    const type = value.eventtype as AddonCalendarEventType;
    // 0 is without an end, 1 until a moment, 2 for a number of minutes. Only the field that
    // belongs to it goes into the result.
    const duration = Number(value.duration) as 0 | 1 | 2;
    return {
      name: value.name.trim(),
      description,
      location: value.location.trim(),
      timestart: this.getStart(),
      eventtype: type,
      ...(type === 'category' && { categoryid: value.categoryid ?? undefined }),
      ...(type === 'course' && { courseid: value.courseid ?? undefined }),
      ...(type === 'group' && { groupcourseid: value.groupcourseid ?? undefined, groupid: value.groupid ?? undefined }),
      duration,
      ...(duration === 1 && { timedurationuntil: fromFieldValue(value.timedurationuntil, this.times.until) }),
      ...(duration === 2 && { timedurationminutes: Number(value.timedurationminutes) }),
      ...(value.repeat && { repeats: Number(value.repeats) }),
      ...(repeatid && { repeatid, repeateditall: Number(value.repeateditall) as 0 | 1 }),
    };
  }

  /** In seconds; not a number while the field is empty. */
  private getStart(): number {
    return fromFieldValue(this.controls.timestart.value, this.times.start);
  }

  private checkEnd({ value }: AbstractControl<string>): ValidationErrors | null {
    // A comparison with NaN is false, so an empty field on either side counts as a wrong end, and
    // so does an end equal to the start.
    return fromFieldValue(value, this.times.until) > this.getStart() ? null : { end: true };
  }

  private switchFields(): void {
    const { eventtype, duration, repeat } = this.getRawValue();
    const needed: [AbstractControl, boolean][] = [
      [this.controls.categoryid, eventtype === 'category'],
      [this.controls.courseid, eventtype === 'course'],
      [this.controls.groupcourseid, eventtype === 'group'],
      [this.controls.groupid, eventtype === 'group'],
      [this.controls.timedurationuntil, Number(duration) === 1],
      [this.controls.timedurationminutes, Number(duration) === 2],
      [this.controls.repeats, repeat],
    ];
    for (const [control, isNeeded] of needed) {
      // Called from valueChanges, so nothing in here may emit: that would start the next round
      // without end.
      if (control.enabled !== isNeeded) {
        control[isNeeded ? 'enable' : 'disable']({ emitEvent: false });
      } else if (isNeeded) {
        // The end is right or wrong by the beginning.
        control.updateValueAndValidity({ emitEvent: false, onlySelf: true });
      }
    }
    // Controls that stayed on were checked by themselves only, so the group has to take up their
    // state.
    this.updateValueAndValidity({ emitEvent: false });
  }
}

/**
 * Stands outside the class because it runs before super() has, and because the class takes its
 * type from what this returns.
 */
function makeControls(
  event: Partial<AddonCalendarEvent>,
  times: { start: number; until: number },
  types: readonly AddonCalendarEventType[],
  ofSeries: 0 | 1,
) {
  // A new event is the user's own where that is allowed, otherwise of the first type. With no
  // types at all the field is empty and the form invalid.
  const { formattedType: type = types.includes('user') ? 'user' : types[0], course, groupid, categoryid } = event;
  const { repeats = 1 } = event;
  const text = (value = '', ...more: ReturnType<typeof Validators.min>[]) =>
    new FormControl(value, { nonNullable: true, validators: more });
  const choice = (value?: number) => new FormControl<number | null>(value ?? null, Validators.required);
  return {
    name: text(plainName(event.name), Validators.required, Validators.pattern(/\S/)),
    timestart: text(toFieldValue(times.start), Validators.required),
    eventtype: text(type ?? '', Validators.required),
    categoryid: choice(categoryid),
    courseid: choice(course?.id),
    groupcourseid: choice(type === 'group' ? course?.id : undefined),
    groupid: choice(groupid),
    location: text(plainName(event.location)),
    duration: text(event.timeduration ? '1' : '0'),
    timedurationuntil: text(toFieldValue(times.until), Validators.required),
    timedurationminutes: new FormControl<number | string | null>(null, [Validators.required, Validators.min(1)]),
    repeat: new FormControl(repeats > 1, { nonNullable: true }),
    repeats: new FormControl<number | string>(repeats, {
      nonNullable: true,
      validators: [Validators.required, Validators.min(1), Validators.max(MOST_REPEATS)],
    }),
    repeateditall: text(String(ofSeries)),
  };
}
