import { Component, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { ProfileFieldBase } from './profile-field-base';

/** How a profile shows a field, whatever its kind. */
@Component({
  selector: 'addon-user-profile-field-value',
  imports: [CoreFormatTextDirective, IonItem, IonLabel],
  template: `
    <ion-item class="ion-text-wrap">
      <ion-label>
        <h2>{{ of().field()?.name }}</h2>
        <core-format-text
          [text]="text()"
          [contextLevel]="of().contextLevel()"
          [contextInstanceId]="of().contextInstanceId()"
          [courseId]="of().courseId()"
        />
      </ion-label>
    </ion-item>
  `,
  styles: `
    core-format-text {
      color: var(--core-muted-text);
      font-size: 0.875rem;
    }
  `,
})
export class ProfileFieldValueComponent {
  readonly of = input.required<ProfileFieldBase<unknown>>();
  readonly text = input<string>();
}
