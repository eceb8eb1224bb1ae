import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreQuestionTypeComponent } from '../../components/question-type';
import { CoreQuestionTextComponent } from '../../components/text/text';
import { htmlWithoutFields, textOf } from '../../services/content';
import { CoreQuestionCorrectnessComponent, colorOf } from '../correctness/correctness';
import { CLEAR_CHOICE, MultichoiceOption, optionsOf } from './options';

interface MultichoiceFields {
  text: string;
  prompt: string;
  /** Whether several can be chosen. */
  multi: boolean;
  options: MultichoiceOption[];
  optionsName: string;
  singleChoiceModel: string;
  disabled: boolean;
  /** What the site takes for "nothing", so that it forgets an answer. Older sites have nothing for it. */
  clearValue: string;
}

/** One or several of the answers that stand there. */
@Component({
  selector: 'addon-qtype-multichoice',
  imports: [
    CoreQuestionCorrectnessComponent,
    CoreQuestionTextComponent,
    IonButton,
    IonCheckbox,
    IonItem,
    IonRadio,
    IonRadioGroup,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './multichoice.html',
})
export class AddonQtypeMultichoiceComponent extends CoreQuestionTypeComponent<MultichoiceFields> {
  protected readonly colorOf = colorOf;
  protected readonly singleChoiceModel = signal('');
  /** By the place of each option. */
  protected readonly checked = signal<readonly boolean[]>([]);
  private readonly isCleared = signal(false);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected read(content: HTMLElement): MultichoiceFields | undefined {
    const { multi, options } = optionsOf(content);
    const text = htmlWithoutFields(content.querySelector('.qtext'));
    if (!options.length || text === undefined) {
      return undefined;
    }
    const chosen = multi ? undefined : options.find(({ checked }) => checked);
    this.singleChoiceModel.set(chosen?.value ?? '');
    this.checked.set(options.map(({ checked }) => checked));
    return {
      text,
      prompt: textOf(content.querySelector('.prompt')),
      multi,
      options,
      optionsName: options[0].name,
      singleChoiceModel: this.singleChoiceModel(),
      disabled: options.every(({ disabled }) => disabled),
      clearValue: content.querySelector<HTMLInputElement>(CLEAR_CHOICE)?.value ?? '',
    };
  }

  /** Takes the choice back. */
  clear(): void {
    this.choose('');
    this.isCleared.set(true);
    // The button is disabled now, and whoever used it will want to choose again.
    this.element.querySelector('ion-radio')?.focus({ preventScroll: true });
  }

  protected choose(value: string): void {
    this.fields()!.singleChoiceModel = value;
    this.singleChoiceModel.set(value);
  }

  /** Without a value no field is sent: a site reads an empty one as the first option. */
  protected sentChoice({ clearValue }: MultichoiceFields): string {
    return this.singleChoiceModel() || (this.isCleared() ? clearValue : '');
  }

  protected tick(index: number, isTicked: boolean): void {
    this.fields()!.options[index].checked = isTicked;
    this.checked.update((checked) => checked.with(index, isTicked));
  }
}
