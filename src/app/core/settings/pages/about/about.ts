import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreLinkDirective } from '@/directives/link';
import { CoreApp, CoreNavigator, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';

/** The app's name and version, and its legal side. */
@Component({
  selector: 'page-core-settings-about',
  imports: [CoreLinkDirective, CorePageHeaderComponent, IonContent, IonIcon, IonItem, IonLabel, IonList, TranslatePipe],
  templateUrl: './about.html',
})
export class CoreSettingsAboutPage {
  protected readonly appName = CoreConstants.CONFIG.appname;
  protected readonly versionName = CoreConstants.CONFIG.versionname;
  /** The site's own policy comes before that of the app. */
  protected readonly privacyPolicy =
    CoreSites.instance.getCurrentSite()?.getStoredConfig('tool_mobile_apppolicy') ||
    CoreSites.instance.getCurrentSite()?.getStoredConfig('sitepolicy') ||
    CoreConstants.CONFIG.privacypolicy;

  protected openPage(page: string): void {
    // The settings are open alone, or in a tab of the main menu.
    const root = CoreApp.instance.getCurrentPage().replace(/(\/settings)\/.*$/, '$1');
    void CoreNavigator.instance.openPath(`${root}/${page}`);
  }
}
