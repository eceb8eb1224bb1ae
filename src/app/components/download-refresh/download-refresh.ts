import { Component, computed, input, output } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreConstants } from '@/singletons/constants';

/** Shows whether something is on the device, and offers to download or refresh it. */
@Component({
  selector: 'core-download-refresh',
  imports: [IonSpinner, TranslatePipe],
  templateUrl: 'download-refresh.html',
  styleUrl: 'download-refresh.css',
})
export class CoreDownloadRefreshComponent {
  /** One of the download states; any other value offers nothing. */
  readonly status = input<string | null>();
  readonly enabled = input(false);
  /** Whether the host is busy with it. */
  readonly loading = input(true);
  /** Whether a downloaded copy is known to be the current one. */
  readonly canTrustDownload = input(false);

  /** The host does the work: it gets whether a copy is to be refreshed. */
  readonly action = output<boolean>();

  protected readonly shown = computed<'spinner' | 'download' | 'refresh' | 'downloaded' | undefined>(() => {
    const status = this.status();
    if (this.loading() || status === CoreConstants.DOWNLOADING) {
      return 'spinner';
    }
    if (!this.enabled()) {
      return undefined;
    }
    if (status === CoreConstants.NOT_DOWNLOADED) {
      return 'download';
    }
    if (status === CoreConstants.OUTDATED) {
      return 'refresh';
    }
    if (status === CoreConstants.DOWNLOADED) {
      return this.canTrustDownload() ? 'downloaded' : 'refresh';
    }
    return undefined;
  });

  /** The tap must not also open the row around the button. */
  protected download(event: Event, refresh: boolean): void {
    event.preventDefault();
    event.stopPropagation();
    this.action.emit(refresh);
  }
}
