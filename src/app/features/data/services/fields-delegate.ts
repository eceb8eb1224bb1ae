/*
 * Ties each type of database field to the component that draws it. A constant table pairs type
 * names with component classes, and the delegate turns its pairs into handlers as soon as it is
 * constructed, so they are registered before anybody can ask the instance for one.
 */
import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import { AddonModDataFieldCheckboxComponent, AddonModDataFieldMultimenuComponent } from '../fields/checkbox';
import { AddonModDataFieldDateComponent } from '../fields/date';
import type { AddonModDataFieldComponent } from '../fields/field-component';
import { AddonModDataFieldFileComponent } from '../fields/file';
import { AddonModDataFieldLatlongComponent } from '../fields/latlong';
import { AddonModDataFieldMenuComponent, AddonModDataFieldRadiobuttonComponent } from '../fields/menu';
import { AddonModDataFieldPictureComponent } from '../fields/picture';
import {
  AddonModDataFieldNumberComponent,
  AddonModDataFieldTextComponent,
  AddonModDataFieldUrlComponent,
} from '../fields/text';
import { AddonModDataFieldTextareaComponent } from '../fields/textarea';

/** Draws one type of fields. Its name is that of the type. */
export interface AddonModDataFieldHandler extends CoreDelegateHandler {
  /**
   * The class itself, not an instance of it.
   */
  component: Type<AddonModDataFieldComponent>;
}

/**
 * The keys become the names of handlers, so they must match the `type` of a field exactly; the
 * compiler accepts a misspelt one.
 */
const COMPONENTS: Readonly<Record<string, Type<AddonModDataFieldComponent>>> = {
  checkbox: AddonModDataFieldCheckboxComponent,
  date: AddonModDataFieldDateComponent,
  file: AddonModDataFieldFileComponent,
  latlong: AddonModDataFieldLatlongComponent,
  menu: AddonModDataFieldMenuComponent,
  multimenu: AddonModDataFieldMultimenuComponent,
  number: AddonModDataFieldNumberComponent,
  picture: AddonModDataFieldPictureComponent,
  radiobutton: AddonModDataFieldRadiobuttonComponent,
  text: AddonModDataFieldTextComponent,
  textarea: AddonModDataFieldTextareaComponent,
  url: AddonModDataFieldUrlComponent,
};

/** The registry of the types of fields. */
@Injectable({ providedIn: 'root' })
export class AddonModDataFieldsDelegate extends CoreDelegate<AddonModDataFieldHandler> {
  /**
   * Set only after `super()` has returned: the base constructor can't read this value yet, but the
   * registrations below can.
   */
  protected override readonly featurePrefix = 'AddonModDataFieldsDelegate_';

  constructor() {
    super('AddonModDataFieldsDelegate');
    // The pair `latlong` gives a handler named "latlong" with `AddonModDataFieldLatlongComponent`.
    for (const [name, component] of Object.entries(COMPONENTS)) {
      this.registerHandler({ name, component, isEnabled: () => true });
    }
  }
}
