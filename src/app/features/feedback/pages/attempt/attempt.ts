/*
 * Loads one response to a feedback for reading and joins it with the questions. The `cmId` and
 * `courseId` inputs lead to the feedback record, whose id is then needed to fetch the questions
 * and the response. `read` puts each answer beside its question and hands the whole to
 * `screenData`, which holds the result for the computed values and the template. Nothing is
 * requested until `ngOnInit` opens `screenData`, because the required inputs can't be read while
 * the class is being constructed.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreTextUtils } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModFeedbackItemComponent } from '../../components/item/item';
import { AddonModFeedback, AddonModFeedbackProvider } from '../../services/feedback';
import { AddonModFeedbackHelper } from '../../services/feedback-helper';
import type { AddonModFeedbackFormItem } from '../../services/feedback-items';
import type {
  AddonModFeedbackAttempt,
  AddonModFeedbackItem,
  AddonModFeedbackRecord,
} from '../../services/feedback-records';

interface ShownAttempt {
  feedback: AddonModFeedbackRecord;
  /**
   * Missing when no response was found: the questions are still shown, but without answers.
   */
  attempt?: AddonModFeedbackAttempt;
  items: readonly AddonModFeedbackFormItem[];
}

/** One response to a feedback: all questions, with their answers. */
@Component({
  selector: 'page-addon-mod-feedback-attempt',
  imports: [
    AddonModFeedbackItemComponent,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonCard,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './attempt.html',
})
export class AddonModFeedbackAttemptPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly attemptId = input.required({ transform: idParam });
  /** The group in whose list it stands. */
  readonly groupId = input(undefined, { transform: numberParam });

  protected readonly component = AddonModFeedbackProvider.COMPONENT;
  protected readonly screenData = new CoreScreenData<ShownAttempt>(
    (options) => this.read(options),
    'core.course.errorgetmodule',
  );
  protected readonly attempt = computed(() => this.screenData.data()?.attempt);
  /**
   * With a response numbered 3 the text ends in ": 3"; until the response is there, nothing
   * follows the colon.
   */
  protected readonly responseNumber = computed(
    () => `${Translate.instance.instant('addon.mod_feedback.response_nr')}: ${this.attempt()?.number ?? ''}`,
  );

  ngOnInit(): void {
    void this.screenData.open();
  }

  private async read(readOptions: CoreReadOptions): Promise<ShownAttempt> {
    const [cmId, courseId] = [this.cmId(), this.courseId()];
    const feedback = await AddonModFeedback.instance.getFeedbackByModule(courseId, cmId, readOptions);
    // Group 0 stands in when the page was opened without a group.
    const options = { ...readOptions, cmId, courseId, groupId: this.groupId() ?? 0 };
    // Neither request needs the other, so they run together. If one fails, the whole read fails
    // and no half-filled screen is shown.
    const [{ items }, attempt] = await Promise.all([
      AddonModFeedback.instance.getItems(feedback.id, options),
      AddonModFeedbackHelper.instance.getAttempt(feedback.id, this.attemptId(), options),
    ]);
    // The spread makes a copy, so the item that `getItems` returned doesn't get this response's
    // answer written into it.
    const shown = items.map((item) =>
      AddonModFeedbackHelper.instance.getItemForm({ ...item, submittedValue: submittedValueOf(item, attempt) }, true),
    );
    return { feedback, attempt, items: shown };
  }
}

/**
 * A label asks nothing, so its own text is shown, with the file addresses in it replaced. Other
 * items are matched by id; `Number` is needed because the comparison is strict, so a response id
 * of "12" still finds item 12. A question without a matching response gives undefined.
 */
function submittedValueOf(item: AddonModFeedbackItem, attempt?: AddonModFeedbackAttempt): string | undefined {
  return item.typ === 'label'
    ? CoreTextUtils.instance.replacePluginfileUrls(item.presentation, item.itemfiles)
    : attempt?.responses.find(({ id }) => Number(id) === item.id)?.printval;
}
