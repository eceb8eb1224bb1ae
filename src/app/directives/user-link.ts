import { Directive, input } from '@angular/core';
import { CoreNavigator } from '@/singletons/companions';

/** Opens the profile of a person when the element is tapped. */
@Directive({ selector: '[core-user-link]', host: { '(click)': 'openProfile($event)' } })
export class CoreUserLinkDirective {
  readonly userId = input<number>();
  /** The course in which the person is looked at; empty for none. */
  readonly courseId = input<number | string | null>();

  protected openProfile(event: Event): void {
    openUserProfile(event, this.userId(), this.courseId());
  }
}

/** One tap opens one screen: it is passed on only where it leads to no profile. */
export function openUserProfile(event: Event, userId?: number, courseId?: number | string | null): void {
  if (canOpenProfile(userId)) {
    event.preventDefault();
    event.stopPropagation();
    void CoreNavigator.instance.push('CoreUserProfilePage', { userId, courseId: courseId || undefined });
  }
}

export function canOpenProfile(userId?: number): boolean {
  return !!userId && CoreNavigator.instance.hasPage('CoreUserProfilePage');
}
