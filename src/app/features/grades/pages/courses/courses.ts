/*
 * Lists the user's grades by course, with the table of a chosen course beside them. Grades and
 * course names are loaded together as one piece of screen data. Choosing a course only pushes a
 * path into the split view; the path it reports back then sets which course counts as open.
 */
import { Component, OnInit, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreNoTagsPipe } from '@/pipes/no-tags';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreGrades } from '../../services/grades';
import { CoreGradesHelper } from '../../services/grades-helper';

/** The user's grade in each of their courses, and the table of one course beside. */
@Component({
  selector: 'page-core-grades-courses',
  imports: [
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreMoreRowsComponent,
    CoreNoTagsPipe,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonBadge,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './courses.html',
  styles: `
    ion-badge {
      --background: var(--core-content-background);
      --color: var(--ion-text-color);
    }
  `,
})
export class CoreGradesCoursesPage implements OnInit {
  /**
   * Grades arrive with course ids only, so a second step adds the names: from the user's courses,
   * else from the course itself, else the id as text. Both steps get the same options, so a
   * refresh applies to the names as well.
   */
  protected readonly list = new CoreScreenData(async (options) => {
    const grades = await CoreGrades.instance.fetchCoursesGrades(options);
    return CoreGradesHelper.instance.buildCoursesGradesList(grades, options);
  }, 'core.grades.errorload');
  protected readonly grades = this.list.data;
  /** A long list is drawn bit by bit. */
  protected readonly drawn = signal(20);
  /** The course whose table is open. */
  protected readonly courseId = signal(0);

  private readonly splitView = viewChild.required(CoreSplitViewComponent);

  ngOnInit(): void {
    void this.list.open();
  }

  protected gotoCourseGrades(courseId: number): void {
    // Relative to the split view, and matched by its detail route `course/:courseId`.
    void this.splitView().pushPath(`course/${courseId}`);
  }

  protected detailOpened(path: string): void {
    // The pattern has no end mark, so `course/2/item/42` still gives 2 and the course stays marked
    // while one of its items is open. Any other path gives 0, which stands for no course.
    this.courseId.set(Number(/^course\/(\d+)/.exec(path)?.[1] ?? 0));
  }
}
