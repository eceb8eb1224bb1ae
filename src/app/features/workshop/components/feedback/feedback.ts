/*
 * Renders feedback text together with the avatar and name of whoever gave it, when that person is
 * known. The content stands once in an ng-template and is placed either inside a card or bare.
 * hasText comes first in both branches, so without text nothing appears, not even the person.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, booleanAttribute, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreUserProfile } from '@/features/user';
import { AddonModWorkshopHelper } from '../../services/workshop-helper';

/** What a teacher says to an author or a reviewer. Nothing where that is empty. */
@Component({
  selector: 'addon-mod-workshop-feedback',
  imports: [
    CoreFormatTextDirective,
    CoreUserAvatarComponent,
    IonAvatar,
    IonCard,
    IonItem,
    IonLabel,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  template: `
    @if (hasText() && card()) {
      <ion-card><ng-container [ngTemplateOutlet]="feedback" /></ion-card>
    } @else if (hasText()) {
      <ng-container [ngTemplateOutlet]="feedback" />
    }
    <ng-template #feedback>
      <ion-item lines="none">
        @if (by(); as person) {
          <ion-avatar slot="start" core-user-avatar [user]="person" [userId]="person.id" [courseId]="courseId()" />
        }
        <ion-label class="ion-text-wrap">
          @if (by()?.fullname; as name) {
            <h2>{{ 'addon.mod_workshop.feedbackby' | translate: { $a: name } }}</h2>
          }
          <core-format-text
            contextLevel="module"
            [text]="text()"
            [contextInstanceId]="cmId()"
            [courseId]="courseId()"
          />
        </ion-label>
      </ion-item>
    </ng-template>
  `,
})
export class AddonModWorkshopFeedbackComponent {
  /**
   * Without a person the text stands alone. A person with an empty full name keeps the avatar but
   * gets no heading.
   */
  readonly by = input<CoreUserProfile>();
  /** HTML */
  readonly text = input<string>();
  /**
   * Passed on as the context instance at level "module", so it has to be the course module's
   * number and not the workshop's.
   */
  readonly cmId = input.required<number>();
  readonly courseId = input.required<number>();
  /** It stands by itself. */
  readonly card = input(false, { transform: booleanAttribute });

  /**
   * The text may be undefined or HTML, so the helper decides what counts as empty.
   */
  protected readonly hasText = computed(() => AddonModWorkshopHelper.instance.hasText(this.text()));
}
