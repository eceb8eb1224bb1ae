/*
 * Copies the hidden "seen" field from the question's controls into the form, under its own name
 * and value, as soon as the component starts; the user has nothing to do.
 */
import { Component, OnInit, signal } from '@angular/core';
import { CoreQuestionPartComponent } from '../../components/question-part';
import { contentOf, fieldOf } from '../../services/content';
import type { CoreQuestionField } from '../../services/records';

/** Tells the site that an item without a question was read. */
@Component({
  selector: 'addon-qbehaviour-informationitem',
  template: `
    @if (seenInput(); as seen) {
      <input type="hidden" [name]="seen.name" [value]="seen.value" />
    }
  `,
})
export class AddonQbehaviourInformationitemComponent extends CoreQuestionPartComponent implements OnInit {
  protected readonly seenInput = signal<CoreQuestionField | undefined>(undefined);

  ngOnInit(): void {
    // When this yields undefined, the template renders no input and the record's
    // `behaviourSeenInput` is undefined too.
    this.seenInput.set(fieldOf(contentOf(this.question()), '.im-controls input[type="hidden"][name$="_-seen"]'));
    Object.assign(this.question(), { behaviourSeenInput: this.seenInput() });
  }
}
