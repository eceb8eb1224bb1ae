/*
 * Drives the rating components and services against a demo site that is set up anew and signed in
 * to before each test. Most tests choose a rating on the page or call the service, switch the
 * network off or let the site's reply fail, then synchronise and compare three things: what the
 * page shows, what still waits in the outbox and what the site has. The tests of conflicts also
 * move the clock, as the site's rating is only compared for entries of a certain age. The last
 * test needs only the function that builds the choices.
 */
import { inputBinding, outputBinding, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { CoreApp, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import {
  CoreRating,
  CoreRatingAggregateComponent,
  CoreRatingOffline,
  CoreRatingRateComponent,
  CoreRatingSync,
} from './index';
import { getRatingChoices } from './services/rating-info';

const FORUM = 2100;
const POST = 17;
const SCALE = 10;
/**
 * Serves as a full set and as a place to search: with `itemSetId` undefined it matches each set of
 * the activity.
 */
const POSTS = { component: 'mod_forum', ratingArea: 'post', contextLevel: 'module', instanceId: FORUM, itemSetId: 3 };

describe('the rating of a post', () => {
  setUpClient();

  let demo: DemoSite;
  let updates: number;
  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
    updates = 0;
  });

  /** The rating, and what all ratings come to. */
  function show(canrate = true): HTMLElement {
    // The user's own rating is 4 and the only one, so the average starts at 4 with a count of 1.
    const item = { itemid: POST, canrate, rating: 4, canviewaggregate: true, aggregatestr: '4', count: 1 };
    const ratingInfo = {
      component: 'mod_forum',
      ratingarea: 'post',
      scales: [{ id: SCALE, max: SCALE }],
      ratings: [item],
    };
    const common = {
      ratingInfo,
      contextLevel: 'module',
      instanceId: FORUM,
      itemId: POST,
      aggregateMethod: 1,
      scaleId: SCALE,
    };
    // A binding takes a function that gives the value, hence a signal around each input.
    const bind = (inputs: object) => Object.entries(inputs).map(([name, value]) => inputBinding(name, signal(value)));
    const fixtures: ComponentFixture<unknown>[] = [
      TestBed.createComponent(CoreRatingRateComponent, {
        bindings: [...bind({ ...common, itemSetId: 3, userId: 4 }), outputBinding('onUpdate', () => updates++)],
      }),
      TestBed.createComponent(CoreRatingAggregateComponent, { bindings: bind(common) }),
    ];
    const page = document.createElement('main');
    page.append(...fixtures.map(({ nativeElement }) => nativeElement as HTMLElement));
    // The page has to be in the document, since `innerText` depends on what is rendered.
    document.body.append(page);
    onTestFinished(() => page.remove());
    return page;
  }

  const chosen = (page: HTMLElement) => page.querySelector('ion-select')?.value;
  async function choose(page: HTMLElement, name: string): Promise<void> {
    // A select that isn't there yet gives undefined, which isn't false either, so this waits for
    // it to appear and to be enabled.
    await eventually(() => expect(page.querySelector('ion-select')?.disabled).toBe(false));
    page.querySelector('ion-select')?.click();
    // The action sheet opens outside the page, so the whole document is searched. Sheets that are
    // already closed are passed over by their class.
    const option = await vi.waitUntil(
      () =>
        [...document.querySelectorAll<HTMLElement>('ion-action-sheet:not(.overlay-hidden) button')].find(
          ({ innerText }) => innerText.trim() === name,
        ),
      { timeout: 10_000 },
    );
    option.click();
  }

  it('counts at once', async () => {
    const page = show();
    await choose(page, '9');
    // The count stays 1 because the 9 replaces the user's own 4.
    await eventually(() => expect(page.innerText).toMatch(/Average rating: 9\s*\(1\)/));
    await eventually(() => expect([chosen(page), updates]).toEqual([9, 1]));
  });

  it('is as before when the site refuses it', async () => {
    await demo.control({
      faults: [
        { kind: 'error', function: 'core_rating_add_rating', error: { errorcode: 'late', message: 'Too late' } },
      ],
    });
    const page = show();
    await choose(page, '9');
    await answerAlert('OK');
    await eventually(() => expect(chosen(page)).toBe(4));
    // A refusal by the site isn't kept for later: no update is reported and nothing waits.
    expect([updates, await CoreRatingOffline.instance.hasRatings(POSTS)]).toEqual([0, false]);
  });

  it('waits for the network, marked, and replaces the one that waited before', async () => {
    CoreApp.instance.setForceOffline(true);
    const page = show();
    await choose(page, '9');
    await eventually(() => expect(page.innerText).toContain('Not sent yet'));
    await choose(page, '7');
    // Each choice counts as an update even though neither has reached the site.
    await eventually(() => expect(updates).toBe(2));
    expect(await CoreRatingOffline.instance.hasRatings({ ...POSTS, itemSetId: undefined })).toBe(true);
    // The ratings wait in set 3, so set 4 has none, while the search without a set above finds
    // them.
    expect(await CoreRatingOffline.instance.hasRatings({ ...POSTS, itemSetId: 4 })).toBe(false);

    CoreApp.instance.setForceOffline(false);
    expect(await CoreRatingSync.instance.syncRatings({ ...POSTS, itemSetId: undefined })).toEqual([]);
    await eventually(() => expect(page.innerText).not.toContain('Not sent yet'));
    // Both choices had the same set and item as their key, so only the 7 was left to send.
    expect(page.innerText).toMatch(/Average rating: 7/);
    expect([chosen(page), await CoreRatingOffline.instance.hasRatings(POSTS)]).toEqual([7, false]);
  });

  // `former` is what the user's rating was before. An empty one means there was none, whereas
  // leaving it out would skip the comparison with the site.
  const rate = (rating: number, former: string) => {
    const change = { itemId: POST, ratedUserId: 1, scaleId: SCALE, aggregateMethod: 1 };
    return CoreRating.instance.addRating(POSTS, { ...change, rating, former, name: String(rating) });
  };
  const readRating = async () =>
    (await CoreRating.instance.getItemRatings({ ...POSTS, itemId: POST, scaleId: SCALE }))[0].rating;
  function anHourLater(): void {
    // Only `Date` is faked, so timers and waiting go on as usual. An hour is well over the 60,000
    // milliseconds within which the site's rating isn't compared.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
    onTestFinished(() => void vi.useRealTimers());
    CoreApp.instance.setForceOffline(false);
  }

  it('takes the place of one by the same person that arrived without an answer', async () => {
    await signIn(demo, 'teacher');
    await demo.control({ faults: [{ kind: 'lost', function: 'core_rating_add_rating', times: 2 }] });
    // False means only that the site hasn't confirmed it: the 5 may have arrived all the same.
    expect(await rate(5, '')).toBe(false);
    CoreApp.instance.setForceOffline(true);
    await rate(9, '');
    anHourLater();
    expect(await CoreRatingSync.instance.syncRatings(POSTS)).toEqual([]);
    // The site's 5 differs from the empty `former` but equals the name of the earlier attempt, so
    // it counts as the user's own and the 9 may replace it.
    expect(await readRating()).toBe('9');
  });

  it('doesn’t replace a later one from another device', async () => {
    await signIn(demo, 'teacher');
    await rate(5, '');
    CoreApp.instance.setForceOffline(true);
    await rate(9, '5');
    anHourLater();
    // Written straight to the site, past the outbox, as another device would do it. The waiting
    // entry knows only 5 as the former rating, so the 7 is a conflict.
    await CoreSites.instance.getCurrentSite()!.write('core_rating_add_rating', {
      contextlevel: 'module',
      instanceid: FORUM,
      component: 'mod_forum',
      ratingarea: 'post',
      itemid: POST,
      scaleid: SCALE,
      rating: 7,
      rateduserid: 1,
      aggregation: 1,
    });
    expect(await CoreRatingSync.instance.syncRatings(POSTS)).toEqual([expect.stringContaining('was changed')]);
    expect(await readRating()).toBe('7');
  });

  it('can be given up when the site doesn’t take it any more', async () => {
    const error = { errorcode: 'late', message: 'Too late' };
    await demo.control({ faults: [{ kind: 'error', function: 'core_rating_add_rating', error, times: 2 }] });
    CoreApp.instance.setForceOffline(true);
    // Without `former` the entry is sent without asking for the site's ratings first.
    const change = { itemId: POST, rating: 9, ratedUserId: 4, scaleId: SCALE, aggregateMethod: 1 };
    expect(await CoreRating.instance.addRating(POSTS, change)).toBe(false);
    CoreApp.instance.setForceOffline(false);
    await CoreRatingSync.instance.syncRatings(POSTS);

    // The user may no longer rate, yet the select has to be usable as long as a refused rating
    // waits.
    const page = show(false);
    await eventually(() => expect(page.innerText).toContain('Too late'));
    await choose(page, 'None');
    await answerAlert('OK');
    await eventually(() => expect(page.innerText).not.toContain('Not sent yet'));
    // Giving up the waiting 9 brings back the 4 that the site sent.
    expect([chosen(page), await CoreRatingOffline.instance.hasRatings(POSTS)]).toEqual([4, false]);
  });

  it('is one of the scale’s words, or a number from the highest to none', () => {
    const words = [{ value: 1, name: 'Good' }];
    const info = {
      component: '',
      ratingarea: '',
      scales: [
        { id: -1, max: 1, items: [{ value: -999, name: 'Rate...' }, ...words] },
        { id: 2, max: 2 },
      ],
    };
    // The entry with -999 stands for no rating and is left out of the choices.
    expect(getRatingChoices(info, -1)).toEqual(words);
    expect(getRatingChoices(info, 2).map(({ name }) => name)).toEqual(['2', '1', '0']);
    // An unknown scale counts as having a maximum of -1, which makes a list of length 0.
    expect(getRatingChoices(info, 3)).toEqual([]);
  });
});
