/*
 * Asks the module delegate two things about the module's type, whether the site has disabled it
 * and whether the app supports it, and derives from the answers the key of the text that explains
 * why nothing is shown. All of it is computed from the inputs, so the reason follows when another
 * module is set. The description isn't unfolded in place but opened in a text view.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreCourseModuleDescriptionComponent } from '@/components/module-description/module-description';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreLinkDirective } from '@/directives/link';
import { CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import type { CoreCourseModuleScreen } from '../../frame/resource-frame';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CoreCourseModuleRecord } from '../../services/records';

/** Stands for a module that the client can't show: says why, and leads to it in the browser. */
@Component({
  selector: 'core-course-unsupported-module',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCourseModuleDescriptionComponent,
    CoreLinkDirective,
    CoreNavbarButtonsComponent,
    IonButton,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './unsupported-module.html',
  styleUrl: './unsupported-module.css',
})
export class CoreCourseUnsupportedModuleComponent implements CoreCourseModuleScreen {
  readonly module = input<CoreCourseModuleRecord>();
  readonly courseId = input<number>();

  /**
   * Empty until the module is set, so a page that falls back to another title on an empty text can
   * do so.
   */
  readonly title = computed(() => this.module()?.name ?? '');

  private readonly types = inject(CoreCourseModuleDelegate);
  /**
   * Without a module the delegate is asked about an empty type name, so the template can be drawn
   * before the input arrives.
   */
  protected readonly isDisabledInSite = computed(() => this.types.isModuleTypeDisabled(this.module()?.modname ?? ''));
  protected readonly isSupportedByTheApp = computed(() =>
    this.types.isModuleTypeSupported(this.module()?.modname ?? ''),
  );
  /** The client would show it if the site were newer. */
  protected readonly needsNewerSite = computed(() => this.isSupportedByTheApp() && !this.isDisabledInSite());
  /**
   * The site's switch is looked at first, so a supported type that is disabled never blames the
   * age of the site. A supported type that is enabled gets the text about upgrading; an enabled
   * type that the app doesn't support gets the one about the unknown add-on.
   */
  protected readonly reason = computed(() => {
    if (this.isDisabledInSite()) {
      return 'core.course.activitydisabled';
    }
    return this.needsNewerSite()
      ? 'core.course.activitynotyetviewablesiteupgradeneeded'
      : 'core.course.activitynotyetviewableremoteaddon';
  });

  protected expandDescription(): void {
    // The filter needs to know where the text belongs, so the module's id goes along as the
    // instance of the module context, together with the course.
    void CoreTextUtils.instance.viewText(
      Translate.instance.instant('core.description'),
      this.module()?.description ?? '',
      { filter: true, contextLevel: 'module', instanceId: this.module()?.id, courseId: this.courseId() },
    );
  }
}
