/*
 * Shows a url activity either embedded or as a link with a button. The frame it extends takes its
 * content from read, which joins the record with the final address; the computed signals then
 * derive the kind of view and the type from that content. The button goes through CoreWindow
 * instead.
 */
import { Component, computed } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { readDisplayOptions } from '@/core/courses/services/display-options';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreDomUtils, CoreTextUtils } from '@/singletons/companions';
import { CoreWindow } from '@/services/window';
import { AddonModUrl, AddonModUrlRecord } from '../../services/url';

/**
 * The address is kept beside the record because the one to open may differ from the record's
 * externalurl.
 */
interface UrlContent extends CoreActivityContent<AddonModUrlRecord> {
  address: string;
}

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
export class AddonModUrlIndexComponent extends CoreCourseResourceFrameComponent<UrlContent> {
  override readonly component = 'mod_url';
  protected override readonly viewed = ['mod_url_view_url', 'urlid'] as const;

  protected readonly url = computed(() => this.content()?.address ?? '');
  /**
   * Until there is content the view is a link, so no frame or player is chosen for an empty
   * address.
   */
  protected readonly view = computed(() => {
    const content = this.content();
    return content ? AddonModUrl.instance.getView(content.activity, content.address) : 'link';
  });
  protected readonly name = computed(() => CoreTextUtils.instance.cleanTags(this.title(), true));
  protected readonly mimetype = computed(() => AddonModUrl.instance.getMimetype(this.url()));
  override readonly displayDescription = computed(() => readDisplayOptions(this.activity()?.displayoptions).showsIntro);

  protected async go(): Promise<void> {
    try {
      // The rejection is caught here because the caller in the template has nothing to handle it
      // with.
      await CoreWindow.open(this.url());
    } catch (error) {
      void CoreDomUtils.instance.showErrorModal(error);
    }
  }

  protected override async read(options: CoreReadOptions): Promise<UrlContent> {
    const activity = await AddonModUrl.instance.getUrl(this.courseId(), this.module().id, options);
    // The second reading needs the course and course module of the record, so the two can't run
    // side by side. Both get the same options, so a refresh concerns the address as well. If the
    // module lists no usable url content, getAddress falls back to externalurl.
    return { activity, address: await AddonModUrl.instance.getAddress(activity, options) };
  }
}
