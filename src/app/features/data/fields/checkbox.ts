/*
 * Draws a data field that takes several choices, under two selectors sharing one template and one
 * base class. In forms it is a multiple select, bound to the control that the inherited ngOnInit
 * adds to the form. Searching adds a checkbox, whose state goes both to its own control and,
 * through setSearch, to the search conditions. In show and list modes the stored content is text,
 * and empty content draws nothing.
 */
import { Component, Directive, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';
import { choicesOf } from './rules';

/**
 * The mode check comes first because the base adds no controls in show and list modes, so
 * control() would have nothing to return there.
 */
const template = `
  @if (!isShowOrListMode()) {
    <addon-mod-data-field-input [of]="this" [control]="control()">
      <ion-select
        labelPlacement="stacked"
        [multiple]="true"
        [formControl]="control()"
        [placeholder]="'addon.mod_data.menuchoose' | translate"
        [aria-label]="field().name"
        [interfaceOptions]="{ header: field().name }"
        [okText]="'core.ok' | translate"
        [cancelText]="'core.cancel' | translate"
      >
        @for (option of options(); track $index) {
          <ion-select-option [value]="option.value">{{ option.key }}</ion-select-option>
        }
      </ion-select>
      @if (mode() === 'search') {
        <ion-checkbox
          justify="space-between"
          [formControl]="control('_allreq')"
          (ionChange)="setSearch('_allreq', $event.detail.checked)"
        >
          {{ 'addon.mod_data.selectedrequired' | translate }}
        </ion-checkbox>
      }
    </addon-mod-data-field-input>
  } @else if (content()) {
    <core-format-text [text]="lines()" [filter]="false" />
  }
`;

const imports = [
  AddonModDataFieldInputComponent,
  CoreFormatTextDirective,
  IonCheckbox,
  IonSelect,
  IonSelectOption,
  ReactiveFormsModule,
  TranslatePipe,
];

const styles = `
  ion-checkbox {
    width: 100%;
    min-height: var(--core-touch-size);
  }
`;

/**
 * Each run of "##" pairs in the content becomes one break, so empty parts leave no blank lines:
 * "a##b####c" gives "a<br>b<br>c". A single "#" stays as text.
 */
@Directive()
abstract class SeveralChoices extends AddonModDataFieldComponent {
  protected readonly options = computed(() =>
    choicesOf(this.field()).map((choice) => ({ key: choice, value: choice })),
  );
  /** One below the other. */
  protected readonly lines = computed(() => this.content().replace(/(?:##)+/g, '<br>'));
}

/** Any number of choices. */
@Component({ selector: 'addon-mod-data-field-checkbox', imports, template, styles })
export class AddonModDataFieldCheckboxComponent extends SeveralChoices {}

/** The same: sites draw it as a list. */
@Component({ selector: 'addon-mod-data-field-multimenu', imports, template, styles })
export class AddonModDataFieldMultimenuComponent extends SeveralChoices {}
