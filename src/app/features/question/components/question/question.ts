import {
  Component,
  ElementRef,
  OnInit,
  Type,
  ViewEncapsulation,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreQuestionBehaviourDelegate } from '../../services/behaviour-delegate';
import {
  answersIn,
  behaviourButtonsOf,
  behaviourOf,
  contentOf,
  htmlWithoutFields,
  sequenceCheckOf,
} from '../../services/content';
import { CoreQuestionDelegate } from '../../services/question-delegate';
import type {
  CoreQuestionBehaviourButton,
  CoreQuestionField,
  CoreQuestionRecord,
  CoreQuestionSequenceChecks,
} from '../../services/records';
import { CoreQuestionHost } from '../question-host';
import { CoreQuestionTextComponent } from '../text/text';

/** One question of an attempt. What the user answers stands in fields of the form around it, under the site's names. */
@Component({
  selector: 'core-question',
  imports: [CoreDynamicComponent, CoreLoadFailureComponent, CoreQuestionTextComponent, IonButton, TranslatePipe],
  templateUrl: './question.html',
  styleUrl: './question.css',
  // Its types share the styles, and much of what they show is HTML of the site.
  encapsulation: ViewEncapsulation.None,
  providers: [CoreQuestionHost],
})
export class CoreQuestionComponent implements OnInit {
  /** The page's own record: what is read from its HTML is added to it. */
  readonly question = input.required<CoreQuestionRecord>();
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  readonly attemptId = input<number>();
  readonly usageId = input<number>();
  /** Whether the attempt is played without the site. */
  readonly offlineEnabled = input(false);
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();
  readonly review = input(false);

  /** The question can't be shown. */
  readonly onAbort = output<void>();
  readonly buttonClicked = output<CoreQuestionBehaviourButton>();

  protected readonly loaded = signal(false);
  /** Why the part of the app that shows it isn't here: without a network it may come later. */
  protected readonly failure = signal<unknown>(undefined);
  protected readonly componentClass = signal<Type<unknown> | undefined>(undefined);
  protected readonly behaviourComponents = signal<Type<unknown>[]>([]);
  protected readonly seqCheck = signal<CoreQuestionField | undefined>(undefined);
  protected readonly parts = signal<
    Pick<CoreQuestionRecord, 'validationError' | 'behaviourButtons' | 'feedbackHtml' | 'commentHtml'>
  >({});
  /** The fields of a question that the app can't show: what was answered on the site must stay as it is. */
  protected readonly untouched = signal<CoreQuestionField[]>([]);
  protected readonly data = computed(() => ({
    question: this.question(),
    component: this.component(),
    componentId: this.componentId(),
    attemptId: this.attemptId(),
    usageId: this.usageId(),
    offlineEnabled: this.offlineEnabled(),
    contextLevel: this.contextLevel(),
    contextInstanceId: this.contextInstanceId(),
    courseId: this.courseId(),
    review: this.review(),
  }));

  protected readonly host = inject(CoreQuestionHost);
  private readonly types = inject(CoreQuestionDelegate);
  private readonly behaviours = inject(CoreQuestionBehaviourDelegate);
  private readonly seqField = viewChild<ElementRef<HTMLInputElement>>('seqField');

  constructor() {
    this.host.place = this.data;
    effect(() => {
      if (this.host.state() === 'failed') {
        this.leaveAlone();
        this.onAbort.emit();
      }
    });
  }

  ngOnInit(): void {
    void this.setUp();
  }

  /** Takes the fresh check of its question. The form has it at once, also while the page is covered. */
  replaceSequenceCheck(checks: CoreQuestionSequenceChecks): void {
    const check = checks[this.question().slot];
    if (!check) {
      return;
    }
    this.seqCheck.set(check);
    const field = this.seqField()?.nativeElement;
    if (field) {
      field.name = check.name;
      field.value = check.value;
    }
  }

  /** Once: later changes of the inputs don't make another question of it. */
  private setUp(): Promise<void> {
    const question = this.question();
    const content = contentOf(question);
    this.seqCheck.set(sequenceCheckOf(content));
    this.parts.set({
      validationError: content.querySelector('.validationerror')?.textContent?.trim() ?? '',
      behaviourButtons: behaviourButtonsOf(content),
      feedbackHtml: htmlWithoutFields(content.querySelector('.outcome'), 'h3, h4') ?? '',
      commentHtml: htmlWithoutFields(content.querySelector('.comment'), 'h3, h4') ?? '',
    });
    Object.assign(question, this.parts(), { behaviour: behaviourOf(content) });
    return this.loadComponents();
  }

  private leaveAlone(): void {
    const check = this.seqCheck()?.name;
    const answers = Object.entries(answersIn(contentOf(this.question()))).filter(([name]) => name !== check);
    this.componentClass.set(undefined);
    this.untouched.set(answers.map(([name, value]) => ({ name, value })));
  }

  protected async loadComponents(): Promise<void> {
    const question = this.question();
    this.failure.set(undefined);
    try {
      const [component, behaviourComponents] = await Promise.all([
        this.types.getComponentFor(question),
        this.behaviours.getComponentsFor(question),
      ]);
      this.componentClass.set(component);
      this.behaviourComponents.set(behaviourComponents);
      if (!component) {
        this.leaveAlone();
        this.host.ready();
      }
      this.loaded.set(true);
    } catch (error) {
      this.failure.set(error);
    }
  }
}
