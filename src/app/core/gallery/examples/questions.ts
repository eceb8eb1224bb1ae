import { Component, ElementRef, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { CoreQuestion, CoreQuestionAnswers, CoreQuestionComponent, CoreQuestionHelper } from '@/features/question';
import { AskedQuestion, Attempt } from '@demo-site/questions/asked';
import type { QuestionPicture } from '@demo-site/questions/plan';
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
    <ion-button expand="block" (click)="send()">Save</ion-button>
    <ion-button expand="block" (click)="finish()">Finish</ion-button>
    <ion-button expand="block" fill="outline" (click)="begin('interactive')">Several tries</ion-button>
    <ion-button expand="block" fill="outline" (click)="begin('immediatecbm')">With certainty</ion-button>
  `,
})
export class QuestionsExample {
  private asked: AskedQuestion[] = [];
  protected readonly questions = signal(this.ask('deferredfeedback'));
  protected readonly isFinished = signal(false);
  protected readonly aborted = signal('');
  private readonly form = viewChild.required<ElementRef<HTMLFormElement>>('form');

  protected begin(behaviour: string): void {
    this.isFinished.set(false);
    this.questions.set(this.ask(behaviour));
  }

  protected send(pressed: CoreQuestionAnswers = {}): void {
    const answers = CoreQuestionHelper.instance.getAnswersFromForm(this.form().nativeElement);
    const data = new Map(Object.entries({ ...answers, ...pressed }));
    this.asked
      .filter(({ prefix }) => data.has(`${prefix}:sequencecheck`))
      .forEach((question) => question.process(data));
    this.questions.set(this.show());
  }

  protected finish(): void {
    this.send();
    this.asked.forEach((question) => question.finish());
    this.isFinished.set(true);
    this.questions.set(this.show());
  }

  private ask(behaviour: string): ReturnType<QuestionsExample['show']> {
    const attempt: Attempt = {
      id: 7,
      numberOf: (slot) => slot,
      address: ({ width, height, seed }: QuestionPicture) =>
        `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="hsl(${seed * 47} 45% 75%)"/><path d="M0 ${height * 0.6}h${width}v${height}H0z" fill="hsl(${seed * 47} 45% 55%)"/></svg>`)}`,
      openDraft: () => 5,
      keepFiles: (_question, response) => response,
    };
    this.asked = Object.values(QUESTIONS).map((plan, index) => new AskedQuestion(attempt, index + 1, plan, behaviour));
    return this.show();
  }

  private show() {
    return CoreQuestion.instance.prepareQuestions(
      this.asked.map((question) => ({
        slot: question.slot,
        type: question.plan.type,
        page: 0,
        state: question.state,
        status: question.status,
        html: question.html({ root: '', page: () => 0 }),
        responsefileareas: [],
      })),
    );
  }
}
