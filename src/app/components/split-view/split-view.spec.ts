/*
 * Runs a small app of test pages through the router and checks how a list and the page opened from
 * it behave on wide and narrow screens. `openList` sets the width, registers the page names and
 * goes to the list of forum 7, where each test begins. The rows use the split view's own methods,
 * which open a page in its place for details, while `CoreNavigator` opens pages over the whole
 * list. Results are read from the address, the visible text and the focus, mostly with
 * `eventually`, because transitions end later than the call that starts them.
 */
import { Component, inject, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, Routes } from '@angular/router';
import { IonTitle } from '@ionic/angular/ion-title';
import { NavController } from '@ionic/angular/nav-controller';
import { CoreBackButtonComponent } from '@/components/router-outlet/back-button';
import { CoreRouterOutletComponent } from '@/components/router-outlet/router-outlet';
import { CoreNavigator } from '@/singletons/companions';
import { idParam, numberParam } from '@/singletons/params';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { PAGES_BESIDE_LISTS, splitViewRoute } from './routes';
import { CoreSplitViewComponent } from './split-view';

/**
 * Has to be set before the list is opened, since the page reads it when it is created.
 */
let isWide: boolean;
let heard: string[];

/**
 * The rows push more than they ask `isOpen` about: `tab` and `module` don't count when a row is
 * marked.
 */
@Component({
  selector: 'app-list',
  imports: [CoreSplitViewComponent, IonTitle],
  template: `
    <ion-title>Discussions</ion-title>
    <core-split-view #panes [when]="when">
      @for (id of [1, 2]; track id) {
        <button
          [class.core-split-item-selected]="panes.isOpen('Discussion', { forumId: forumId(), discussionId: id })"
          (click)="panes.push('Discussion', { forumId: forumId(), discussionId: id, tab: 3, module: { id: 5 } })"
        >
          {{ id }}
        </button>
      }
      <button (click)="panes.push('Profile', { userId: 9 })">9</button>
      <button (click)="panes.emptyDetails()">none</button>
      <button (click)="panes.openFirst('Discussion', { forumId: forumId(), discussionId: 1 })">first</button>
    </core-split-view>
  `,
})
class ListPage {
  readonly forumId = input.required({ transform: idParam });
  readonly tab = input<string>();
  /**
   * Media queries that hold on every screen or on none, so the size of the test window doesn't
   * matter.
   */
  protected readonly when = isWide ? 'all' : 'not all';
}

@Component({
  selector: 'app-discussion',
  imports: [CoreBackButtonComponent, IonTitle],
  template:
    '<ion-back-button /><ion-title>Discussion</ion-title>{{ forumId() }}/{{ discussionId() }}/{{ panes?.isOn() }}',
})
class DiscussionPage {
  readonly forumId = input.required({ transform: idParam });
  readonly discussionId = input.required({ transform: idParam });
  /**
   * Also there on a narrow screen, where `isOn` is false: the page still belongs to the split
   * view, though it covers the list.
   */
  protected readonly panes = inject(CoreSplitViewComponent, { optional: true });
  /** Those of an earlier test may still be going. */
  private readonly heard = heard;

  ionViewDidEnter(): void {
    this.heard.push(`${this.discussionId()} shown`);
  }

  ionViewDidLeave(): void {
    this.heard.push(`${this.discussionId()} covered`);
  }
}

@Component({ selector: 'app-profile', template: 'user {{ userId() }} of {{ forumId() }}' })
class ProfilePage {
  readonly userId = input.required({ transform: idParam });
  /**
   * Beside the list the page gets the forum of the list, which gives "user 9 of 7". Opened by
   * itself it has none in its address, so this can't be required.
   */
  readonly forumId = input(undefined, { transform: numberParam });
}

@Component({ selector: 'app-start', template: 'start' })
class StartPage {}

@Component({
  selector: 'app-menu',
  imports: [CoreRouterOutletComponent],
  template: '<ion-router-outlet tabs="true" />',
})
class MenuPage {}

/**
 * Used twice: as the pages of each tab and as those that can open beside a list. That is why the
 * profile can appear in both places, while the discussion is named as a detail of its list only.
 */
const registered: Routes = [
  splitViewRoute({ path: 'forum/:forumId', component: ListPage }, [
    { path: 'discussion/:discussionId', component: DiscussionPage },
  ]),
  { path: 'user/:userId', component: ProfilePage },
];

