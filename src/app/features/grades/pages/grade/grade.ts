/*
 * Shows one graded item of a person with the values the gradebook holds for it. The item is picked
 * out of the same course table that the table screens use, so there is no separate request for a
 * single item. Its filled columns are then turned into a list of names and markup for drawing.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreSites } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { CoreGradesHelper } from '../../services/grades-helper';
import { GRADE_COLUMNS } from '../../services/grades-records';

/** Everything that the gradebook says of one thing that was graded. */
@Component({
  selector: 'page-core-grades-grade',
  imports: [
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreModuleIconComponent,
    CorePageHeaderComponent,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './grade.html',
  styles: `
    /* Paragraphs of a site look like the other values. */
    h2 + core-format-text {
      color: var(--core-muted-text);
      font-size: 0.875rem;
    }
  `,
})
export class CoreGradesGradePage implements OnInit {
  readonly courseId = input.required({ transform: idParam });
  readonly gradeId = input.required({ transform: idParam });
  /** The signed-in user when absent. */
  readonly userId = input(undefined, { transform: numberParam });

  /**
   * The helper looks for a row with this id and prefers an item over a category, since the two can
   * share a number.
   */
  protected readonly item = new CoreScreenData(
    (options) => CoreGradesHelper.instance.fetchGradeItem(this.courseId(), this.gradeId(), this.shownUserId(), options),
    'core.grades.errorload',
  );
  /** Null when the site has none. */
  protected readonly grade = this.item.data;
  /**
   * Follows the order of `GRADE_COLUMNS`, whatever order the site used. Empty cells drop out: a
   * lone `&nbsp;` has become an empty string by then, whereas `0.00` is a filled string and stays.
   */
  protected readonly values = computed(() => {
    const grade = this.grade();
    // Before loading, and when the item was not found, the filter lets nothing through and the
    // list is empty.
    return GRADE_COLUMNS.filter((name) => grade?.[name]).map((name) => ({ name, html: grade?.[name] }));
  });

  ngOnInit(): void {
    // The first read starts here, once the ids from the path have been set as inputs.
    void this.item.open();
  }

  private shownUserId(): number {
    // Also takes the signed-in user for an id of 0. It is asked anew at each fetch, so a refresh
    // uses the person given at that moment.
    return this.userId() || CoreSites.instance.getCurrentSiteUserId();
  }
}
