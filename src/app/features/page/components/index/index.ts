import { Component, computed, signal } from '@angular/core';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { readDisplayOptions } from '@/core/courses/services/display-options';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { AddonModPage, AddonModPageRecord } from '../../services/page';

/** The screen of a page: its text. */
@Component({
  selector: 'addon-mod-page-index',
  imports: [CoreCourseModuleFrameComponent, CoreFormatDatePipe, CoreFormatTextDirective, IonNote, TranslatePipe],
  templateUrl: './index.html',
})
export class AddonModPageIndexComponent extends CoreCourseResourceFrameComponent<AddonModPageRecord> {
  override readonly component = 'mod_page';
  protected override readonly viewed = ['mod_page_view_page', 'pageid'] as const;

  protected readonly page = signal<AddonModPageRecord | undefined>(undefined);
  protected readonly options = computed(() => readDisplayOptions(this.page()?.displayoptions));
  override readonly displayDescription = computed(() => this.options().showsIntro);

  protected override showKnown(): Promise<AddonModPageRecord> {
    return this.fetchContent({ readingStrategy: ReadingStrategy.OnlyCache });
  }

  protected override async fetchContent(options?: CoreReadOptions): Promise<AddonModPageRecord> {
    const page = await AddonModPage.instance.getPage(this.courseId(), this.module().id, options);
    this.page.set(page);
    return page;
  }

  protected override invalidateContent(): Promise<void> {
    return AddonModPage.instance.invalidatePages(this.courseId());
  }
}
