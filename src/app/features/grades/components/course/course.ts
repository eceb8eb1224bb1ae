/*
 * Loads the grade table of one person in one course and shapes it for drawing. The raw report held
 * by the screen data goes through two computed steps: first the table with its columns and rows,
 * then the rows with their cells listed in column order. Whatever reloads the report therefore
 * renews both. In the other direction, a tap inside the component is traced to its row and leaves
 * as an output, so the page around it decides where to go.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, computed, input, output } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreTextUtils } from '@/singletons/companions';
import { CoreGrades } from '../../services/grades';
import { CoreGradesHelper } from '../../services/grades-helper';
import type { CoreGradesColumnName, CoreGradesTableRow } from '../../services/grades-records';

interface Cell {
  name: CoreGradesColumnName;
  /**
   * True for all value columns but the main one, which is the first of grade, percentage and
   * letter grade that the report fills.
   */
  hiddenPhone: boolean;
  /** Only markup needs an element of its own: tables have hundreds of numbers. */
  html?: string;
  text?: string;
}

/** The grades of a person in a course: its categories, and what they hold. */
@Component({
  selector: 'core-grades-course',
  imports: [
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreModuleIconComponent,
    IonContent,
    IonIcon,
    IonRefresher,
    IonRefresherContent,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './course.html',
  styleUrl: './course.css',
  host: { '(click)': 'tapped($event)' },
})
export class CoreGradesCourseComponent implements OnInit {
  readonly courseId = input.required<number>();
  readonly userId = input.required<number>();
  /** The item that is shown beside the table. */
  readonly gradeId = input<number>();
  /** An item was chosen. */
  readonly gradeChosen = output<number>();

  /**
   * The callback reads the inputs when it runs, not when this field is set up; required inputs
   * have no value yet at that point.
   */
  protected readonly report = new CoreScreenData(
    (options) => CoreGrades.instance.fetchCourseGradeTable(this.courseId(), this.userId(), options),
    'core.grades.errorload',
  );
  protected readonly gradesTable = computed(() => {
    const table = this.report.data();
    // Stays undefined until a report is there, so later steps fall back to empty lists.
    return table && CoreGradesHelper.instance.buildGradeTable(table);
  });
  protected readonly rows = computed(() =>
    (this.gradesTable()?.rows ?? []).map((row) => ({ ...row, cells: this.cellsOf(row) })),
  );

  ngOnInit(): void {
    // Waits for this hook because the required inputs are set by then.
    void this.report.open();
  }

  /** Anywhere in a row. Links in feedback lead where they say. */
  protected tapped({ target }: Event): void {
    // Looks upward from the innermost element hit, so a tap on an icon or a word still finds its
    // row. Rows without the attribute, such as headings, match nothing.
    const row = (target as Element).closest<HTMLElement>('tr[data-grade-id]');
    if (row && !(target as Element).closest('a')) {
      this.gotoGrade(Number(row.dataset['gradeId']));
    }
  }

  protected gotoGrade(gradeId: number): void {
    this.gradeChosen.emit(gradeId);
  }

  private cellsOf(row: CoreGradesTableRow): Cell[] {
    return (this.gradesTable()?.columns ?? []).flatMap(({ name, hiddenPhone }) => {
      // The name of the item is left out here and stays on the row itself. Columns that this row
      // lacks give no cell.
      const html = name === 'gradeitem' ? undefined : row[name];
      if (name === 'gradeitem' || html === undefined) {
        return [];
      }
      // Plain values skip the formatting: `95.00&nbsp;%` has none of these characters and becomes
      // text, with its entity decoded. A tag, or a brace, bracket, backslash or dollar sign, keeps
      // the cell as markup.
      const isText = !/[<{[\\$]/.test(html);
      return [
        { name, hiddenPhone, ...(isText ? { text: CoreTextUtils.instance.decodeHTMLEntities(html) } : { html }) },
      ];
    });
  }
}
