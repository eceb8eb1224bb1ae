import { Component, OnInit, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { NavController } from '@ionic/angular/nav-controller';
import { CoreInit } from '@/singletons/companions';

/** Shown while the client starts. */
@Component({
  selector: 'page-core-login-init',
  imports: [IonContent, IonSpinner],
  template: '<ion-content><ion-spinner /></ion-content>',
})
export class CoreLoginInitPage implements OnInit {
  private readonly navController = inject(NavController);

  async ngOnInit(): Promise<void> {
    await CoreInit.instance.ready();
    await this.navController.navigateRoot('/login/sites');
  }
}
