/*
 * Tests tags against a demo site: reading the areas of a tag, paging through one area, opening
 * tags from links and from the cloud, and parsing the feed markup. Before each test a new demo
 * site is made and its admin signed in, so recorded requests and injected faults start afresh. The
 * paging and cloud tests create real components and wait with eventually, because their content
 * arrives asynchronously.
 */
import { TestBed } from '@angular/core/testing';
import { CoreContentLinksDelegate } from '@/core/content-links/services/delegate';
import { parseFeed } from '@/core/tag/services/feed';
import { CoreTagAreaDelegate, feedTagArea } from '@/core/tag/services/tag-area-delegate';
import { CoreNavigator } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreTagIndexAreaPage } from './pages/index-area/index-area';
import { CoreTagSearchPage } from './pages/search/search';
import { CoreTag } from './services/tag';
import { CoreTagModule } from './tag.module';

describe('tags', () => {
  setUpClient(withFeatures(CoreTagModule));

  let demo: DemoSite;
  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo, 'admin');
  });
  // The spy on push sits on a shared instance and would otherwise remain for later tests.
  afterEach(() => vi.restoreAllMocks());

  it('lead to areas; those that nobody here can show have no items, and an unknown tag has no areas', async () => {
    const areas = await CoreTag.instance.getTagIndexPerArea({ tagName: 'rock pools' });
    // Component and item type together form the key, since one component can have several areas,
    // as core has with course and user.
    const shown = new Map(areas.map(({ component, itemType, items }) => [`${component}/${itemType}`, items]));
    expect(shown.get('core/course')?.[0]).toMatchObject({ courseName: expect.stringMatching(/./) });
    // At least one area must come without items, or the case of an area that can't be shown would
    // go untested.
    expect([...shown.values()]).toContain(undefined);
    // The site answers an unknown tag with the error notagsfound, which the service turns into an
    // empty list.
    expect(await CoreTag.instance.getTagIndexPerArea({ tagName: 'nothing' })).toEqual([]);
  });

  it('list what has them page by page, and ask for the same page again after a failure', async () => {
    // This has to come before the reading, because the content is parsed as part of it; without a
    // handler for people, their items would be missing.
    TestBed.inject(CoreTagAreaDelegate).registerHandler(feedTagArea('core', 'user'));
    // The site draws people in its own way; here they only need to be counted.
    const areas = await CoreTag.instance.getTagIndexPerArea({ tagName: 'photography' });
    const area = areas.find(({ itemType }) => itemType === 'user')!;
    // The rest of the test needs a second page, so the demo data must have enough people with this
    // tag.
    expect(area.canLoadMore).toBe(true);

    const fixture = TestBed.createComponent(CoreTagIndexAreaPage);
    const inputs = { tagName: 'photography', areaId: area.id, componentName: 'core', itemType: 'user' };
    Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    // Looks the button up anew on each call, as the component may have drawn another one since.
    const button = () =>
      eventually(() => {
        const found = fixture.nativeElement.querySelector('core-infinite-loading ion-button');
        expect(found).not.toBeNull();
        return found as HTMLElement;
      });
    // Gives the page number of each recorded index request in order. Calls to other functions
    // yield an empty array, which flatMap drops.
    const pages = async () =>
      (await demo.requests()).flatMap(({ functions }) =>
        functions.flatMap(({ name, args }) =>
          name === 'core_tag_get_tagindex_per_area'
            ? [Number((args as { tagindex: { page?: string } }).tagindex.page ?? 0)]
            : [],
        ),
      );
    // The first page must have arrived before the record is cleared, or its request could take the
    // fault meant for the next one.
    await button();

    await demo.control({
      clearRequests: true,
      faults: [{ kind: 'error', function: 'core_tag_get_tagindex_per_area' }],
    });
    (await button()).click();
    await answerAlert('OK');
    await eventually(async () => expect((await button()).innerText).toBe('Try again'));
    (await button()).click();
    // The first 1 is the request that failed, the second its repetition. A page counter that moved
    // on despite the failure would give 1 and 2.
    await eventually(async () => expect(await pages()).toEqual([1, 1]));
  });

  it('open from their links, also from the cloud of a search', async () => {
    // The mocked push records the call without navigating, so the parameters can be compared
    // alone.
    const push = vi.spyOn(CoreNavigator.instance, 'push').mockResolvedValue(true);
    const links = TestBed.inject(CoreContentLinksDelegate);
    const [action] = await links.getActionsFor(`${demo.url}/tag/index.php?tc=1&tag=rock%20pools&from=5`);
    await action.action();
    const expected = { tagName: 'rock pools', collectionId: 1 };
    // The address gives tc=1 as collectionId 1, from=5 as fromContextId 5, and the encoded space
    // in the tag is decoded.
    expect(push.mock.calls[0]).toMatchObject(['CoreTagIndexPage', { ...expected, fromContextId: 5 }]);

    const fixture = TestBed.createComponent(CoreTagSearchPage);
    fixture.componentRef.setInput('query', 'rock');
    const buttons = await eventually(() => {
      const found = fixture.nativeElement.querySelectorAll('.cloud button');
      expect(found).toHaveLength(1);
      return found as NodeListOf<HTMLElement>;
    });
    buttons[0].click();
    // The link in the cloud isn't expected to carry a context, so only name and collection are
    // compared; toMatchObject lets further keys pass.
    expect(push.mock.calls[1]).toMatchObject(['CoreTagIndexPage', expected]);
  });

  it('have rows with a picture or an icon, a heading and some lines', () => {
    const row = (image: string) =>
      `<li class="media"><div class="itemimage">${image}</div><div class="media-body"><div><a href="/p?id=1">Limpets &amp; co</a></div><div>By Ada</div><div> </div></div></li>`;
    const picture = row('<img class="userpicture" src="/a.png">');
    // The class of the picture decides between avatar and icon. The entity in the heading is
    // decoded, and the last line, which holds only a space, is left out of the details.
    expect(parseFeed(`<ul class="tag_feed">${picture}${row('<img class="icon" src="/i.svg">')}</ul>`)).toEqual([
      { url: '/p?id=1', heading: 'Limpets & co', details: ['By Ada'], avatarUrl: '/a.png', iconUrl: undefined },
      { url: '/p?id=1', heading: 'Limpets & co', details: ['By Ada'], avatarUrl: undefined, iconUrl: '/i.svg' },
    ]);
  });
});
