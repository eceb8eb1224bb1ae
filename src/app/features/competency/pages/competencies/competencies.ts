/*
 * Shows a list of competencies in a split view, and opens the chosen one in the other pane. A plan
 * id decides everything: with one, the title, the reading and the opened page are about the plan;
 * without one, they are about a person in a course. The base class does the reading, while the
 * view's own enter event opens the competency that came with the address.
 */
import { Component, computed, input, viewChild } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { numberParam } from '@/singletons/params';
import { AddonCompetencyContentComponent } from '../../components/content/content';
import { AddonCompetencyScreen } from '../../components/content/screen';
import { AddonCompetencyGradeComponent } from '../../components/grade/grade';
import { AddonCompetency } from '../../services/competency';
import type { AddonCompetencyCourseCompetency, AddonCompetencyPlanCompetency } from '../../services/competency-records';

/**
 * Entries of a plan lack the fields that only a course supplies, so those are optional here and
 * must be checked before use.
 */
type Entry = AddonCompetencyPlanCompetency & Partial<AddonCompetencyCourseCompetency>;

/** The competencies of a learning plan, or of one person in a course, and one of them beside. */
@Component({
  selector: 'page-addon-competency-competencies',
  imports: [
    AddonCompetencyContentComponent,
    AddonCompetencyGradeComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './competencies.html',
  styles: `
    em {
      white-space: nowrap;
    }
  `,
})
export class AddonCompetencyCompetenciesPage extends AddonCompetencyScreen<Entry[]> {
  /**
   * Takes precedence: when it is set, `courseId` and `userId` are ignored.
   */
  readonly planId = input(undefined, { transform: numberParam });
  readonly courseId = input(undefined, { transform: numberParam });
  /** Whose competencies in the course; the signed-in user's when absent. */
  readonly userId = input(undefined, { transform: numberParam });
  /** The one that opens with the list. */
  readonly competencyId = input(undefined, { transform: numberParam });

  protected readonly competencies = this.contents;
  protected readonly title = computed(() =>
    this.planId() ? 'addon.competency.learningplancompetencies' : 'addon.competency.coursecompetencies',
  );
  /**
   * Available only once the view exists, so it may be used in events and handlers but not while
   * the class is being constructed.
   */
  private readonly panes = viewChild.required(CoreSplitViewComponent);

  /**
   * Opens the given competency only if both panes are showing and nothing is open yet. Coming back
   * to this page therefore doesn't replace what the user has chosen since, and on a narrow screen
   * the list stays in front.
   */
  ionViewDidEnter(): void {
    const competencyId = this.competencyId();
    if (competencyId && this.panes().isOn() && !this.panes().openPage()) {
      this.openCompetency(competencyId);
    }
  }

  /**
   * The competency id is enough to tell entries apart, because one list belongs to a single plan
   * or course.
   */
  protected isOpen(competencyId: number): boolean {
    return this.panes().isOpen('AddonCompetencyCompetencyPage', { competencyId });
  }

  /**
   * Sends either the plan or the course and person, never both. From plan 7, competency 12 opens
   * with `{ planId: 7, competencyId: 12 }`.
   */
  protected openCompetency(competencyId: number): void {
    const place = this.planId() ? { planId: this.planId() } : { courseId: this.courseId(), userId: this.userId() };
    void this.panes().push('AddonCompetencyCompetencyPage', { ...place, competencyId });
  }

  /**
   * Both answers have a `competencies` field, so one destructuring serves either source.
   */
  protected override async read(options: CoreReadOptions): Promise<Entry[]> {
    const planId = this.planId();
    const { competencies } = planId
      ? await AddonCompetency.instance.getLearningPlan(planId, options)
      : await AddonCompetency.instance.getCourseCompetencies(this.courseId() ?? 0, this.userId(), options);
    return competencies;
  }
}
