/*
 * Reads the certainty radios once from the question's HTML and shows them as Ionic radios. The
 * choice lives in two places, the `selected` signal for the template and the question record for
 * code outside, so both are written together. The Ionic radios carry no name; a single hidden
 * input takes the choice into the surrounding form under the site's own field name. Without radios
 * nothing is rendered.
 */
import { Component, OnInit, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreQuestionPartComponent } from '../../components/question-part';
import { contentOf, textOf } from '../../services/content';

/**
 * The first option lends its `name` and `disabled` to the hidden input, so the radios must share
 * both. `value` is the tracking key and must differ between them.
 */
interface CertaintyOption {
  id: string;
  name: string;
  value: string;
  text: string;
  disabled: boolean;
}

/** Asks how certain the user is of the answer: it decides what the answer brings. */
@Component({
  selector: 'addon-qbehaviour-deferredcbm',
  imports: [IonItem, IonRadio, IonRadioGroup, TranslatePipe],
  template: `
    @if (options().length) {
      <p class="core-question-row addon-qbehaviour-deferredcbm-certainty-title" [id]="options()[0].id + '-title'">
        {{ 'core.question.certainty' | translate }}
      </p>
      <ion-radio-group
        class="core-question-options"
        [attr.aria-labelledby]="options()[0].id + '-title'"
        [value]="selected()"
        (ionChange)="choose($event.detail.value ?? '')"
      >
        @for (option of options(); track option.value) {
          <ion-item>
            <ion-radio [id]="option.id" [value]="option.value" [disabled]="option.disabled">{{
              option.text
            }}</ion-radio>
          </ion-item>
        }
      </ion-radio-group>
      @if (selected()) {
        <input type="hidden" [name]="options()[0].name" [value]="selected()" [disabled]="options()[0].disabled" />
      }
    }
  `,
})
export class AddonQbehaviourDeferredcbmComponent extends CoreQuestionPartComponent implements OnInit {
  protected readonly options = signal<CertaintyOption[]>([]);
  protected readonly selected = signal('');

  ngOnInit(): void {
    const content = contentOf(this.question());
    const radios = Array.from(
      content.querySelectorAll<HTMLInputElement>('.certaintychoices input[type="radio"][name$="_-certainty"]'),
    );
    // With values 1, 2 and 3 and the second one checked, this gives '2'. With none checked it
    // gives '', and the template leaves out the hidden input.
    this.selected.set(radios.find(({ checked }) => checked)?.value ?? '');
    this.options.set(
      radios.map((radio) => ({
        id: radio.id,
        name: radio.name,
        value: radio.value,
        text: textOf(radio.closest('label') ?? content.querySelector(`label[for="${CSS.escape(radio.id)}"]`)),
        disabled: radio.disabled,
      })),
    );
    Object.assign(this.question(), {
      behaviourCertaintyOptions: this.options(),
      behaviourCertaintySelected: this.selected(),
    });
  }

  /**
   * An empty value takes the hidden input out of the form again.
   */
  protected choose(value: string): void {
    Object.assign(this.question(), { behaviourCertaintySelected: value });
    this.selected.set(value);
  }
}
