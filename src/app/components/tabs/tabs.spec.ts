/*
 * Renders tabs in a small host and checks the bar, the contents on screen and the reported
 * changes. The host's signals drive the tabs; `shown` and `select` wait until Angular has settled
 * before they read or click, so a test may set signals and go straight on. The page hangs in the
 * real document, because focus, heights and scrolling need a browser's layout. Arrows that follow
 * a resize or a scroll come later, and are awaited with `eventually`.
 */
import { Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreTabComponent } from './tab';
import { CoreTabsComponent } from './tabs';

/**
 * Tabs are tracked by title, so a title that stays in the list keeps its component, and with it
 * the selection. `changes` holds what `ionChange` reports, which leaves out the first selection.
 */
@Component({
  selector: 'app-host',
  imports: [CoreTabComponent, CoreTabsComponent],
  template: `
    <core-tabs [selectedIndex]="first()" [moreToCome]="moreToCome()" (ionChange)="changes.push($event.title() ?? '')">
      @for (tab of tabs(); track tab) {
        <core-tab [title]="tab" [show]="!hidden().includes(tab)" [opensPage]="pages().includes(tab)">
          <ng-template>Contents of {{ tab }}</ng-template>
        </core-tab>
      }
    </core-tabs>
  `,
})
class Host {
  readonly tabs = signal(['Forum', 'Files', 'People']);
  readonly hidden = signal<string[]>([]);
  readonly pages = signal<string[]>([]);
  readonly first = signal(0);
  readonly moreToCome = signal(false);
  readonly changes: string[] = [];
}

describe('the tabs of a page', () => {
  setUpClient();

  let fixture: ComponentFixture<Host>;
  let page: HTMLElement;
  beforeEach(async () => {
    fixture = TestBed.createComponent(Host);
    page = fixture.nativeElement;
    document.body.append(page);
    onTestFinished(() => page.remove());
  });

  /** The titles in the bar with the selected one marked, and what is on screen. */
  async function shown(): Promise<[string, string]> {
    await fixture.whenStable();
    const bar = [...page.querySelectorAll('[role="tab"]')].map(
      (tab) => tab.textContent.trim() + (tab.ariaSelected === 'true' ? '*' : ''),
    );
    // A tab selected earlier keeps its contents in the DOM under `display: none`; `innerText`
    // leaves them out, where `textContent` would give both.
    return [bar.join(' '), page.querySelector<HTMLElement>('.core-tabs-content-container')!.innerText.trim()];
  }

  async function select(title: string): Promise<void> {
    await fixture.whenStable();
    [...page.querySelectorAll<HTMLElement>('[role="tab"]')].find((tab) => tab.innerText.includes(title))?.click();
  }

  it('keep the selected one when another comes or goes before it, and each can be opened then', async () => {
    await select('Files');
    expect(await shown()).toEqual(['Forum Files* People', 'Contents of Files']);

    // `Files` moves from place 1 to 0. The selection holds the component, not the place, so it
    // survives.
    fixture.componentInstance.tabs.set(['Files', 'People']);
    expect(await shown()).toEqual(['Files* People', 'Contents of Files']);
    await select('People');
    expect(await shown()).toEqual(['Files People*', 'Contents of People']);

    fixture.componentInstance.tabs.set(['News', 'Files', 'People']);
    expect(await shown()).toEqual(['News Files People*', 'Contents of People']);
    await select('Files');
    expect(await shown()).toEqual(['News Files* People', 'Contents of Files']);
    // Three clicks, three entries: tabs that come or go before the selected one add none.
    expect(fixture.componentInstance.changes).toEqual(['Files', 'People', 'Files']);
  });

  it('count hidden ones, and show another when the selected one is hidden', async () => {
    fixture.componentInstance.hidden.set(['Forum']);
    // Places count hidden tabs too: 2 is `People`, although only two tabs are shown.
    fixture.componentInstance.first.set(2);
    expect(await shown()).toEqual(['Files People*', 'Contents of People']);

    // The wanted place 2 is hidden now, so the first shown tab takes over.
    fixture.componentInstance.hidden.set(['People']);
    expect(await shown()).toEqual(['Forum* Files', 'Contents of Forum']);

    fixture.componentInstance.hidden.set(['People', 'Files']);
    await fixture.whenStable();
    const height = () => page.querySelector<HTMLElement>('.core-tabs-bar')!.offsetHeight;
    expect(height()).toBe(0);

    // What stands below doesn't move when they come.
    fixture.componentInstance.moreToCome.set(true);
    await fixture.whenStable();
    const kept = height();
    fixture.componentInstance.hidden.set([]);
    await shown();
    // The kept height must be above zero, or two equal heights would prove nothing.
    expect([kept > 0, height()]).toEqual([true, kept]);
  });

  it.each([
    ['ltr', 'ArrowRight', 'ArrowLeft'],
    ['rtl', 'ArrowLeft', 'ArrowRight'],
  ])('are reached by arrow keys, also behind those that open pages (%s)', async (direction, onwards, back) => {
    page.dir = direction;
    fixture.componentInstance.pages.set(['Files', 'People']);
    await fixture.whenStable();
    page.querySelector<HTMLElement>('[role="tab"]')?.focus();
    // Keys go to whatever has the focus, so the steps add up: from place 0 to 1, 2, 1, then 2 by
    // `End` and 0 by `Home`.
    const reached = [onwards, onwards, back, 'End', 'Home'].map((key) => {
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
      return document.activeElement?.textContent.trim();
    });
    expect(reached).toEqual(['Files', 'People', 'Files', 'People', 'Forum']);
    // Walking over tabs that open pages moves the focus but not the selection.
    expect(await shown()).toEqual(['Forum* Files People', 'Contents of Forum']);
  });

  it.each(['ltr', 'rtl'])('are never cut: a bar that is too short for them moves (%s)', async (direction) => {
    page.dir = direction;
    page.style.width = '320px';
    const arrows = (): boolean[] =>
      [...page.querySelectorAll('.arrow')].map((arrow) => getComputedStyle(arrow).visibility === 'visible');
    const isWhole = (title: string): boolean => {
      const tab = [...page.querySelectorAll('[role="tab"]')].find(({ textContent }) => textContent.includes(title))!;
      const box = tab.getBoundingClientRect();
      const bar = page.querySelector('.core-tabs-bar')!.getBoundingClientRect();
      // The text must fit into its tab and the tab into the bar, with one pixel to spare for
      // fractional sizes.
      return tab.scrollWidth <= tab.clientWidth && box.left >= bar.left - 1 && box.right <= bar.right + 1;
    };
    await eventually(() => expect(page.querySelector('[role="tab"]')?.clientWidth).toBeGreaterThan(0));
    expect([arrows(), isWhole('Forum'), isWhole('People')]).toEqual([[false, false], true, true]);

    fixture.componentInstance.tabs.set(['Forum', 'Teilnehmerinnen und Teilnehmer', 'Kompetenzen']);
    // The way back comes first, then the way on, in both directions of writing.
    await eventually(() => expect(arrows()).toEqual([false, true]));
    expect([isWhole('Forum'), isWhole('Kompetenzen')]).toEqual([true, false]);

    await select('Kompetenzen');
    await eventually(() => expect(arrows()).toEqual([true, false]));
    expect(isWhole('Kompetenzen')).toBe(true);
  });
});
