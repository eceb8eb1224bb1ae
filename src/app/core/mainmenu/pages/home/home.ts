import { Component, ElementRef, inject, signal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { bringFocusTo } from '@/components/router-outlet/page-focus';
import type { CoreCoursesDashboardPage } from '@/core/courses/pages/dashboard/dashboard';
import { CoreSites } from '@/singletons/companions';
import { CoreSiteNameComponent } from '../../components/site-name/site-name';

const untilDrawn = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/**
 * The first page of the home tab: the dashboard, unless the site has switched that off. It begins as the bar and the
 * tabs alone, since they can be used before the dashboard's code has arrived.
 */
@Component({
  selector: 'page-core-home',
  imports: [
    CoreDynamicComponent,
    CoreEmptyBoxComponent,
    CoreSiteNameComponent,
    IonContent,
    IonHeader,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    @if (dashboard()) {
      <core-dynamic-component [component]="dashboard()" />
    } @else {
      <ion-header>
        <ion-toolbar>
          <ion-title role="heading" aria-level="1" dir="auto"><core-site-name /></ion-title>
        </ion-toolbar>
      </ion-header>
      <ion-content>
        @if (!hasDashboard) {
          <core-empty-box icon="fa-home" [message]="'core.courses.nocourses' | translate" />
        }
      </ion-content>
    }
  `,
  styles: 'core-dynamic-component { display: contents }',
})
export class CoreHomePage {
  protected readonly hasDashboard = !CoreSites.instance
    .getCurrentSite()
    ?.isFeatureDisabled('CoreMainMenuDelegate_CoreCourses');
  protected readonly dashboard = signal<typeof CoreCoursesDashboardPage | undefined>(undefined);

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly place = viewChild(CoreDynamicComponent);

  constructor() {
    if (this.hasDashboard) {
      void this.loadDashboard();
    }
  }

  ionViewDidEnter(): void {
    this.page()?.ionViewDidEnter();
  }

  ionViewDidLeave(): void {
    this.page()?.ionViewDidLeave();
  }

  private async loadDashboard(): Promise<void> {
    // Once the bar and the tabs are drawn: until then, its code would only hold them up.
    await untilDrawn();
    const { CoreCoursesDashboardPage } = await import('@/core/courses/pages/dashboard/dashboard');
    this.dashboard.set(CoreCoursesDashboardPage);
    // The title that had the focus is gone, and the new one can take it only when it is drawn.
    await untilDrawn();
    bringFocusTo(this.element);
  }

  private page(): CoreCoursesDashboardPage | undefined {
    return this.place()?.instance as CoreCoursesDashboardPage | undefined;
  }
}
