import { provideHttpClient, withXhr } from '@angular/common/http';
import { ApplicationRef, DoBootstrap, Injector, NgModule, inject } from '@angular/core';
import { BrowserModule } from '@angular/platform-browser';
import { RouteReuseStrategy, RouterModule } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { provideIonicAngular } from '@ionic/angular/provide';
import { setSingletonsInjector } from '@/singletons/singleton';
import { AppComponent } from './app.component';
import { CORE_SERVICES } from './core-services';

@NgModule({
  imports: [
    BrowserModule,
    RouterModule.forRoot([], { bindToComponentInputs: true, canceledNavigationResolution: 'computed' }),
  ],
  providers: [
    CORE_SERVICES,
    provideIonicAngular({ mode: 'md', useSetInputAPI: true, hardwareBackButton: true }),
    provideHttpClient(withXhr()),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
  ],
})
export class AppModule implements DoBootstrap {
  constructor() {
    setSingletonsInjector(inject(Injector));
  }

  ngDoBootstrap(application: ApplicationRef): void {
    application.bootstrap(AppComponent);
  }
}
