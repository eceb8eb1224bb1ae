import { Component } from '@angular/core';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { CoreSites } from '@/singletons/companions';

/** The name of the site, in the title of a first page. The look of an institution can show its logo instead. */
@Component({
  selector: 'core-site-name',
  imports: [CorePlainNamePipe],
  template: `
    {{ siteName | corePlainName }}
    <img class="core-header-logo" src="assets/img/login_logo.png" loading="lazy" [alt]="siteName | corePlainName" />
  `,
})
export class CoreSiteNameComponent {
  protected readonly siteName = CoreSites.instance.getCurrentSite()?.getSiteName();
}
