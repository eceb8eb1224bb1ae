/*
 * Puts a page and a challenge of a site into frames, next to the same components without an
 * address or with an answer already given.
 */
import { Component, signal } from '@angular/core';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreRecaptchaComponent } from '@/components/recaptcha/recaptcha';
import { CoreConstants } from '@/singletons/constants';
import { GalleryState } from '../state';

/**
 * Worked out once, when the module loads. The page's own origin steps in if there is no `student`
 * entry or it has no url; `demo_sites` itself has to exist.
 */
const site = CoreConstants.CONFIG.demo_sites['student']?.url ?? location.origin;

@Component({
  selector: 'app-gallery-frames',
  imports: [CoreIframeComponent, CoreRecaptchaComponent, GalleryState],
  template: `
    <app-gallery-state name="A page of the site" height="18rem">
      <core-iframe [src]="site + '/frames/outer.html'" />
    </app-gallery-state>
    <app-gallery-state name="No web address" height="6rem"><core-iframe /></app-gallery-state>
    <app-gallery-state name="A challenge of the site">
      <core-recaptcha publicKey="key" [model]="captcha()" [siteUrl]="site" />
    </app-gallery-state>
    <app-gallery-state name="Answered">
      <core-recaptcha publicKey="key" [model]="{ recaptcharesponse: 'yes' }" [siteUrl]="site" />
    </app-gallery-state>
  `,
})
export class FramesExample {
  /**
   * A template sees only members of its class, so the module's constant needs this field.
   */
  protected readonly site = site;
  protected readonly captcha = signal({ recaptcharesponse: '' });
}
