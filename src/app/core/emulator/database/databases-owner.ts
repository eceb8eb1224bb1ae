import { ApplicationRef, Injectable, computed, createComponent, effect, inject } from '@angular/core';
import { CoreInitDelegate, CoreInitHandler } from '@/services/init';
import { CoreApp } from '@/singletons/companions';
import { browserDatabases } from './databases';

/**
 * The first step of the start in a browser. All others work on what is stored (one empties the folder of temporary
 * files), so they wait until this tab has the databases. The user is told when that needs a decision.
 */
@Injectable({ providedIn: 'root' })
export class CoreDatabasesOwner implements CoreInitHandler {
  readonly name = 'CoreDatabases';
  readonly priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 600;
  readonly blocking = true;

  private readonly application = inject(ApplicationRef);
  private readonly inTrouble = computed(
    () => ['elsewhere', 'taken', 'failed', 'full'].includes(browserDatabases.state()) || !browserDatabases.lasting(),
  );

  constructor() {
    const watch = effect(() => {
      if (this.inTrouble()) {
        watch.destroy();
        void this.showNotice();
      }
    });
    effect(() => {
      if (browserDatabases.state() === 'taken') {
        // What this tab was sending the other one sends too, and by now it may have something newer.
        CoreApp.instance.setForceOffline(true);
      }
    });
  }

  load(): Promise<void> {
    return browserDatabases.ready();
  }

  private async showNotice(): Promise<void> {
    const { CoreDatabasesNoticeComponent } = await import('./databases-notice');
    const notice = createComponent(CoreDatabasesNoticeComponent, { environmentInjector: this.application.injector });
    document.body.append(notice.location.nativeElement);
    this.application.attachView(notice.hostView);
  }
}
