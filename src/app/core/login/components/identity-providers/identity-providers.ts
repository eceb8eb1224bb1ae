/*
 * Shows a button for each provider that the parent passes in, and hands the clicked one back; what
 * happens then is up to the parent. With an empty list the heading is left out too.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreSiteIdentityProvider } from '@/classes/site/types';

/** The other accounts with which a site lets people in. */
@Component({
  selector: 'core-login-identity-providers',
  imports: [IonButton, TranslatePipe],
  template: `
    @if (providers().length) {
      <h2>{{ 'core.login.potentialidps' | translate }}</h2>
      <div class="core-actions one-column">
        @for (provider of providers(); track provider.url) {
          <ion-button fill="outline" [title]="provider.name" (click)="chosen.emit(provider)">
            <img slot="start" [src]="provider.iconurl" alt="" width="32" height="32" />
            {{ provider.name }}
          </ion-button>
        }
      </div>
    }
  `,
  styleUrl: './identity-providers.css',
})
export class CoreLoginIdentityProvidersComponent {
  /**
   * The rows are tracked by url, so that has to differ between the entries.
   */
  readonly providers = input.required<readonly CoreSiteIdentityProvider[]>();
  /**
   * Emits the very object that came in, so the parent needs no lookup.
   */
  readonly chosen = output<CoreSiteIdentityProvider>();
}
