/*
 * Shows avatars on a small screen, clicks the first one and checks its picture, its name for
 * screen readers and the profile that it asks for. `show` does the work for the tests: it fills
 * the screen's signals, waits, clicks and hands back what came of it. Navigation is replaced by a
 * spy, so a click leaves only its parameters behind.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { CoreNavigator } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { CoreUserAvatarComponent } from './user-avatar';
import type { CoreUserLike } from './user-record';

/**
 * A data address needs no server, and the name after `#` tells two pictures apart.
 */
const picture = (name: string): string => `data:image/gif;base64,R0lGODlhAQABAAAAACw=#${name}`;

/**
 * The same user stands here twice: once with the inputs under test, and once inside a button,
 * where the avatar must not be a control of its own.
 */
@Component({
  imports: [CoreUserAvatarComponent, IonAvatar],
  template: `<ion-avatar
      core-user-avatar
      checkOnline="true"
      courseId="7"
      [user]="user()"
      [userId]="userId()"
      [profileUrl]="profileUrl()"
      [linkProfile]="link()"
    />
    <button><ion-avatar core-user-avatar [user]="user()" /></button>`,
})
class Screen {
  readonly user = signal<CoreUserLike | undefined>(undefined);
  readonly userId = signal<number | undefined>(undefined);
  readonly profileUrl = signal<string | undefined>(undefined);
  readonly link = signal<boolean | string>(true);
}

describe('The avatar of a person', () => {
  setUpClient();
  afterEach(() => vi.restoreAllMocks());

  // The keys of `inputs` name signals of `Screen`; those left out keep their defaults, such as a
  // link that is on. The click is done before this returns, so `opened` is complete, and empty if
  // nothing was pushed.
  async function show(inputs: Partial<Record<keyof Screen, unknown>>) {
    CoreNavigator.instance.registerPages({ CoreUserProfilePage: 'user/:userId' });
    const push = vi.spyOn(CoreNavigator.instance, 'push').mockResolvedValue(true);
    const screen = TestBed.createComponent(Screen);
    for (const [name, value] of Object.entries(inputs)) {
      (screen.componentInstance[name as keyof Screen] as unknown as { set(value: unknown): void }).set(value);
    }
    await screen.whenStable();
    const element: HTMLElement = screen.nativeElement;
    const image = element.querySelector('ion-avatar img') as HTMLImageElement;
    image.click();
    return {
      element,
      image,
      isOnline: !!element.querySelector('.online'),
      opened: push.mock.calls.map(([, params]) => params),
    };
  }

  // The last value is the id whose profile must open. In the rows with id 99 that id belongs to
  // the record, not the person: `userid` 5 or the separate `userId` 6 wins over it.
  it.each<[string, Partial<Record<keyof Screen, unknown>>, number]>([
    ['a contact', { user: { id: 3, fullname: 'Ada', profileimageurl: picture('a'), isonline: true } }, 3],
    ['the signed-in user', { user: { userid: 4, fullname: 'Ada', userpictureurl: picture('a') } }, 4],
    ['the author of an entry', { user: { id: 99, userid: 5, userfullname: 'Ada', profileimageurl: picture('a') } }, 5],
    ['a sender', { user: { id: 99, fullname: 'Ada' }, userId: 6, profileUrl: picture('a') }, 6],
  ])('shows %s and opens the right profile', async (_, inputs, userId) => {
    const { image, isOnline, opened } = await show(inputs);
    expect(image.src).toBe(picture('a'));
    expect(image.alt).toBe('Picture of Ada');
    // Only the first row, with id 3, has `isonline` set.
    expect(isOnline).toBe(userId === 3);
    // `courseId` stands in the template as a plain attribute, so it arrives as text.
    expect(opened).toEqual([{ userId, courseId: '7' }]);
  });

  it('is a link with a name, but decoration where it leads nowhere and inside of another control', async () => {
    const user = { id: 3, fullname: 'Ada' };
    const linked = await show({ user });
    const inButton = linked.element.querySelector<HTMLImageElement>('button img')!;
    const { image } = await show({ user, link: false });
    // An image without a `tabindex` reports -1, and an empty `alt` makes screen readers pass over
    // it.
    const heard = [linked.image, inButton, image].map(({ role, tabIndex, alt }) => [role, tabIndex, alt]);
    expect(heard).toEqual([
      ['link', 0, 'Picture of Ada'],
      [null, -1, ''],
      [null, -1, ''],
    ]);
  });

  // The text `'false'` must count as false, as a plain attribute would give it.
  it('leads nowhere where the screen says so, and has a face for everybody', async () => {
    const { image, opened } = await show({ user: { id: 3, fullname: 'Ada' }, link: 'false' });
    expect(image.src).toContain('assets/img/user-avatar.png');
    expect(opened).toEqual([]);
  });
});
