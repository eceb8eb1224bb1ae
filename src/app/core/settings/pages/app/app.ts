import { AfterViewInit, Component, inject, input, signal } from '@angular/core';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Platform } from '@ionic/angular/platform';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreApp, CoreNavigator } from '@/singletons/companions';
import { CoreSettingsPage, SETTINGS_PAGES } from '@/core/settings/settings-routes';

/** From this width on, in pixels, the menu and the chosen page stand side by side. The styles have it too. */
const SPLIT_WIDTH = 768;

/** The menu of the settings that belong to the app as a whole, and on wide screens the chosen page beside it. */
@Component({
  selector: 'page-core-settings-app',
  imports: [
    IonBackButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRouterOutlet,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  templateUrl: './app.html',
  styleUrl: './app.css',
  host: { '[class.detail]': '!!selectedPage()' },
})
export class CoreSettingsAppPage implements AfterViewInit {
  private readonly platform = inject(Platform);

  /** The page to open at once. */
  readonly page = input<string>();

  protected readonly pages = SETTINGS_PAGES.filter(
    ({ icon, onlyOnIOS }) => icon && (!onlyOnIOS || CoreApp.instance.isIOS()),
  );
  /** The page that is open; empty while only the menu is. */
  protected readonly selectedPage = signal('');

  /** The addresses of the pages begin with this one: the settings open at several places. */
  private readonly root = CoreApp.instance.getCurrentPage().replace(/^(.*\/settings|\/settings).*$/, '$1');

  ngAfterViewInit(): void {
    const page = this.page() ?? (this.platform.width() >= SPLIT_WIDTH ? this.pages[0]?.path : undefined);
    if (page && !this.selectedPage()) {
      void this.open(page);
    }
  }

  protected openSettings({ path, params }: CoreSettingsPage): void {
    void this.open(path, params);
  }

  private open(path: string, params?: CoreSettingsPage['params']): Promise<boolean> {
    return CoreNavigator.instance.openPath(`${this.root}/${path}`, params);
  }

  /** Follows the pages beside the menu, also when the user goes back. */
  protected showDetail(url: string): void {
    this.selectedPage.set(url.slice(this.root.length + 1));
  }
}
