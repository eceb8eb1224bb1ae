/*
 * Shows a number of seconds as a formatted date, and edits a date in the browser's date or
 * date-and-time input. While editing, the control holds the input's local text, such as
 * '2010-05-06', and the datetime handler turns that into seconds for the site. The field's format
 * picks the input type, and the limits are built to the same shape.
 */
import { Component, computed } from '@angular/core';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { ProfileFieldBase } from './profile-field-base';
import { ProfileFieldValueComponent } from './profile-field-value';

/** A profile field with a date, with or without a time. */
@Component({
  selector: 'addon-user-profile-field-datetime',
  imports: [
    CoreFormatDatePipe,
    CoreInputErrorsComponent,
    CoreMarkRequiredComponent,
    IonInput,
    IonItem,
    ProfileFieldValueComponent,
    ReactiveFormsModule,
  ],
  styleUrl: './profile-field.css',
  template: `
    @if (mode() === 'show' && seconds()) {
      <addon-user-profile-field-value [of]="this" [text]="seconds() * 1000 | coreFormatDate" />
    } @else if (mode() === 'edit') {
      <ion-item>
        <ion-input
          [formControl]="control"
          labelPlacement="stacked"
          [type]="withTime() ? 'datetime-local' : 'date'"
          [min]="firstMoment(field()?.min, '01-01', '00:00')"
          [max]="firstMoment(field()?.max, '12-31', '23:59')"
        >
          <span slot="label" [core-mark-required]="required()">{{ field()?.name }}</span>
        </ion-input>
      </ion-item>
      <core-input-errors [control]="control" />
    }
  `,
})
export class AddonUserProfileFieldDatetimeComponent extends ProfileFieldBase<string> {
  protected readonly control = new FormControl('', { nonNullable: true });
  /**
   * A missing value gives NaN, '' and '0' give 0; all are falsy, so the template shows nothing
   * rather than a date in 1970.
   */
  protected readonly seconds = computed(() => Number(this.field()?.value));
  protected readonly withTime = computed(() => /[hH]/.test(this.field()?.format ?? ''));

  /**
   * Editing starts empty, whatever defaultdata holds.
   */
  protected initialValue(): string {
    return '';
  }

  /** Sites give a year; the browser's own input wants a whole date. */
  protected firstMoment(given: string | undefined, day: string, time: string): string | undefined {
    if (!given) {
      return undefined;
    }
    // For the upper limit '2010' becomes '2010-12-31', and with a time '2010-12-31T23:59'. Other
    // texts keep their first ten characters, the length of YYYY-MM-DD.
    const date = /^\d{4}$/.test(given) ? `${given}-${day}` : given.slice(0, 10);
    return this.withTime() ? `${date}T${time}` : date;
  }
}
