/*
 * Shows an external tool in its course and opens it on request. The frame it extends gets the
 * record through read; launch takes the id from that record and leaves the window and the form to
 * AddonModLti.
 */
import { Component, computed } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreDomUtils } from '@/singletons/companions';
import { AddonModLti, AddonModLtiRecord } from '../../services/lti';

/** The screen of an external tool: a button that opens it. */
@Component({
  selector: 'addon-mod-lti-index',
  imports: [CoreCourseModuleFrameComponent, IonButton, IonIcon, TranslatePipe],
  templateUrl: './index.html',
})
export class AddonModLtiIndexComponent extends CoreCourseActivityFrameComponent<
  CoreActivityContent<AddonModLtiRecord>
> {
  override readonly component = 'mod_lti';
  protected override readonly viewed = ['mod_lti_view_lti', 'ltiid'] as const;

  /**
   * The flag may be a number, a boolean or missing. As long as there is no activity, this is
   * false.
   */
  override readonly displayDescription = computed(() => !!this.activity()?.showdescriptionlaunch);

  protected async launch(): Promise<void> {
    const lti = this.activity();
    if (!lti) {
      return;
    }
    // Checked here because AddonModLti opens its window before the site has answered; offline,
    // that window would only be closed again.
    if (!this.isOnline()) {
      void CoreDomUtils.instance.showErrorModal('core.networkerrormsg', true);
      return;
    }
    try {
      // Nothing is awaited before this call, so it still runs within the tap that the browser
      // demands for a new window.
      await AddonModLti.instance.launch(lti.id);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_lti.errorgetlti', true);
    }
  }

  protected override async read(options: CoreReadOptions): Promise<CoreActivityContent<AddonModLtiRecord>> {
    return { activity: await AddonModLti.instance.getLti(this.courseId(), this.module().id, options) };
  }
}
