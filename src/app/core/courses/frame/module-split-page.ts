import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreCourseModuleFailureComponent } from './module-failure';
import { CoreCourseModuleFramePage } from './module-frame-page';

/** The page of an activity whose screen is a list: what is opened from it stands beside it on wide screens. */
@Component({
  selector: 'page-core-course-module-split',
  imports: [
    CoreCourseModuleFailureComponent,
    CoreDynamicComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  // The same as that of the other, inside the split view: it can't be shared, since the screen asks what is around it.
  templateUrl: './module-split-page.html',
})
export class CoreCourseModuleSplitPage extends CoreCourseModuleFramePage {}
