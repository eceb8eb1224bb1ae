import { Component, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFallbackImageDirective } from '@/directives/fallback-image';
import { CoreLinkDirective } from '@/directives/link';
import type { CoreTagFeedItem } from '../../services/feed';

/** Rows with a picture, a heading and some lines, each with the way to what it is about. */
@Component({
  selector: 'core-tag-feed',
  imports: [CoreExternalContentDirective, CoreFallbackImageDirective, CoreLinkDirective, IonAvatar, IonItem, IonLabel],
  templateUrl: 'feed.html',
})
export class CoreTagFeedComponent {
  readonly items = input<readonly CoreTagFeedItem[]>([]);
}
