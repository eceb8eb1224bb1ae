/*
 * Runs the wiki screens, the outbox and the map of letters in a browser against a demo site whose
 * faults and other users the cases control. Apart from the one about letters, each case begins
 * with open, which fills the shared demo and wiki that the helpers read. A case then acts through
 * the screens or the services and usually compares the result with what the site holds. Many cases
 * are about one promise: a text is neither lost nor sent twice when the network, an answer or
 * another author gets in the way.
 */
import { page } from 'vitest/browser';
import { CoreContentLinks } from '@/core/content-links/services/delegate';
import { moduleRoute } from '@/core/courses/frame/module-route';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreCourseModulePrefetch } from '@/core/courses/services/module-prefetch-delegate';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { indexScreen } from './handlers';
import { constructMap } from './pages/map/letters';
import { AddonModWiki } from './services/wiki';
import { AddonModWikiOffline, pageChange } from './services/wiki-offline';
import type { AddonModWikiRecord } from './services/wiki-records';
import { AddonModWikiSync } from './services/wiki-sync';
import { AddonModWikiModule } from './wiki.module';

const COURSE = 20;
const LOG_BOOK = 2120;
const BOATS = 2121;
/**
 * The owner of pages in a wiki with a single part: no group and no user.
 */
const ALL = { groupid: 0, userid: 0 };

