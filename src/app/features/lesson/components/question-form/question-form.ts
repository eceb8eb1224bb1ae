/*
 * Connects a question and its form controls, both supplied from outside, with a template that
 * draws them. The component judges and stores nothing: answers live in the given FormGroup, and a
 * submission is passed to the parent as an event. The parent can also reach the form element
 * through a public view query.
 */
import { Component, ElementRef, input, output, viewChild } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { AddonModLessonProvider } from '../../services/lesson';
import type { AddonModLessonLesson } from '../../services/lesson-records';
import type { AddonModLessonQuestion } from '../../services/question';
import { AddonModLessonTextComponent } from '../text';

/** A question of a lesson, with the controls for its answer. */
@Component({
  selector: 'addon-mod-lesson-question-form',
  imports: [
    AddonModLessonTextComponent,
    CorePlainNamePipe,
    CoreRichTextEditorComponent,
    IonButton,
    IonCheckbox,
    IonInput,
    IonItem,
    IonRadio,
    IonRadioGroup,
    IonSelect,
    IonSelectOption,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './question-form.html',
  styleUrl: './question-form.css',
})
export class AddonModLessonQuestionFormComponent {
  /**
   * Required inputs throw when read before they are bound, so they can't be used in a constructor.
   */
  readonly question = input.required<AddonModLessonQuestion>();
  /**
   * Owned by the parent, which shares this very object with the controls. It has to fit the
   * question that is given with it.
   */
  readonly questionForm = input.required<FormGroup>();
  /** HTML above the controls. */
  readonly pageContent = input('');
  /** What tells the drafts of essays apart. */
  readonly draftParams = input.required<Readonly<Record<string, unknown>>>();
  readonly lesson = input.required<AddonModLessonLesson>();
  readonly courseId = input.required<number>();

  /**
   * Hands on the event itself, so the parent can still prevent the browser's default action.
   */
  readonly submitted = output<Event>();

  /** For the events that say what became of the form. */
  readonly form = viewChild<ElementRef<HTMLFormElement>>('form');

  /**
   * A template sees just the members of its class, so the constant needs a field here.
   */
  protected readonly component = AddonModLessonProvider.COMPONENT;
}
