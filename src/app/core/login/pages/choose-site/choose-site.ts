/*
 * Looks up which accounts fit the given address, lets the user pick one and opens the address
 * there. Every way out goes through cancel, which closes the page if it is still the current one;
 * leave does the same and then shows a message. As cancel does nothing once the page is closed, it
 * can be called again without harm.
 */
import { Component, OnInit, inject, input, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreContentLinksHelperProvider } from '@/core/content-links/services/helper';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import type { CoreSiteListEntry } from '@/services/sites';
import { CoreApp, CoreDomUtils, CoreNavigator, CoreSites } from '@/singletons/companions';

/** Asks which account opens an address that belongs to several. */
@Component({
  selector: 'page-core-content-links-choose-site',
  imports: [
    CoreExternalContentDirective,
    CoreFallbackImageDirective,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonAvatar,
    IonButton,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    TranslatePipe,
  ],
  templateUrl: './choose-site.html',
})
export class CoreContentLinksChooseSitePage implements OnInit {
  private readonly contentLinks = inject(CoreContentLinksHelperProvider);

  readonly url = input('');
  protected readonly sites = signal<CoreSiteListEntry[]>([]);
  protected readonly loaded = signal(false);
  /**
   * Set while a choice is being carried out, so that a second tap doesn't start another one.
   */
  private opening = false;

  async ngOnInit(): Promise<void> {
    try {
      const siteIds = await CoreSites.instance.getSiteIdsFromUrl(this.url());
      // With no matching account the list stays empty without a further query, and the page closes
      // with a message.
      this.sites.set(siteIds.length ? await CoreSites.instance.getSortedSites(siteIds) : []);
      if (!siteIds.length) {
        await this.leave('core.contentlinks.errornosites');
      }
    } catch (error) {
      await this.leave('core.contentlinks.errornosites', error);
    } finally {
      // Also runs after a failure, so the loading state ends in every case.
      this.loaded.set(true);
    }
  }

  /** Opens the address in an account. */
  protected async siteClicked(siteId: string): Promise<void> {
    if (this.opening) {
      return;
    }
    // Nothing covers the page meanwhile: the user may be asked about unsaved work.
    this.opening = true;
    try {
      if (siteId === CoreSites.instance.getCurrentSiteId()) {
        // That account is open below this screen.
        await this.cancel();
      }
      // False means that nothing could open the address. leave then closes the page, and the
      // cancel further down finds it gone and returns.
      if (!(await this.contentLinks.openInSite(this.url(), siteId))) {
        await this.leave('core.contentlinks.errornoactions');
      }
      // It is still open when the user would rather go on with unsaved work below.
      await this.cancel();
    } catch (error) {
      await this.leave('core.contentlinks.errornoactions', error);
    } finally {
      // Set back after failures too, or a page that stays open would ignore every later tap.
      this.opening = false;
    }
  }

  protected async cancel(): Promise<void> {
    if (!isOpen()) {
      return;
    }
    // Going back may change nothing, so the address is checked again afterwards. If the page is
    // still there, a new root takes its place: the start page for a signed-in user, otherwise the
    // list of accounts.
    await CoreNavigator.instance.back();
    if (isOpen()) {
      // The app was started by the link: nothing lies below.
      await CoreNavigator.instance.openRoot(CoreSites.instance.isLoggedIn() ? '/' : '/login/sites');
    }
  }

  private async leave(message: string, error?: unknown): Promise<void> {
    // The page goes first, so that the message appears over the screen the user ends on.
    await this.cancel();
    void CoreDomUtils.instance.showErrorModalDefault(error, message, true);
  }
}

/**
 * The address must match the route in the login module. If they differed, cancel would return at
 * once and the page would stay.
 */
function isOpen(): boolean {
  return CoreApp.instance.getCurrentPage() === '/login/choose-site';
}
