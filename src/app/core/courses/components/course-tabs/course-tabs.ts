import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator } from '@/singletons/companions';
import { backToCourse } from '../../services/back-to-course';
import { CoreCourses } from '../../services/courses';
import { CoreCourseOptions, type CoreCourseOptionsHandlerToDisplay } from '../../services/options-delegate';
import type { CoreCourseRecord } from '../../services/records';

/**
 * The tabs of a course, on a page that one of them opens: so it looks like the others, though it has a page of its own
 * for what stands beside its list. Give the page `title()`, the name of the course.
 */
@Component({
  selector: 'core-course-tabs',
  imports: [CoreTabComponent, CoreTabsComponent, TranslatePipe],
  template: `
    @if (place() >= 0) {
      <core-tabs [selectedIndex]="place() + 1">
        <core-tab [title]="'core.course.contents' | translate" [opensPage]="true" (ionSelect)="openContents()">
          <ng-template />
        </core-tab>
        @for (tab of tabs(); track tab.name) {
          <core-tab
            [title]="tab.data.title | translate"
            [opensPage]="tab.name !== option()"
            (ionSelect)="tab.name === option() || openTab(tab)"
          >
            <ng-template />
          </core-tab>
        }
      </core-tabs>
    }
  `,
  styleUrl: './course-tabs.css',
  host: { '[hidden]': '!shownCourse()' },
})
export class CoreCourseTabsComponent {
  /** Absent when the page shows something else than the tab, as the grades of another person. */
  readonly courseId = input<number>();
  /** The name of the handler whose page this is. */
  readonly option = input.required<string>();

  /** Beside a list the page belongs to that, not to the course. */
  private readonly list = inject(CoreSplitViewComponent, { optional: true });
  protected readonly tabs = signal<readonly CoreCourseOptionsHandlerToDisplay[] | undefined>(undefined);
  protected readonly place = computed(() => this.tabs()?.findIndex(({ name }) => name === this.option()) ?? -1);
  /** A link can lead to what the course has no tab for. */
  protected readonly shownCourse = computed(() =>
    this.list || (this.tabs() && this.place() < 0) ? undefined : this.courseId(),
  );
  private readonly course = signal(CoreNavigator.instance.getRecords<{ course: CoreCourseRecord }>().course);

  /** The name of the course; undefined where the tabs aren't shown. */
  readonly title = computed(() => {
    const course = this.course();
    return this.shownCourse() && (course?.displayname || course?.fullname || '');
  });

  constructor() {
    effect(() => {
      const courseId = this.shownCourse();
      if (courseId) {
        void untracked(() => ignoreErrors(this.load(courseId)));
      }
    });
  }

  private async load(courseId: number): Promise<void> {
    const course = this.course() ?? (await CoreCourses.instance.getCourse(courseId));
    this.course.set(course);
    this.tabs.set(await CoreCourseOptions.instance.getCourseTabs(course));
  }

  protected openContents(): void {
    void backToCourse(this.courseId()!, this.course());
  }

  protected openTab({ data }: CoreCourseOptionsHandlerToDisplay): void {
    const course = this.course();
    if ('page' in data) {
      const params = { ...data.pageParams, course };
      void CoreNavigator.instance.push(data.page, params, { replace: true, animated: false });
    } else {
      this.openContents();
    }
  }
}
