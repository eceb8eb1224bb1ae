import { Component, Signal, computed, input, linkedSignal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreExternalContentDirective } from '@/directives/external-content';

export interface AvatarPicture {
  url: string;
  fullname: string;
  isOnline: boolean;
  extraIcon?: string;
  /** Whether it is the way to the profile for everybody, not only a short cut for a finger. */
  isLink: boolean;
  open(event: Event): void;
}

const DEFAULT_PICTURE = 'assets/img/user-avatar.png';

/** What lies inside a round avatar. */
@Component({
  selector: 'core-user-avatar-picture',
  imports: [CoreExternalContentDirective, TranslatePipe],
  templateUrl: 'picture.html',
  styleUrl: 'picture.css',
})
export class UserAvatarPicture {
  readonly avatar = input.required<Signal<AvatarPicture>>();

  protected readonly defaultPicture = DEFAULT_PICTURE;
  protected readonly person = computed(() => this.avatar()());
  /** Empty when there is none, or when it can't be loaded. */
  protected readonly url = linkedSignal(() => this.person().url);
}
