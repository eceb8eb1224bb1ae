/*
 * Shows a choice as an Ionic list and mirrors it in a hidden input, so that the form has a field
 * with the site's name and value. The record given as select is shared with its owner, and choose
 * writes to it.
 */
import { Component, computed, input, linkedSignal } from '@angular/core';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import type { CoreQuestionSelect } from './select-record';

/** A list that opens over the screen; its field in the form follows it. */
@Component({
  selector: 'core-question-select',
  imports: [IonSelect, IonSelectOption],
  template: `
    @let list = select();
    <ion-select
      interface="action-sheet"
      [id]="list.id"
      [value]="selected()"
      [disabled]="list.disabled"
      [color]="color()"
      [aria-label]="label()"
      [interfaceOptions]="{ header: label() }"
      (ionChange)="choose($event.detail.value)"
    >
      @for (option of list.options; track option.value) {
        <ion-select-option [value]="option.value">{{ option.label }}</ion-select-option>
      }
    </ion-select>
    <input type="hidden" [name]="list.name" [value]="selected()" [disabled]="list.disabled" />
  `,
})
export class CoreQuestionSelectComponent {
  readonly select = input.required<CoreQuestionSelect>();
  /** What the choice is about, read aloud before the site's own label. */
  readonly about = input('');
  readonly color = input<string>();

  /**
   * Starts again from the record when another one is given, but can be set by the user's choice in
   * between.
   */
  protected readonly selected = linkedSignal(() => this.select().selected);
  protected readonly label = computed(() =>
    [this.about(), this.select().accessibilityLabel].filter((part) => part).join(', '),
  );

  protected choose(value: string): void {
    // Both are needed: the record is a plain object, so changing it alone wouldn't update the
    // template.
    this.select().selected = value;
    this.selected.set(value);
  }
}
