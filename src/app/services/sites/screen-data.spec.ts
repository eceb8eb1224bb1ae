/*
 * Checks how a screen's data behaves over time: when the page is left and entered again, when the
 * network returns, and when choices overlap. The first two cases open a real page whose loaders
 * read the variables below at each question, so a case changes what the site says by assigning
 * them. The third case has no page: it holds the site's promises itself and settles them in the
 * order it needs.
 */
import { Component } from '@angular/core';
import { NavController } from '@ionic/angular/nav-controller';
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { CoreError } from '@/classes/errors';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { ReadingStrategy } from './reading-strategy';
import { CoreScreenData } from './screen-data';
import { CoreScreenList } from './screen-list';

let weather: () => string;
let pinned: string[];
let asked: number[];

@Component({ selector: 'app-harbour', template: '{{ weather.data() }}; {{ pinned.items().join(" ") }}' })
class HarbourPage {
  protected readonly weather = new CoreScreenData(async () => weather(), 'core.error');
  protected readonly pinned = new CoreScreenList(
    async (number) => {
      asked.push(number);
      // With five items, page 1 is the slice from 2 to 4, and 5 > 4 leaves more to load.
      return { items: pinned.slice(number * 2, number * 2 + 2), canLoadMore: pinned.length > number * 2 + 2 };
    },
    'core.error',
    (item) => item,
  );

  constructor() {
    void this.weather.open();
    // `loadMore` takes its page number from what `open` has shown: started earlier, it would ask
    // for page 0 again.
    void this.pinned.open().then(() => this.pinned.loadMore(() => undefined));
  }
}

@Component({ selector: 'app-sea', template: 'Waves' })
class SeaPage {}

describe('a screen that is looked at again', () => {
  setUpClient(
    ...providePages([
      { path: 'harbour', component: HarbourPage },
      { path: 'sea', component: SeaPage },
    ]),
  );

  async function goAway(meanwhile: () => void): Promise<void> {
    await TestBed.inject(NavController).navigateForward('/sea', { animated: false });
    await expect.element(page.getByText('Waves')).toBeVisible();
    meanwhile();
    // Emptied before the return, so that it holds just the pages read because of it.
    asked = [];
    await TestBed.inject(NavController).pop();
  }

  it('shows what has changed, in as many pages as before, and stays as it is when nobody can tell', async () => {
    [weather, pinned, asked] = [() => 'Calm', ['rope', 'buoy', 'net', 'oar', 'sail'], []];
    await openPages('/harbour');
    await expect.element(page.getByText('Calm; rope buoy net oar')).toBeVisible();

    await goAway(() => (weather = () => 'Storm'));
    await expect.element(page.getByText('Storm; rope buoy net oar')).toBeVisible();
    // The first page is as it was, so the second isn't read again.
    await eventually(() => expect(asked).toEqual([0]));

    await goAway(() => {
      pinned = ['lamp', ...pinned];
      weather = () => {
        throw new CoreError('The mast is down');
      };
    });
    // Page 0 is now lamp and rope, so both shown pages are read anew; oar has moved on to page 2,
    // which isn't shown. The weather's failure leaves Storm in place.
    await expect.element(page.getByText('Storm; lamp rope buoy net')).toBeVisible();
    expect(document.querySelector('ion-alert')).toBe(null);
  });

  it('says no longer that it could not be loaded when the network is back', async () => {
    weather = () => {
      throw new CoreError('No network');
    };
    [pinned, asked] = [['rope'], []];
    await openPages('/harbour');
    await expect.element(page.getByText('; rope')).toBeVisible();
    weather = () => 'Calm';
    // A failed first load counts as ended too, so `lookAgain` does ask once more.
    window.dispatchEvent(new Event('online'));
    await expect.element(page.getByText('Calm; rope')).toBeVisible();
  });

  it('shows nothing under the name of something else, and returns to what is there when the rest fails', async () => {
    const answers: PromiseWithResolvers<string>[] = [];
    const known: string[] = [];
    const screen = TestBed.runInInjectionContext(
      () =>
        new CoreScreenData<string, { group: number }>(
          async ({ readingStrategy }) => {
            if (readingStrategy !== ReadingStrategy.OnlyCache) {
              // `push` returns the new length, so one less is the index of the promise just added:
              // `answers` keeps the order of the questions.
              return answers[answers.push(Promise.withResolvers()) - 1].promise;
            }
            if (!known.length) {
              throw new CoreError('Never read');
            }
            return known[0];
          },
          'core.error',
          () => ({ group: 1 }),
        ),
    );
    screen.show('One');
    const [second, third] = [screen.choose({ group: 2 }), screen.choose({ group: 3 })];
    expect([screen.wanted(), screen.isPending()]).toEqual([{ group: 3 }, true]);
    await eventually(() => expect(answers).toHaveLength(2));
    // Two comes first but belongs to a question that is no longer the latest, so it is dropped;
    // `second` ends along with `third`.
    answers[0].resolve('Two');
    answers[1].resolve('Three');
    await Promise.all([second, third]);
    expect([screen.data(), screen.wanted(), screen.isPending()]).toEqual(['Three', { group: 3 }, false]);

    const fourth = screen.choose({ group: 4 });
    // The phone was locked meanwhile: that it is looked at again doesn't hide the failure.
    void screen.lookAgain();
    await eventually(() => expect(answers).toHaveLength(4));
    // The later, quiet question is the one that counts. It still opens a dialog because choice 4
    // is pending, and then the choice falls back to 3.
    answers.slice(2).forEach(({ reject }) => reject(new CoreError('The tide took it')));
    await fourth;
    expect([screen.data(), screen.wanted(), screen.isPending()]).toEqual(['Three', { group: 3 }, false]);
    await expect.element(page.getByText('The tide took it')).toBeVisible();

    // What the device knows of the choice is there at once.
    known.push('Five, as of yesterday');
    const fifth = screen.choose({ group: 5 });
    // The device's answer settles the choice while the site's promise is still open.
    await eventually(() => expect([screen.data(), screen.isPending()]).toEqual([known[0], false]));
    answers[4].resolve('Five');
    await fifth;
    expect([screen.data(), screen.wanted()]).toEqual(['Five', { group: 5 }]);
  });
});
