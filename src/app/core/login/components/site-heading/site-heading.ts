import { Component, input } from '@angular/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';

/** Whose site one signs in to: its logo, name and address. */
@Component({
  selector: 'core-login-site-heading',
  imports: [CoreFallbackImageDirective, CoreFormatTextDirective],
  template: `
    @if (showLogo()) {
      <img
        class="core-login-site-logo"
        [class.of-site]="logoUrl()"
        [src]="logoUrl() || 'assets/img/login_logo.png'"
        core-fallback="assets/img/login_logo.png"
        role="presentation"
        alt=""
      />
    }
    <ng-content />
    @if (name(); as name) {
      <p class="core-login-site-name"><core-format-text [text]="name" [filter]="false" /></p>
    }
    <p class="core-login-site-url">{{ address() }}</p>
  `,
  styleUrl: '../../login.css',
  styles: ':host { display: block; text-align: center }',
})
export class CoreLoginSiteHeadingComponent {
  readonly name = input<string>();
  readonly address = input<string>();
  readonly logoUrl = input<string>();
  /** Not where a picture of the user stands in its place. */
  readonly showLogo = input(true);
}
