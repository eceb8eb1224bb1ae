/*
 * Tests that buttons declared deep in a page end up in its header bar, and that a menu among them
 * closes correctly. `Host` is a page with a header, a part that waits for data and a button that
 * comes later; `Activity` is a nested part with a context menu. The tests go through `open`, which
 * first renders the page while it is still waiting and then lets the data arrive, so that
 * placement is tried under the harder order.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreContextMenuComponent } from '../context-menu/context-menu';
import { CoreContextMenuItemComponent } from '../context-menu/context-menu-item';
import { CoreLoadingComponent } from '../loading/loading';
import { CorePageHeaderComponent } from '../page-header/page-header';
import { CoreNavbarButtonsComponent } from './navbar-buttons';

@Component({
  selector: 'app-activity',
  imports: [CoreContextMenuComponent, CoreContextMenuItemComponent, CoreNavbarButtonsComponent],
  template: `
    <core-navbar-buttons>
      <core-context-menu>
        <core-context-menu-item content="Refresh" [closeOnClick]="false" (action)="done = $event" />
      </core-context-menu>
    </core-navbar-buttons>
  `,
})
class Activity {
  /**
   * What the menu item hands over with its action; calling it closes the menu. With `closeOnClick`
   * off the click alone leaves the menu open, so the test decides when the work ends.
   */
  done?: () => void;
}

@Component({
  selector: 'app-host',
  imports: [Activity, CoreLoadingComponent, CoreNavbarButtonsComponent, CorePageHeaderComponent],
  template: `
    <ion-header pageTitle="Forum" />
    <core-loading [hideUntil]="loaded()">
      <core-navbar-buttons><button>Filter</button></core-navbar-buttons>
      <app-activity />
    </core-loading>
    @if (searchable()) {
      <core-navbar-buttons><button>Search</button></core-navbar-buttons>
    }
  `,
})
class Host {
  readonly loaded = signal(false);
  /**
   * Off at first, so the Search button is created after the others have been placed.
   */
  readonly searchable = signal(false);
}

describe('buttons of a part of a page', () => {
  setUpClient();

  async function open() {
    const fixture = TestBed.createComponent(Host);
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    fixture.componentInstance.loaded.set(true);
    await fixture.whenStable();
    const activity = fixture.debugElement.query(({ name }) => name === 'app-activity').componentInstance;
    // Hides and shows the waiting part again, letting the page settle after each step. Without the
    // wait in between, both changes would fall together and the part would not be seen to go away.
    const reload = async (): Promise<void> => {
      fixture.componentInstance.loaded.set(false);
      await fixture.whenStable();
      fixture.componentInstance.loaded.set(true);
      await fixture.whenStable();
    };
    const bar: HTMLElement = fixture.nativeElement.querySelector('ion-toolbar');
    return { bar, activity, host: fixture.componentInstance, reload };
  }

  it('stand in the header bar, also when that part had to wait for its data, and when it is loaded again', async () => {
    const { bar, reload } = await open();
    // Counts inside the bar alone, so a button left in the page is missed here. The two are the
    // menu's button and Filter; a leftover after reloading would make it more than two.
    const shown = (): number => bar.querySelectorAll('core-context-menu ion-button, button').length;
    expect(shown()).toBe(2);
    await reload();
    expect(shown()).toBe(2);
  });

  it('that come later stand before the menu', async () => {
    const { bar, host } = await open();
    host.searchable.set(true);
    const buttons = () => [...bar.querySelectorAll('core-context-menu ion-button, button')];
    await eventually(() => expect(buttons()).toHaveLength(3));
    // The list is in document order, so index 0 is the foremost button of the three: the one added
    // last was put in front of those already there.
    expect(buttons()[0].textContent).toBe('Search');
  });

  it('work that ends late closes its own menu, not the one that was opened since', async () => {
    const { bar, activity } = await open();
    const popovers = (): NodeListOf<HTMLIonPopoverElement> => document.querySelectorAll('ion-popover');
    const openMenu = async (): Promise<HTMLIonPopoverElement> => {
      // Listening starts before the click, so that the event can't pass unnoticed.
      const presented = new Promise((resolve) =>
        document.addEventListener('ionPopoverDidPresent', resolve, { once: true }),
      );
      bar.querySelector<HTMLElement>('core-context-menu ion-button')?.click();
      await presented;
      return popovers()[0];
    };

    const first = await openMenu();
    first.querySelector<HTMLElement>('core-context-menu-popover ion-item')?.click();
    // Kept aside, since the click in the second menu overwrites `activity.done`.
    const firstDone = activity.done;
    await first.dismiss();
    // The first popover has to be out of the document, or `popovers()[0]` would give it again in
    // place of the second.
    await eventually(() => expect(popovers()).toHaveLength(0));

    const second = await openMenu();
    const dismissed = vi.fn();
    second.addEventListener('willDismiss', dismissed);
    firstDone?.();
    // That something does not happen can't be awaited: the pause gives a wrong dismissal time to
    // show itself before the check.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(dismissed).not.toHaveBeenCalled();
    // The counterpart: the callback of the second menu does close it, so the check above did not
    // pass merely because such callbacks do nothing.
    second.querySelector<HTMLElement>('core-context-menu-popover ion-item')?.click();
    activity.done?.();
    await eventually(() => expect(popovers()).toHaveLength(0));
  });
});
