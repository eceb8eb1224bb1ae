import { Component, computed, contentChildren, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreCourseModuleDescriptionComponent } from '@/components/module-description/module-description';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreCourseActivityFrameComponent } from './activity-frame';
import type { CoreCourseResourceFrameComponent } from './resource-frame';

/**
 * What the screens of all activities show alike: the menu in the header bar, the description, the state of loading and
 * what waits to be sent. Around the type's own content; its own entries of the menu stand in there too.
 */
@Component({
  selector: 'core-course-module-frame',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCourseModuleDescriptionComponent,
    CoreLoadFailureComponent,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
    CoreRefusedWorkComponent,
    IonCard,
    IonIcon,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './module-frame.html',
  styleUrl: './module-frame.css',
})
export class CoreCourseModuleFrameComponent {
  /** The screen that it frames: `this` in its template. */
  readonly frame = input.required<CoreCourseResourceFrameComponent>();
  /** Stands below the description. */
  readonly note = input<string>();

  protected readonly ownItems = contentChildren(CoreContextMenuItemComponent);
  protected readonly activity = computed(() => {
    const frame = this.frame();
    return frame instanceof CoreCourseActivityFrameComponent ? frame : undefined;
  });
}
