/*
 * Runs questions in the browser, with `asked` as the state behind the page and `questions` as the
 * records drawn from it. An answer travels from the form through `send()` into the asked
 * questions, and `show()` then makes fresh records for the view. Starting a behaviour replaces all
 * the asked questions, so earlier answers are gone. Whatever changes `asked` must set `questions`
 * afterwards, as the array itself tells the view nothing.
 */
import { Component, ElementRef, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import {
  CoreQuestion,
  CoreQuestionAnswers,
  CoreQuestionComponent,
  CoreQuestionHelper,
  CoreQuestionRecord,
} from '@/features/question';
import { askAlone, recordAlone } from '@demo-site/questions/alone';
import type { AskedQuestion } from '@demo-site/questions/asked';
import { QUESTIONS } from '@demo-site/school/questions';

/** The demo site's questions without the site. Sign in first: types belong to a site. */
@Component({
  selector: 'app-gallery-questions',
  imports: [CoreQuestionComponent, IonButton, IonCard],
  template: `
    <form #form (submit)="$event.preventDefault()">
      @for (question of questions(); track question) {
        <ion-card>
          <core-question
            [question]="question"
            component="mod_quiz"
            [componentId]="1"
            [review]="isFinished()"
            (onAbort)="aborted.set(question.type)"
            (buttonClicked)="send($event.answers)"
          />
        </ion-card>
      }
    </form>
    <p>{{ aborted() }}</p>
    <div class="core-actions in-flow">
      <ion-button (click)="send()">Save</ion-button>
      <ion-button (click)="finish()">Finish</ion-button>
      <ion-button fill="outline" (click)="begin('interactive')">Several tries</ion-button>
      <ion-button fill="outline" (click)="begin('immediatecbm')">With certainty</ion-button>
    </div>
  `,
})
export class QuestionsExample {
  /**
   * Has to stay above `questions`: fields are set in order, and the call of `ask()` below fills
   * this one. The other way round, the empty array would wipe out what was asked.
   */
  private asked: AskedQuestion[] = [];
  protected readonly questions = signal(this.ask('deferredfeedback'));
  protected readonly isFinished = signal(false);
  protected readonly aborted = signal('');
  /**
   * Can be read only once the view exists, so not from a field or the constructor.
   */
  private readonly form = viewChild.required<ElementRef<HTMLFormElement>>('form');

  protected begin(behaviour: string): void {
    this.isFinished.set(false);
    this.questions.set(this.ask(behaviour));
  }

  protected send(pressed: CoreQuestionAnswers = {}): void {
    const answers = CoreQuestionHelper.instance.getAnswersFromForm(this.form().nativeElement);
    // The pressed button's values come last and win over form fields of the same name.
    const data = new Map(Object.entries({ ...answers, ...pressed }));
    // One form holds all questions, so each is picked by its own field: with the prefix `a`, a
    // question is processed only if `a:sequencecheck` is among the data.
    this.asked
      .filter(({ prefix }) => data.has(`${prefix}:sequencecheck`))
      .forEach((question) => question.process(data));
    this.questions.set(this.show());
  }

  protected finish(): void {
    // What is typed but not yet saved must reach the questions before they are finished.
    this.send();
    this.asked.forEach((question) => question.finish());
    this.isFinished.set(true);
    this.questions.set(this.show());
  }

  private ask(behaviour: string): CoreQuestionRecord[] {
    // The questions are numbered from 1, in the order of `QUESTIONS`.
    this.asked = Object.values(QUESTIONS).map((plan, index) => askAlone(plan, behaviour, index + 1));
    return this.show();
  }

  private show(): CoreQuestionRecord[] {
    return CoreQuestion.instance.prepareQuestions(this.asked.map(recordAlone));
  }
}
