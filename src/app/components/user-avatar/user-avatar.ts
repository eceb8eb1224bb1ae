import { Directive, ElementRef, OnInit, ViewContainerRef, computed, inject, input, inputBinding } from '@angular/core';
import { canOpenProfile, openUserProfile } from '@/directives/user-link';
import { CoreUtils } from '@/singletons/companions';
import { newestPicture } from './new-pictures';
import { AvatarPicture, UserAvatarPicture } from './picture';
import { CoreUserLike, idOf, isOnline, nameOf, pictureOf } from './user-record';

/**
 * The picture of a person, with the way to their profile: `<ion-avatar core-user-avatar [user]="user" slot="start" />`.
 *
 * A directive, because the avatar is a component itself: the picture is put into it.
 */
@Directive({ selector: '[core-user-avatar]', host: { style: 'position: relative' } })
export class CoreUserAvatarComponent implements OnInit {
  readonly user = input<CoreUserLike | null>();
  /** These four replace what the record says. */
  readonly userId = input<number>();
  readonly profileUrl = input<string | null>();
  readonly fullname = input<string>();
  /** The course in which the person is looked at; empty for none. */
  readonly courseId = input<number | string | null>();
  /** Whether a tap opens the profile. */
  readonly linkProfile = input<boolean | string>(true);
  /** Whether a dot tells that the person is online. */
  readonly checkOnline = input<boolean | string>(false);
  /** The address of a small icon over the picture. */
  readonly extraIcon = input<string | null>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly place = inject(ViewContainerRef);
  private readonly personId = computed(() => this.userId() || idOf(this.user()));
  private readonly opensProfile = computed(
    () => !CoreUtils.instance.isFalseOrZero(this.linkProfile()) && canOpenProfile(this.personId()),
  );
  private readonly picture = computed<AvatarPicture>(() => ({
    url: newestPicture(this.personId(), this.profileUrl() || pictureOf(this.user())),
    fullname: this.fullname() || nameOf(this.user()),
    isOnline: CoreUtils.instance.isTrueOrOne(this.checkOnline()) && isOnline(this.user()),
    extraIcon: this.extraIcon() || undefined,
    // A control inside another one can't be reached with keys or a screen reader.
    isLink: this.opensProfile() && !this.element.closest('ion-item[button], button, a'),
    open: (event) => this.gotoProfile(event),
  }));

  ngOnInit(): void {
    const picture = this.place.createComponent(UserAvatarPicture, {
      bindings: [inputBinding('avatar', () => this.picture)],
    });
    this.element.prepend(picture.location.nativeElement);
  }

  private gotoProfile(event: Event): void {
    if (this.opensProfile()) {
      openUserProfile(event, this.personId(), this.courseId());
    }
  }
}
