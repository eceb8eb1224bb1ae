import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { idParam } from '@/singletons/params';
import { CoreUserParticipantsComponent } from '../../components/participants/participants';

/** The participants of a course, and the profile of one of them beside. */
@Component({
  selector: 'page-core-user-participants',
  imports: [CorePageHeaderComponent, CoreSplitViewComponent, CoreUserParticipantsComponent, TranslatePipe],
  template: `
    <core-split-view>
      <ion-header [pageTitle]="'core.user.participants' | translate" />
      <core-user-participants [courseId]="courseId()" />
    </core-split-view>
  `,
})
export class CoreUserParticipantsPage {
  readonly courseId = input.required({ transform: idParam });
}
