import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { readDisplayOptions } from '@/core/courses/services/display-options';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { CoreWindow } from '@/services/window';
import { AddonModUrl, AddonModUrlRecord, AddonModUrlView } from '../../services/url';

/** The screen of an address: the page itself, or where it leads and a button. */
@Component({
  selector: 'addon-mod-url-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreIframeComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModUrlIndexComponent extends CoreCourseResourceFrameComponent<AddonModUrlRecord> {
  override readonly component = 'mod_url';
  protected override readonly viewed = ['mod_url_view_url', 'urlid'] as const;

  protected readonly url = signal('');
  protected readonly view = signal<AddonModUrlView>('link');
  private readonly displayOptions = signal<string | undefined>(undefined);
  protected readonly name = computed(() => CoreTextUtils.instance.cleanTags(this.title(), true));
  protected readonly mimetype = computed(() => AddonModUrl.instance.getMimetype(this.url()));
  override readonly displayDescription = computed(() => readDisplayOptions(this.displayOptions()).showsIntro);

  protected async go(): Promise<void> {
    try {
      await CoreWindow.open(this.url());
    } catch (error) {
      void CoreDomUtils.instance.showErrorModal(error);
    }
  }

  protected override showKnown(): Promise<AddonModUrlRecord> {
    return this.fetchContent({ readingStrategy: ReadingStrategy.OnlyCache });
  }

  protected override async fetchContent(options?: CoreReadOptions): Promise<AddonModUrlRecord> {
    const record = await AddonModUrl.instance.getUrl(this.courseId(), this.module().id, options);
    const address = await AddonModUrl.instance.getAddress(record, options);
    this.displayOptions.set(record.displayoptions);
    this.url.set(address);
    this.view.set(AddonModUrl.instance.getView(record, address));
    return record;
  }

  protected override invalidateContent(): Promise<void> {
    return AddonModUrl.instance.invalidateUrl(this.courseId(), this.module().id);
  }
}
