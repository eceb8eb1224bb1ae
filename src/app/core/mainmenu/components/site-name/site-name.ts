import { Component, signal } from '@angular/core';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';

/** The name of the site, in the title of a first page. The look of an institution can show its logo instead. */
@Component({
  selector: 'core-site-name',
  template: `
    {{ shownName() }}
    <img class="core-header-logo" src="assets/img/login_logo.png" loading="lazy" [alt]="siteName" />
  `,
})
export class CoreSiteNameComponent {
  protected readonly siteName = CoreSites.instance.getCurrentSite()?.getSiteName() ?? '';
  protected readonly shownName = signal(this.siteName);

  constructor() {
    void this.formatName();
  }

  /** Only the words: the first screen must not wait for all that formatted text needs. */
  private async formatName(): Promise<void> {
    this.shownName.set(
      CoreTextUtils.instance.cleanTags(await CoreTextUtils.instance.treatMultilangTags(this.siteName)),
    );
  }
}
