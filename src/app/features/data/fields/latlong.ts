/*
 * Edits a place as two inputs, one for each coordinate, and searches for it with a single one. The
 * ends `_0` and `_1` tie everything together: the template loops over them, the validators are
 * keyed by them, and the latlong rules store them as `content` and `content1`. A button can fill
 * both controls from the position of the device. In other modes the template draws nothing.
 */
import { Component } from '@angular/core';
import { ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreGeolocation } from '@/services/geolocation';
import { CoreDomUtils } from '@/singletons/companions';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';

/** The site keeps no more characters of a coordinate. */
const LENGTH = 10;
/** A metre. */
const DECIMALS = 5;

/** A place on the earth. */
@Component({
  selector: 'addon-mod-data-field-latlong',
  imports: [AddonModDataFieldInputComponent, IonButton, IonIcon, IonInput, ReactiveFormsModule, TranslatePipe],
  template: `
    @switch (mode()) {
      @case ('edit') {
        <addon-mod-data-field-input [of]="this">
          @for (part of parts; track part.end) {
            <ion-input
              labelPlacement="stacked"
              inputmode="text"
              [maxlength]="maxLength"
              [formControl]="control(part.end)"
              [aria-label]="field().name + ' ' + part.unit"
            >
              <span slot="end" aria-hidden="true"
                ><bdi dir="ltr">{{ part.unit }}</bdi></span
              >
            </ion-input>
          }
          @if (showGeolocation) {
            <div class="core-actions in-flow">
              <ion-button color="light" (click)="getLocation($event)">
                <ion-icon slot="start" name="location" aria-hidden="true" />
                {{ 'addon.mod_data.mylocation' | translate }}
              </ion-button>
            </div>
          }
        </addon-mod-data-field-input>
      }
      @case ('search') {
        <ion-input
          labelPlacement="stacked"
          [formControl]="control()"
          [placeholder]="field().name"
          [aria-label]="field().name"
        />
      }
    }
  `,
  styles: `
    ion-input {
      margin-bottom: var(--core-space-2);
    }

    /* Both fields end at the same place. */
    span {
      min-width: 1.25em;
    }
  `,
})
export class AddonModDataFieldLatlongComponent extends AddonModDataFieldComponent {
  /**
   * Tested once, when the component is created: without the geolocation API in the browser the
   * button isn't drawn.
   */
  protected readonly showGeolocation = 'geolocation' in navigator;
  /**
   * The input stops typing at this length; the validators apply the same limit to values set by
   * code.
   */
  protected readonly maxLength = LENGTH;
  /**
   * The order matters: `_0` is latitude and `_1` longitude, as in getLocation. South and west are
   * entered as negative numbers, since the units stay °N and °E.
   */
  protected readonly parts = [
    { end: '_0', unit: '°N' },
    { end: '_1', unit: '°E' },
  ] as const;
  protected override readonly validators = {
    _0: [Validators.maxLength(LENGTH)],
    _1: [Validators.maxLength(LENGTH)],
  };

  protected async getLocation(event: Event): Promise<void> {
    event.preventDefault();
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      // Both coordinates arrive together before either control is touched, so a failure here
      // leaves what the user had typed.
      const { latitude, longitude } = await CoreGeolocation.instance.getCoordinates();
      this.control('_0').setValue(rounded(latitude));
      this.control('_1').setValue(rounded(longitude));
    } catch {
      // Devices and browsers say it in words for programmers.
      void CoreDomUtils.instance.showErrorModal('addon.mod_data.errorlocation', true);
    } finally {
      // Runs after success and failure alike, so the modal doesn't stay over the form.
      void loading.dismiss();
    }
  }
}

/** Devices tell far more than they know. */
function rounded(coordinate: number): string {
  // Going through Number drops the zeros that toFixed pads: 2.5 becomes "2.50000" and then "2.5".
  // Five decimals also keep the longest case within LENGTH: "-179.12345" has exactly 10
  // characters.
  return String(Number(coordinate.toFixed(DECIMALS)));
}
