import { Component } from '@angular/core';
import { defineCustomElement } from '@ionic/core/components/ion-back-button.js';
import { IonBackButton } from './framework';

defineCustomElement();

/** The way back, for our own outlet. */
@Component({
  // eslint-disable-next-line @angular-eslint/component-selector
  selector: 'ion-back-button',
  template: '<ng-content />',
})
export class CoreBackButtonComponent extends IonBackButton {}
