import { Component, inject, input, signal } from '@angular/core';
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
import { SETTINGS_PAGES, settingsRoot } from '@/core/settings/settings-routes';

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
export class CoreSettingsAppPage {
  private readonly platform = inject(Platform);

  /** The page to open at once. */
  readonly page = input<string>();

  protected readonly pages = SETTINGS_PAGES.filter(
    ({ icon, onlyOnIOS }) => icon && (!onlyOnIOS || CoreApp.instance.isIOS()),
  );
  /** The page that is open; empty while only the menu is. */
  protected readonly selectedPage = signal('');

  private entered = false;
  /** The addresses of the pages begin with this one: the settings open at several places. */
  private readonly root = settingsRoot();

  /** The screens framework calls it when the page has come to rest: earlier, the next one could not go beside it. */
  ionViewDidEnter(): void {
    const page = this.page() ?? (this.isSplit() ? this.pages[0].path : undefined);
    if (page && !this.selectedPage() && !this.entered) {
      void this.open(page);
    }
    this.entered = true;
  }

  protected open(path: string): Promise<boolean> {
    // Beside the menu a page takes the place of the one before.
    return CoreNavigator.instance.openPath(`${this.root}/${path}`, {}, { root: this.isSplit(), animated: false });
  }

  /** Follows the pages beside the menu, also when the user goes back. */
  protected showDetail({ url, element }: { url: string; element: HTMLElement }): void {
    this.selectedPage.set(url.slice(this.root.length + 1));
    // Opened by its address, a page has none below it: its back button leads to the menu.
    const backButton = element.querySelector('ion-back-button');
    if (backButton) {
      backButton.defaultHref = this.root;
    }
  }

  private isSplit(): boolean {
    return this.platform.width() >= SPLIT_WIDTH;
  }
}
