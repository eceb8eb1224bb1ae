/*
 * Turns the keyed results of a finished lesson into what the template shows: an ordered list of
 * messages, a progress figure and an activity link. These values are computed from the data input,
 * so they follow it when it is replaced. Nothing is loaded here; the wish to review goes out to
 * the parent as a page number.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreLinkDirective } from '@/directives/link';
import type {
  AddonModLessonActivityLink,
  AddonModLessonEolData,
  AddonModLessonLesson,
} from '../../services/lesson-records';
import { AddonModLessonTextComponent } from '../text';

/** In the order in which they are shown, before the progress and after it. */
const RESULTS = [
  'notenoughtimespent',
  'numberofpagesviewed',
  'youshouldview',
  'numberofcorrectanswers',
  'displayscorewithessays',
  'displayscorewithoutessays',
  'yourcurrentgradeisoutof',
  'eolstudentoutoftimenoanswers',
  'welldone',
];

/** What a learner has reached when a lesson is over, and what can follow. */
@Component({
  selector: 'addon-mod-lesson-end',
  imports: [
    AddonModLessonTextComponent,
    CoreLinkDirective,
    CoreNoticeComponent,
    CoreProgressBarComponent,
    IonButton,
    IonCard,
    TranslatePipe,
  ],
  templateUrl: './end-of-lesson.html',
  styleUrl: './end-of-lesson.css',
})
export class AddonModLessonEndComponent {
  readonly data = input.required<AddonModLessonEolData>();
  readonly lesson = input.required<AddonModLessonLesson>();
  readonly courseId = input.required<number>();

  /** The page with which the review begins. */
  readonly review = output<number>();

  protected readonly results = computed(() => {
    const data = this.data();
    // Of the two score messages at most one is shown: the one without essays gives way as soon as
    // the other has an entry.
    return RESULTS.filter((name) => name !== 'displayscorewithoutessays' || !data['displayscorewithessays']).flatMap(
      (name) => {
        const entry = data[name];
        // An absent entry becomes an empty array, which flatMap drops, so the template gets no
        // gaps.
        return entry ? { name, message: entry.message, isHtml: name === 'displayscorewithessays' } : [];
      },
    );
  });
  /**
   * A missing entry gives undefined while a progress of 0 stays 0, so a template has to test for
   * undefined and not for truthiness.
   */
  protected readonly progress = computed(() => this.data()['progresscompleted']?.value as number | undefined);
  protected readonly activityLink = computed(
    () => this.data()['activitylink']?.value as AddonModLessonActivityLink | undefined,
  );
}