describe('a wiki', () => {
  const editPage = {
    path: 'wiki-edit/:cmId',
    loadComponent: async () => (await import('./pages/edit/edit')).AddonModWikiEditPage,
  };
  // The routes stand below home here, which is why the addresses in the cases begin with /home.
  setUpClient(
    withFeatures(AddonModWikiModule),
    ...providePages([{ path: 'home', children: [editPage, moduleRoute('wiki/:cmId', indexScreen)] }]),
  );

  let demo: DemoSite;
  let wiki: AddonModWikiRecord;

  // Has to come first in a case: a new demo site and a new session keep the pages of one case out
  // of the next. The wiki can only be read after signing in.
  async function open(cmId = LOG_BOOK, username?: string): Promise<void> {
    demo = demoSite();
    await signIn(demo, username);
    wiki = await AddonModWiki.instance.getWiki(COURSE, cmId);
  }

  const titlesOnSite = async (owner = ALL): Promise<string[]> => {
    // Without this a stored list could answer, and the case would prove nothing about the site.
    const options = { readingStrategy: ReadingStrategy.OnlyNetwork };
    return (await AddonModWiki.instance.getPages(wiki, owner, options)).map(({ title }) => title);
  };
  // Finds the page by its exact title in the list, then reads its text from the network. A title
  // that isn't in the list ends the case with an error, as found is undefined then.
  const textOf = async (title: string): Promise<string> => {
    const found = (await AddonModWiki.instance.getPages(wiki, ALL)).find((one) => one.title === title);
    const options = { cmId: wiki.coursemodule, readingStrategy: ReadingStrategy.OnlyNetwork };
    return (await AddonModWiki.instance.getPage(found!.id!, options)).cachedcontent;
  };
  // Goes through the outbox as the form does. Gives false when the page still waits on the device
  // and true when the site has taken it.
  const write = (title: string, content = '<p>One oar.</p>') =>
    AddonModWikiSync.instance.save(
      pageChange({ wikiId: wiki.id, cmId: wiki.coursemodule, courseId: COURSE, ...ALL, title, content }),
    );

  /** As a tap on a link does in the whole app. */
  async function follow(name: string): Promise<void> {
    // The address is read from the element itself, so the link has to be drawn first. Its first
    // action is run directly instead of a click, and a link without an action makes the case fail.
    const link = page.getByRole('link', { name });
    await expect.element(link).toBeVisible();
    const [{ action }] = await CoreContentLinks.instance.getActionsFor((link.element() as HTMLAnchorElement).href);
    await action();
  }

  it('leads to its pages, and to those that nobody has written yet', async () => {
    await open();
    await openPages(`/home/wiki/${LOG_BOOK};courseId=${COURSE}`);
    // Nobody has written this page, so the link leads to the form. It brings the title along, and
    // only the content has to be filled in.
    await follow('Things we lost');
    await page.getByRole('textbox', { name: 'Content' }).fill('One oar.');
    await page.getByRole('button', { name: 'Save' }).click();
    // The form has none.
    await expect.element(page.getByRole('button', { name: 'More options' })).toBeVisible();
    await expect.element(page.getByRole('heading', { name: 'Things we lost' })).toBeVisible();
    await expect.element(page.getByText('One oar.')).toBeVisible();
    expect(await titlesOnSite()).toContain('Things we lost');
  });

  it('takes pages that were written without a network once, and lets nobody write one title twice', async () => {
    await open();
    await openPages(`/home/wiki/${LOG_BOOK};courseId=${COURSE}`);
    await expect.element(page.getByRole('link', { name: 'Watches' })).toBeVisible();
    CoreApp.instance.setForceOffline(true);
    expect(await write('Knots')).toBe(false);
    await openPages(`/home/wiki/${LOG_BOOK};courseId=${COURSE};pageTitle=Knots`);
    await expect.element(page.getByText('Not sent yet')).toBeVisible();
    // The page Knots exists only on the device at this point. The form has to refuse the title all
    // the same, so it can't look at the site's list alone.
    await openPages(`/home/wiki-edit/${LOG_BOOK};courseId=${COURSE};isOther=1`);
    await page.getByRole('textbox', { name: 'Title' }).fill('Knots');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect.element(page.getByText(/already a page with this title/)).toBeVisible();

    CoreApp.instance.setForceOffline(false);
    // The site stores the page, but the device never hears of it.
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_wiki_new_page' }] });
    // This run may fail because of the lost answer, so its error is ignored. The next one has to
    // end without an error, leave a single Knots on the site and empty the outbox.
    await ignoreErrors(AddonModWikiSync.instance.syncAll());
    await AddonModWikiSync.instance.syncAll();
    expect((await titlesOnSite()).filter((title) => title === 'Knots')).toHaveLength(1);
    expect(await AddonModWikiOffline.instance.hasPages(wiki.id)).toBe(false);
  });

  it('keeps a page whose title somebody else took meanwhile, until its author finds another one', async () => {
    await open();
    await openPages(`/home/wiki/${LOG_BOOK};courseId=${COURSE}`);
    await follow('Things we lost');
    const save = page.getByRole('button', { name: 'Save' });
    await page.getByRole('textbox', { name: 'Content' }).fill('One oar.');
    // Somebody takes the title while the form is open. The text has to differ: the synchronisation
    // compares title and words, and with the same words it would take this page for its own that
    // had arrived.
    await AddonModWiki.instance.addPage({ wikiId: wiki.id, ...ALL, title: 'Things we lost', content: 'Two oars.' });
    // Offline, the page goes to the outbox first, and the conflict only shows when it is sent.
    CoreApp.instance.setForceOffline(true);
    await save.click();
    await expect.element(page.getByText('Not sent yet')).toBeVisible();

    CoreApp.instance.setForceOffline(false);
    await AddonModWikiSync.instance.syncAll();
    await expect.element(page.getByText(/exists already|already exists/)).toBeVisible();
    await expect.element(page.getByText('One oar.')).toBeVisible();
    // The refused page is still on the device, so its author can open it again and give it a free
    // title. Both texts then stand on the site, each under its own title.
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    await page.getByRole('textbox', { name: 'Title' }).fill('What we lost');
    await save.click();
    await expect.element(page.getByRole('heading', { name: 'What we lost' })).toBeVisible();
    expect(await textOf('What we lost')).toContain('One oar.');
    expect(await textOf('Things we lost')).toContain('Two oars.');
  });

  it('shows both texts when somebody else has changed a page meanwhile, and its author decides', async () => {
    // Has to happen before the form opens, or its interval would be a real one. Only intervals are
    // faked: the waiting in the checks needs the real timeouts.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    await open();
    await openPages(`/home/wiki/${LOG_BOOK};courseId=${COURSE};pageTitle=engine`);
    await expect.element(page.getByText('Ask Daniel first.')).toBeVisible();
    await page.getByRole('button', { name: 'More options' }).click();
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    const content = page.getByRole('textbox', { name: 'Content' });
    await expect.element(content).toHaveTextContent('Ask Daniel first.');
    await content.fill('Ask me first.');
    await demo.control({ wiki: { username: 'omar', page: 'engine', content: '<p>Ask Omar first.</p>' } });
    // Leaps over the time after which the open form asks the site again, and so learns of Omar's
    // change.
    await vi.advanceTimersByTimeAsync(10_000);
    await expect.element(page.getByText('Ask Omar first.')).toBeVisible();
    // It may stand far below what the author is looking at.
    await page.getByRole('button', { name: 'Save' }).click();
    await answerAlert('OK');
    await expect.element(content).toHaveTextContent('Ask me first.');
    // The first Save only warns: the site still has Omar's text, and the author's own stays in the
    // form. The second Save, after the warning, replaces it.
    expect(await textOf('engine')).toContain('Ask Omar');

    await page.getByRole('button', { name: 'Save' }).click();
    await expect.element(page.getByRole('heading', { name: 'engine', exact: true })).toBeVisible();
    expect(await textOf('engine')).toContain('Ask me');
  });

  it('never shows its author their own words as those of somebody else, when only the answer got lost', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    await open();
    const { id } = (await AddonModWiki.instance.getPages(wiki, ALL)).find(({ title }) => title === 'engine')!;
    await openPages(`/home/wiki-edit/${LOG_BOOK};courseId=${COURSE};pageId=${id}`);
    const content = page.getByRole('textbox', { name: 'Content' });
    const save = page.getByRole('button', { name: 'Save' });
    await content.fill('Ask me first.');
    // The site takes the text but its answer gets lost, and a later request for the page is
    // refused as well. So the form can't find out at once that its own save has raised the
    // version.
    await demo.control({
      faults: [
        { kind: 'lost', function: 'mod_wiki_edit_page' },
        { kind: 'refuse', function: 'mod_wiki_get_page_for_editing', skip: 1 },
      ],
    });
    await save.click();
    await answerAlert('OK');
    // The recorded requests are cleared together with the faults, so that the count below starts
    // at zero and holds only what the form asks in the next ten seconds.
    await demo.control({ clearFaults: true, clearRequests: true });
    await vi.advanceTimersByTimeAsync(10_000);
    const asked = async () => (await demo.requests()).flatMap(({ functions }) => functions.map(({ name }) => name));
    // Waits until the form has asked. Checked earlier, the absence of another version would prove
    // nothing, as it isn't there before the form has looked.
    await eventually(async () => expect(await asked()).toHaveLength(2));
    await expect.element(page.getByText('Version on the site')).not.toBeInTheDocument();
    await content.fill('Ask us first.');
    await save.click();
    await expect.element(content).not.toBeInTheDocument();
    expect(await textOf('engine')).toContain('Ask us');
  });

  it('shows what others have written since a draft was begun, before that replaces it', async () => {
    await open();
    const { id } = (await AddonModWiki.instance.getPages(wiki, ALL)).find(({ title }) => title === 'engine')!;
    const form = `/home/wiki-edit/${LOG_BOOK};courseId=${COURSE};pageId=${id}`;
    const content = page.getByRole('textbox', { name: 'Content' });
    const yesterday = await openPages(form);
    await content.fill('Ask me first.');
    // Closing the form without saving leaves the text as a draft. Omar's change comes after that,
    // so the draft rests on an older version when the form opens again.
    yesterday.destroy();
    await demo.control({ wiki: { username: 'omar', page: 'engine', content: '<p>Ask Omar first.</p>' } });

    await openPages(form);
    await page.getByRole('button', { name: 'Show it' }).click();
    await expect.element(content).toHaveTextContent('Ask me first.');
    await expect.element(page.getByText('Ask Omar first.')).toBeVisible();
    // As with an open form, the first Save only warns, and the site keeps Omar's text.
    await page.getByRole('button', { name: 'Save' }).click();
    await answerAlert('OK');
    expect(await textOf('engine')).toContain('Ask Omar');
  });

  it('lets two people write in two sections of a page', async () => {
    await open();
    const text = '<h3>One</h3><p>a</p><h3>Two</h3><p>b</p>';
    await write('Sections', text);
    const { id } = (await AddonModWiki.instance.getPages(wiki, ALL)).find(({ title }) => title === 'Sections')!;
    await openPages(`/home/wiki-edit/${LOG_BOOK};courseId=${COURSE};pageId=${id};section=Two`);
    const content = page.getByRole('textbox', { name: 'Content' });
    // The field holds the heading and the paragraph of the section, and their texts stand together
    // without a space: Two and b give Twob.
    await expect.element(content).toHaveTextContent('Twob');
    // Replaces the first a only, which is the paragraph below One, so Omar's version differs from
    // the stored one in the other section alone.
    await demo.control({ wiki: { username: 'omar', page: 'Sections', content: text.replace('a', 'A') } });
    await content.fill('B');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect.element(content).not.toBeInTheDocument();
    // Omar's A has to be there still, followed by the author's B: saving a section must not bring
    // back the old text of the others. The s flag lets the dot match line breaks too.
    await eventually(async () => expect(await textOf('Sections')).toMatch(/<p>A<\/p>.*B/s));
  });

  it('knows its own page with headings again, also when it was written anew while nobody knew whether it had arrived', async () => {
    await open();
    // The answer to the new page gets lost, and the list in which the device would look for it is
    // refused. It can't tell whether the page arrived, so it keeps the entry.
    await demo.control({
      faults: [
        { kind: 'lost', function: 'mod_wiki_new_page' },
        { kind: 'refuse', function: 'mod_wiki_get_subwiki_pages', skip: 1, times: 2 },
      ],
    });
    // The headings matter: the site adds a table of contents and links for editing to such a page,
    // and the comparison has to leave them out to know the text again.
    expect(await write('Knots', '<h3>One</h3><p>a</p><h3>Two</h3><p>b</p>')).toBe(false);
    const form = await openPages(`/home/wiki-edit/${LOG_BOOK};courseId=${COURSE};pageTitle=Knots;isStored=1`);
    await expect.element(page.getByRole('textbox', { name: 'Content' })).toBeVisible();
    // With another title there would be two pages.
    await expect.element(page.getByRole('textbox', { name: 'Title' })).not.toBeInTheDocument();
    form.destroy();
    await demo.control({ clearFaults: true });
    // The new text is not the one that the site has. The synchronisation has to find the page by
    // the former text and change it, because adding the title a second time would be refused.
    expect(await write('Knots', '<h3>One</h3><p>c</p>')).toBe(true);
    expect(await textOf('Knots')).toContain('<p>c</p>');
  });

  it('lets nobody write in a page while somebody else does', async () => {
    await open();
    await demo.control({ wiki: { username: 'omar', page: 'engine', locked: true } });
    const { id } = (await AddonModWiki.instance.getPages(wiki, ALL)).find(({ title }) => title === 'engine')!;
    await openPages(`/home/wiki-edit/${LOG_BOOK};courseId=${COURSE};pageId=${id}`);
    await expect.element(page.getByText(/Somebody else is editing/)).toBeVisible();
  });

  it('of groups shows the part that one chooses', async () => {
    // This wiki has a part for each group, and the teacher may choose among them.
    await open(BOATS, 'teacher');
    await openPages(`/home/wiki/${BOATS};courseId=${COURSE}`);
    await expect.element(page.getByText(/faster than the red one/)).toBeVisible();
    await page.getByRole('button', { name: 'Choose whose pages to read' }).click();
    await page.getByRole('button', { name: 'Red boat' }).click();
    // The red boat has no page yet. This text shows that the screen went over to the chosen part
    // and didn't keep the pages of the former one.
    await expect.element(page.getByText('Nothing is written here yet.')).toBeVisible();
  });

  it('is there without a network once it was downloaded, with the ways between its pages', async () => {
    await open();
    await CoreCourseModulePrefetch.instance.downloadModule(
      await CoreCourse.instance.getModule(LOG_BOOK, COURSE),
      COURSE,
    );
    // Who downloads it has the course open.
    await Promise.all([CoreCourses.instance.getUserCourses(), CoreCourse.instance.getSections(COURSE)]);
    await demo.control({ faults: [{ kind: 'refuse', times: 0 }] });
    // What appears from here on comes from the device.
    CoreApp.instance.setForceOffline(true);
    await openPages(`/home/wiki/${LOG_BOOK};courseId=${COURSE}`);
    // The picture shows that the download also fetched the files that pages embed, not just their
    // texts.
    await expect.element(page.getByRole('img', { name: 'The pier at low tide' })).toBeVisible();
    await follow('Watches');
    await expect.element(page.getByText(/Wake the next one with/)).toBeVisible();
  });

  // Case doesn't matter for a letter, and avocado joins the A of apple although Banana stands
  // between them. In the second list an empty title gets an empty label, the crab stays whole
  // although it takes two code units, and a leading space counts as a letter. The groups keep the
  // order in which their letters first appear.
  it.each([
    [
      ['apple', 'Banana', 'avocado'],
      ['A: apple avocado', 'B: Banana'],
    ],
    [
      ['', '🦀 crabs', ' Zoo'],
      [': ', '🦀: 🦀 crabs', ' :  Zoo'],
    ],
  ])('lists %j by letters', (titles, letters) => {
    const map = constructMap(titles.map((title) => ({ title })));
    expect(map.map(({ label, pages }) => `${label}: ${pages.map(({ title }) => title).join(' ')}`)).toEqual(letters);
  });
});
