/*
 * Offers the choices of a field as a select in an action sheet. Both components here share one
 * template, one list of imports and one base class, and differ only in their selectors. The
 * choices come from the field's param1 through choicesOf, and the one picked goes into the field's
 * main control as its plain text.
 */
import { Component, Directive, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';
import { choicesOf } from './rules';

/**
 * The first option has an empty value, so a choice can be taken back. Tracking by index lets a
 * list repeat the same choice.
 */
const template = `
  <addon-mod-data-field-input [of]="this" [control]="control()">
    <ion-select
      labelPlacement="stacked"
      interface="action-sheet"
      [formControl]="control()"
      [placeholder]="'addon.mod_data.menuchoose' | translate"
      [aria-label]="field().name"
      [interfaceOptions]="{ header: field().name }"
      [cancelText]="'core.cancel' | translate"
    >
      <ion-select-option value="">{{ 'addon.mod_data.menuchoose' | translate }}</ion-select-option>
      @for (option of options(); track $index) {
        <ion-select-option [value]="option">{{ option }}</ion-select-option>
      }
    </ion-select>
  </addon-mod-data-field-input>
`;

const imports = [AddonModDataFieldInputComponent, IonSelect, IonSelectOption, ReactiveFormsModule, TranslatePipe];

@Directive()
abstract class OneChoice extends AddonModDataFieldComponent {
  /**
   * Lines are trimmed and blank ones dropped: "Red\n\n Blue " gives Red and Blue.
   */
  protected readonly options = computed(() => choicesOf(this.field()));
}

/** One choice out of a list. */
@Component({ selector: 'addon-mod-data-field-menu', imports, template })
export class AddonModDataFieldMenuComponent extends OneChoice {}

/** One choice too: sites draw it with buttons. */
@Component({ selector: 'addon-mod-data-field-radiobutton', imports, template })
export class AddonModDataFieldRadiobuttonComponent extends OneChoice {}
