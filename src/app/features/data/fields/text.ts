/*
 * Draws a field as a single input line bound to its main control. Three components share the
 * template, the imports and the base class; each has its own selector, and the number and the
 * address also change the type of the input. The template doesn't look at the mode itself: the
 * wrapper around it does.
 */
import { Component, Directive } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonInput } from '@ionic/angular/ion-input';
import { AddonModDataFieldComponent } from './field-component';
import { AddonModDataFieldInputComponent } from './field-input';

const template = `
  <addon-mod-data-field-input [of]="this" [control]="control()">
    <ion-input
      labelPlacement="stacked"
      [type]="type"
      [formControl]="control()"
      [placeholder]="field().name"
      [aria-label]="field().name"
    />
  </addon-mod-data-field-input>
`;

const imports = [AddonModDataFieldInputComponent, IonInput, ReactiveFormsModule];

@Directive()
abstract class OneLine extends AddonModDataFieldComponent {
  /**
   * Typed as the union rather than as 'text', so that subclasses may override it with another of
   * these values.
   */
  protected readonly type: 'text' | 'number' | 'url' = 'text';
}

/** A line of text. */
@Component({ selector: 'addon-mod-data-field-text', imports, template })
export class AddonModDataFieldTextComponent extends OneLine {}

/** A number. */
@Component({ selector: 'addon-mod-data-field-number', imports, template })
export class AddonModDataFieldNumberComponent extends OneLine {
  protected override readonly type = 'number';
}

/** The address of a web page. */
@Component({ selector: 'addon-mod-data-field-url', imports, template })
export class AddonModDataFieldUrlComponent extends OneLine {
  protected override readonly type = 'url';
}
