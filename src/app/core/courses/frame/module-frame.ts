import { Component, computed, contentChildren, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreCourseModuleFailureComponent } from './module-failure';
import { CoreCourseModuleIntroComponent, activityFrame } from './module-intro';
import type { CoreCourseResourceFrameComponent } from './resource-frame';

/**
 * What the screens of all activities show alike: the menu in the header bar, the description, the state of loading and
 * what waits to be sent. Around the type's own content; its own entries of the menu stand in there too.
 */
@Component({
  selector: 'core-course-module-frame',
  imports: [
    CoreCourseModuleFailureComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCourseModuleIntroComponent,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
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
  /** The type places a `core-course-module-intro` itself. */
  readonly ownIntro = input(false);

  protected readonly ownItems = contentChildren(CoreContextMenuItemComponent);
  protected readonly activity = computed(() => activityFrame(this.frame()));
}
