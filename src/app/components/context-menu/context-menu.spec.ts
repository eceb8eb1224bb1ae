/*
 * Opens a context menu from its button and reads the labels in the order shown. They are looked
 * for in the whole document, because the popover doesn't stand inside the menu's own element.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreContextMenuComponent } from './context-menu';
import { CoreContextMenuItemComponent } from './context-menu-item';

@Component({
  selector: 'app-host',
  imports: [CoreContextMenuComponent, CoreContextMenuItemComponent],
  template: `
    <core-context-menu>
      <core-context-menu-item content="Storage" />
      <core-context-menu-item content="Refresh" [priority]="200" />
      <core-context-menu-item content="Secret" [priority]="300" [hidden]="true" />
      <core-context-menu-item content="Open in browser" [priority]="900" />
      <core-context-menu-item content="Blog" [priority]="200" />
    </core-context-menu>
  `,
})
class Host {}

describe('a context menu', () => {
  setUpClient();

  // Priorities 900, 200, 200 and the default 0 give the expected order; "Refresh" stays before
  // "Blog" because sorting is stable. "Secret" has 300 but is hidden, so it is left out.
  it('shows its entries by their priority, and equal ones as they stand in the page', async () => {
    const fixture = TestBed.createComponent(Host);
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    fixture.nativeElement.querySelector('ion-button').click();

    // The popover's code is imported only on the click, so the entries appear some time later.
    await eventually(() =>
      expect(
        [...document.querySelectorAll('core-context-menu-popover ion-label')].map((entry) => entry.textContent.trim()),
      ).toEqual(['Open in browser', 'Refresh', 'Blog', 'Storage']),
    );
  });
});
