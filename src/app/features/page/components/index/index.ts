/*
 * Shows one page activity within the shared frame for course resources. The base class gets the
 * activity through `read`, which asks the page service by course and course module; the display
 * options are then derived from the loaded activity and decide whether the description is shown.
 */
import { Component, computed } from '@angular/core';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { readDisplayOptions } from '@/core/courses/services/display-options';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { AddonModPage, AddonModPageRecord } from '../../services/page';

/** The screen of a page: its text. */
@Component({
  selector: 'addon-mod-page-index',
  imports: [CoreCourseModuleFrameComponent, CoreFormatDatePipe, CoreFormatTextDirective, IonNote, TranslatePipe],
  templateUrl: './index.html',
})
export class AddonModPageIndexComponent extends CoreCourseResourceFrameComponent<
  CoreActivityContent<AddonModPageRecord>
> {
  /**
   * The same name is used for the download handler and for reading the page's files, so the three
   * must change together.
   */
  override readonly component = 'mod_page';
  protected override readonly viewed = ['mod_page_view_page', 'pageid'] as const;

  /**
   * Until the activity has loaded there is none to read from, so `readDisplayOptions` gets
   * undefined and must cope with it.
   */
  protected readonly options = computed(() => readDisplayOptions(this.activity()?.displayoptions));
  override readonly displayDescription = computed(() => this.options().showsIntro);

  /**
   * The second argument is the id of the course module, the number that also stands in the route,
   * not an id of the page record itself.
   */
  protected override async read(options: CoreReadOptions): Promise<CoreActivityContent<AddonModPageRecord>> {
    return { activity: await AddonModPage.instance.getPage(this.courseId(), this.module().id, options) };
  }
}