describe('a list with the page that is opened from it', () => {
  setUpClient(
    ...providePages([
      {
        path: '',
        component: MenuPage,
        children: ['home', 'more'].map((path) => ({
          path,
          children: [{ path: '', component: StartPage }, ...registered],
        })),
      },
    ]),
    { provide: PAGES_BESIDE_LISTS, useValue: registered },
  );

  const url = (): string => TestBed.inject(Router).url;
  const element = (selector: string) => document.querySelector<HTMLElement>(selector);
  // `innerText` leaves out what is hidden. Covered pages stay in the document, so `textContent`
  // would find them too.
  const isVisible = (text: string): boolean => document.body.innerText.includes(text);
  // Compares the whole text, so "1" finds only that row. Where there is no such button, nothing
  // happens.
  const press = (text: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent.trim() === text)?.click();

  async function openList(wide: boolean): Promise<void> {
    isWide = wide;
    // A new array and not an emptied one: pages of an earlier test keep writing to theirs.
    heard = [];
    CoreNavigator.instance.registerPages({
      Forum: 'forum/:forumId',
      Discussion: 'forum/:forumId/discussion/:discussionId',
      Profile: 'user/:userId',
    });
    // The list is pushed over this page, so there is something to go back to from it.
    await openPages('/more');
    await CoreNavigator.instance.push('Forum', { forumId: 7, tab: 'a' });
  }

  it('shows both on a wide screen, one detail in place of the other, and marks its row', async () => {
    await openList(true);
    await eventually(() => expect(isVisible('Choose')).toBe(true));
    await eventually(() => expect(document.activeElement?.textContent).toBe('Discussions'));
    press('1');
    await eventually(() => expect(isVisible('7/1/true')).toBe(true));
    // The ids fill the path and `tab` follows as a parameter of its part. The object in `module`
    // is not in the address.
    expect(url()).toBe('/more/forum/7;tab=a/discussion/1;tab=3');
    press('2');
    await eventually(() => expect(isVisible('7/2/true')).toBe(true));
    // The replaced page may stay a moment longer than the new one takes to appear.
    await eventually(() => expect(document.querySelectorAll('app-discussion')).toHaveLength(1));
    expect(element('.core-split-item-selected')?.textContent.trim()).toBe('2');

    press('9');
    await eventually(() => expect(isVisible('user 9 of 7')).toBe(true));
    // The profile is open beside the list, but no row stands for it.
    expect(element('.core-split-item-selected')).toBe(null);
    press('none');
    await eventually(() => expect(element('app-profile')).toBe(null));
    expect(url()).toBe('/more/forum/7;tab=a');
    // The page below the list is still there.
    await TestBed.inject(NavController).pop();
    expect([url(), !!element('app-list')]).toEqual(['/more', true]);
  });

  it('closes a page to its list, whatever stood there before', async () => {
    await openList(true);
    for (const id of ['1', '2']) {
      press(id);
      await eventually(() => expect(isVisible(`7/${id}/true`)).toBe(true));
    }
    // Leads to the list and not to discussion 1, which was open before: details replace each other
    // and leave no trail.
    await CoreNavigator.instance.back();
    expect(url()).toBe('/more/forum/7;tab=a');
    await eventually(() => expect(element('app-discussion')).toBe(null));

    // Opens the row that was just closed as well as another one, since a closed page must not keep
    // its row from opening again.
    for (const id of ['1', '1', '2', '2']) {
      press(id);
      await eventually(() => expect(isVisible(`7/${id}/true`)).toBe(true));
      await CoreNavigator.instance.back();
      await eventually(() => expect(element('app-discussion')).toBe(null));
    }

    press('2');
    await eventually(() => expect(isVisible('7/2/true')).toBe(true));
    // Pushed with the navigator and not with the split view, so it covers the list and the
    // discussion.
    await CoreNavigator.instance.push('Profile', { userId: 9 });
    await TestBed.inject(NavController).pop();
    await eventually(() => expect(isVisible('7/2/true')).toBe(true));
    // After the return from the profile, going back still closes the discussion to its list.
    await CoreNavigator.instance.back();
    expect(url()).toBe('/more/forum/7;tab=a');
  });

  it('opens the first of a list only where nothing is open, or about to be', async () => {
    await openList(true);
    press('2');
    // Pressed while discussion 2 is still on its way, which has to count as open already.
    press('first');
    await eventually(() => expect(isVisible('7/2/true')).toBe(true));
    press('first');
    await CoreNavigator.instance.push('Profile', { userId: 9 });
    // Here the profile is already there and covers the list; opening a detail now would take the
    // user away from it.
    press('first');
    // That nothing happens can only be checked when no navigation is left that could still change
    // the address.
    await CoreNavigator.instance.settled();
    expect(url()).toBe('/more/user/9');
    await CoreNavigator.instance.back();
    expect(url()).toBe('/more/forum/7;tab=a/discussion/2;tab=3');
    press('none');
    // Not waited for after emptying: the place is free as soon as that was asked for, so the first
    // one opens.
    press('first');
    await eventually(() => expect(isVisible('7/1/true')).toBe(true));
  });

  it('lets another page cover both, and tells the one beside the list', async () => {
    await openList(true);
    press('1');
    await eventually(() => expect(heard).toEqual(['1 shown']));
    await CoreNavigator.instance.push('Profile', { userId: 9 });
    expect(url()).toBe('/more/user/9');
    // The profile covers the whole split view, and the page inside has to hear of it although its
    // own outlet has not changed.
    await eventually(() => expect(heard).toEqual(['1 shown', '1 covered']));
    await CoreNavigator.instance.back();
    await eventually(() => expect(heard).toEqual(['1 shown', '1 covered', '1 shown']));
    expect(isVisible('7/1/true')).toBe(true);
  });

  it('shows one after the other on a narrow screen, with a way back to the list', async () => {
    await openList(false);
    press('2');
    await eventually(() => expect(isVisible('7/2/false')).toBe(true));
    // The button belongs to the list, which is now covered.
    expect(isVisible('none')).toBe(false);
    await CoreNavigator.instance.back();
    await eventually(() => expect(isVisible('none')).toBe(true));
    expect(url()).toBe('/more/forum/7;tab=a');

    // Whoever follows a link to a page has not seen its list.
    press('1');
    await eventually(() => expect(isVisible('7/1/false')).toBe(true));
    await CoreNavigator.instance.push('Discussion', { forumId: 8, discussionId: 2 });
    expect(url()).toBe('/more/forum/8/discussion/2');
    await eventually(() => expect(isVisible('8/2/false')).toBe(true));
    // The list of forum 8 was never opened; it is derived from the address of the discussion. The
    // id is a string for the same reason.
    expect(CoreNavigator.instance.getPageBelow()).toMatchObject({ name: 'Forum', params: { forumId: '8' } });
    // Covered pages have back buttons too. Of those on pages that aren't hidden, the last belongs
    // to the page on top.
    const buttons = document.querySelectorAll<HTMLElement>('.ion-page:not(.ion-page-hidden) ion-back-button');
    [...buttons].at(-1)?.click();
    // The button goes where the user came from, discussion 1 of forum 7, and not to the list of
    // forum 8.
    await eventually(() => expect(isVisible('7/1/false')).toBe(true));
  });

  // `there` is the text of what has the focus once the discussion is open: the row itself on a
  // wide screen, the title of the page on a narrow one.
  it.each([
    { wide: true, there: '2', when: 'keeps the focus in the list while it is there' },
    {
      wide: false,
      there: 'Discussion',
      when: 'takes the focus to the page over it, and back to the row when that goes',
    },
  ])('$when', async ({ wide, there }) => {
    const focused = (): string | undefined => document.activeElement?.textContent.trim();
    await openList(wide);
    // Until then it isn't on the screen.
    await eventually(() => expect(element('app-list.ion-page')).toBeTruthy());
    // The selector finds the second button, row 2. It is focused by hand because a click from a
    // script doesn't move the focus.
    element('app-list button + button')?.focus();
    press('2');
    await eventually(() => expect(heard).toEqual(['2 shown']));
    await eventually(() => expect(focused()).toBe(there));
    await CoreNavigator.instance.back();
    // The same end for both: on the wide screen the focus never had to leave the row, on the
    // narrow one it has to be brought back.
    await eventually(() => expect(focused()).toBe('2'));
  });

  it('takes the focus when a dialog closes and what opened it is gone', async () => {
    await openList(false);
    press('2');
    const focused = (): string | undefined => document.activeElement?.textContent.trim();
    await eventually(() => expect(focused()).toBe('Discussion'));
    // Leaves nothing focused, as when the element that opened a dialog is gone. The event sent
    // next is the one Ionic sends when its loading overlay has closed.
    (document.activeElement as HTMLElement).blur();
    document.dispatchEvent(new Event('ionLoadingDidDismiss'));
    await eventually(() => expect(focused()).toBe('Discussion'));
  });
});
