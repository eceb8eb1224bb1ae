import { Component, OnDestroy, inject, DOCUMENT } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreApp } from '@/singletons/companions';
import { Network } from '@/singletons/platform';

/** How long the good news stays, in milliseconds. */
const ONLINE_NOTICE_TIME = 3000;

/** Says at the edge of the screen that the network is gone, and for a moment that it is back. */
@Component({
  selector: 'core-network-strip',
  imports: [TranslatePipe],
  template: `
    <span class="online">{{ 'core.youreonline' | translate }}</span>
    <span class="offline">{{ 'core.youreoffline' | translate }}</span>
  `,
  styleUrl: './network-strip.css',
  host: { role: 'status' },
})
export class CoreNetworkStripComponent implements OnDestroy {
  // The marks stand on the root of the app, where every style can use them.
  private readonly root = inject(DOCUMENT).querySelector('ion-app');
  private readonly changes = Network.instance.onChange().subscribe(() => this.follow());
  private wasOnline = true;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    this.follow();
  }

  ngOnDestroy(): void {
    this.changes.unsubscribe();
    this.mark();
  }

  private follow(): void {
    const online = CoreApp.instance.isOnline();
    if (!online) {
      this.mark('core-offline');
    } else if (!this.wasOnline) {
      this.mark('core-online');
      this.timer = setTimeout(() => this.mark(), ONLINE_NOTICE_TIME);
    }
    this.wasOnline = online;
  }

  private mark(name?: string): void {
    clearTimeout(this.timer);
    this.root?.classList.remove('core-online', 'core-offline');
    if (name) {
      this.root?.classList.add(name);
    }
  }
}
