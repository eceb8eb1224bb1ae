import { Component, inject, input, signal, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { SETTINGS_PAGES } from '@/core/settings/settings-routes';

/** The menu of the settings that belong to the app as a whole, and on wide screens the chosen page beside it. */
@Component({
  selector: 'page-core-settings-app',
  imports: [
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './app.html',
})
export class CoreSettingsAppPage {
  /** The page to open at once. */
  readonly page = input<string>();

  protected readonly pages = SETTINGS_PAGES.filter(({ icon, isOffered }) => icon && isOffered?.() !== false);
  /** The page that is open; empty while only the menu is. */
  protected readonly selectedPage = signal('');

  /** Where "back" leads when the settings were opened by their address: the tab they are in, or the start. */
  protected readonly parentPath = `/${inject(ActivatedRoute)
    .snapshot.pathFromRoot.flatMap(({ url }) => url)
    .slice(0, -1)
    .join('/')}`;

  private readonly splitView = viewChild.required(CoreSplitViewComponent);
  private entered = false;

  /** The screens framework calls it when the page has come to rest: earlier, the next one could not go beside it. */
  ionViewDidEnter(): void {
    const page = this.page() ?? (this.splitView().isOn() ? this.pages[0].path : undefined);
    if (page && !this.selectedPage() && !this.entered) {
      void this.openSettings(page);
    }
    this.entered = true;
  }

  protected openSettings(path: string): Promise<boolean> {
    return this.splitView().pushPath(path, this.pages.find((page) => page.path === path)?.params);
  }

  protected detailOpened(address: string): void {
    this.selectedPage.set(address.split(/[?;]/)[0]);
  }
}
