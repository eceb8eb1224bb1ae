/*
 * Puts the component that fits the type of a field into the page. The delegate finds the handler
 * for the type, and the component of that handler is created at the marked place. The signals
 * themselves are bound to it, so later values reach it without more code here, and its wish to
 * open an entry is passed on upwards. The component is chosen once, at the start.
 */
import {
  Component,
  OnInit,
  ViewContainerRef,
  inject,
  input,
  inputBinding,
  output,
  outputBinding,
  viewChild,
} from '@angular/core';
import type { FormGroup } from '@angular/forms';
import type {
  AddonModDataContent,
  AddonModDataField,
  AddonModDataMode,
  AddonModDataRecord,
} from '../../services/data-records';
import { AddonModDataFieldTextComponent } from '../../fields/text';
import { AddonModDataFieldsDelegate } from '../../services/fields-delegate';

/** A field of a database, whatever its type. */
@Component({
  selector: 'addon-mod-data-field-plugin',
  template: '<ng-container #place />',
})
export class AddonModDataFieldPluginComponent implements OnInit {
  readonly mode = input.required<AddonModDataMode>();
  readonly field = input.required<AddonModDataField>();
  readonly value = input<AddonModDataContent>();
  readonly database = input<AddonModDataRecord>();
  readonly error = input<string>();
  readonly form = input<FormGroup>();
  readonly search = input<Record<string, unknown>>();
  readonly entryId = input<number>();
  /** Asks for an entry to be opened. */
  readonly gotoEntry = output<number>();

  private readonly place = viewChild.required('place', { read: ViewContainerRef });
  private readonly delegate = inject(AddonModDataFieldsDelegate);

  ngOnInit(): void {
    const handler = this.delegate.getHandler(this.field().type, true);
    // Without anything to fill in, no entry could be saved where an unknown type is required.
    const component = handler?.component ?? (this.form() && AddonModDataFieldTextComponent);
    if (component) {
      // Each name must be an input both here and in the component that gets created, as one list
      // binds them all. A component for a new type has to declare even those it has no use for.
      const inputs = ['mode', 'field', 'value', 'database', 'error', 'form', 'search', 'entryId'] as const;
      this.place().createComponent(component, {
        bindings: [
          ...inputs.map((name) => inputBinding(name, this[name])),
          outputBinding<number>('gotoEntry', (entryId) => this.gotoEntry.emit(entryId)),
        ],
      });
    }
  }
}
