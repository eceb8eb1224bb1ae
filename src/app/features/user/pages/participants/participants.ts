/*
 * Lays out the participants of a course: a header, the tabs of the course and a split view with
 * the list. The page only passes the course id on and leaves reading and searching to the list
 * component. The title is that of the tabs once they have one, and the general word for
 * participants until then.
 */
import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreCourseTabsComponent } from '@/core/courses/components/course-tabs/course-tabs';
import { idParam } from '@/singletons/params';
import { CoreUserParticipantsComponent } from '../../components/participants/participants';

/** The participants of a course, and the profile of one of them beside. */
@Component({
  selector: 'page-core-user-participants',
  imports: [
    CoreCourseTabsComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    CoreUserParticipantsComponent,
    TranslatePipe,
  ],
  template: `
    <ion-header
      [pageTitle]="tabs.title() ?? ('core.user.participants' | translate)"
      contextLevel="course"
      [contextInstanceId]="courseId()"
    />
    <core-course-tabs #tabs option="CoreUserParticipants" [courseId]="courseId()" />
    <core-split-view>
      <core-user-participants [courseId]="courseId()" />
    </core-split-view>
  `,
})
export class CoreUserParticipantsPage {
  /**
   * Header, tabs and list all get this one id, so they can't show different courses.
   */
  readonly courseId = input.required({ transform: idParam });
}
