import { Component } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '@ngx-translate/core';

/** Says that answers can't be saved on the site at the moment. */
@Component({
  selector: 'addon-mod-quiz-connection-error',
  imports: [IonItem, TranslatePipe],
  template: `<ion-item class="ion-text-wrap" lines="none">{{
    'addon.mod_quiz.connectionerror' | translate
  }}</ion-item>`,
})
export class AddonModQuizConnectionErrorComponent {}
