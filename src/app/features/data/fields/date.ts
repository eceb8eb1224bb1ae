/*
 * Draws a day input in a form and, when searching, a checkbox that decides whether the day counts
 * as a condition. The base class adds the controls first, then the checkbox's state is applied to
 * the day's control. Later ticks take the same path through one method, which keeps the search
 * conditions and the input in step.
 */
import { Component, OnInit } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '@ngx-translate/core';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';

/** A day. The device's own picker shows it as the user is used to. */
@Component({
  selector: 'addon-mod-data-field-date',
  imports: [AddonModDataFieldInputComponent, IonCheckbox, IonInput, ReactiveFormsModule, TranslatePipe],
  template: `
    <addon-mod-data-field-input [of]="this" [control]="control()">
      <ion-input
        type="date"
        labelPlacement="stacked"
        [formControl]="control()"
        [placeholder]="'core.date' | translate"
        [aria-label]="field().name"
      />
      @if (mode() === 'search') {
        <ion-checkbox justify="space-between" [formControl]="control('_z')" (ionChange)="use($event.detail.checked)">
          {{ 'addon.mod_data.usedate' | translate }}
        </ion-checkbox>
      }
    </addon-mod-data-field-input>
  `,
  styles: `
    ion-checkbox {
      width: 100%;
      min-height: var(--core-touch-size);
    }
  `,
})
export class AddonModDataFieldDateComponent extends AddonModDataFieldComponent implements OnInit {
  override ngOnInit(): void {
    // Must run first: it adds the controls that are read below.
    super.ngOnInit();
    if (this.mode() === 'search') {
      this.use(!!this.control('_z').value);
    }
  }

  /** Whether the day is a condition. Its field is out of use otherwise. */
  protected use(isUsed: boolean): void {
    this.setSearch('_z', isUsed);
    // Disabling keeps the day but stops its validation, so ticking again brings the same day back.
    this.control()[isUsed ? 'enable' : 'disable']();
  }
}
