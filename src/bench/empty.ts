/*
 * Starts a bare Ionic app that has one empty page, two tabs and a database of a single table. The
 * database work comes first and is awaited at the top level of the module, so Angular starts only
 * after the worker has opened the database and answered both statements. The router then picks
 * between the page alone and the page inside the tabs.
 */
import { Component, provideBrowserGlobalErrorListeners } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonTabBar } from '@ionic/angular/ion-tab-bar';
import { IonTabButton } from '@ionic/angular/ion-tab-button';
import { IonTabs } from '@ionic/angular/ion-tabs';
import { provideIonicAngular } from '@ionic/angular/provide';
import { browserDatabases } from '@/core/emulator/database/databases';

@Component({ selector: 'app-empty', imports: [IonContent], template: '<ion-content><h1>Empty</h1></ion-content>' })
class EmptyPage {}

@Component({
  selector: 'app-tabs',
  imports: [IonIcon, IonTabBar, IonTabButton, IonTabs],
  template: `
    <ion-tabs>
      <ion-tab-bar slot="bottom">
        <ion-tab-button tab="one"><ion-icon name="home" /></ion-tab-button>
        <ion-tab-button tab="two"><ion-icon name="menu" /></ion-tab-button>
      </ion-tab-bar>
    </ion-tabs>
  `,
})
class EmptyTabs {}

@Component({
  selector: 'app-root',
  imports: [IonApp, IonRouterOutlet],
  template: '<ion-app><ion-router-outlet /></ion-app>',
})
class EmptyApp {}

// The same framework with nothing in it but what any app has that remembers something: what the client's own start is
// measured against.
await browserDatabases.call({ type: 'open', db: 'empty' });
// The table has to be there before it is read. IF NOT EXISTS lets a later start pass over the same
// database, and an empty result is fine, as nobody uses the rows.
for (const sql of ['CREATE TABLE IF NOT EXISTS remembered (text TEXT)', 'SELECT * FROM remembered LIMIT 1']) {
  await browserDatabases.call({ type: 'run', db: 'empty', sql });
}

// The router takes the first route that matches, so '**' has to stay last in both lists. For
// example, tabs/two has no route of its own and is redirected to tabs/one.
void bootstrapApplication(EmptyApp, {
  providers: [
    provideBrowserGlobalErrorListeners(),
    provideIonicAngular({ mode: 'md' }),
    provideRouter([
      {
        path: 'tabs',
        component: EmptyTabs,
        children: [
          { path: 'one', component: EmptyPage },
          { path: '**', redirectTo: 'one' },
        ],
      },
      { path: '**', component: EmptyPage },
    ]),
  ],
});
