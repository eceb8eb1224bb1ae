/*
 * Runs the glossary's services and pages against a demo site that can be told to lose, refuse or
 * delay the answers to chosen functions. The tests cover listing, reading from a download, sending
 * entries that waited on the device, and the drafts of the form. Each starts with a new demo site,
 * a signed-in user and a freshly read glossary, which the helpers share. Waiting entries are told
 * apart by their creation time, 5 unless a test says otherwise, and the form opens a stored one by
 * that same number.
 */
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreApp, CoreFile, CoreSites } from '@/singletons/companions';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually, found } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonModGlossaryEditPage } from './pages/edit/edit';
import { AddonModGlossaryEntryPage } from './pages/entry/entry';
import { AddonModGlossary, AddonModGlossaryQuestion } from './services/glossary';
import { downloadGlossary } from './services/glossary-download';
import { AddonModGlossaryOffline, GLOSSARY_OUTBOX, entryChange } from './services/glossary-offline';
import type { AddonModGlossaryRecord } from './services/glossary-records';
import { AddonModGlossarySync } from './services/glossary-sync';

const COURSE = 20;
const WORDS = 2130;
const ADD = 'mod_glossary_add_entry';

describe('a glossary', () => {
  setUpClient();

  let demo: DemoSite;
  let glossary: AddonModGlossaryRecord;

  // The order matters: the glossary is read through the current site, which exists once somebody
  // has signed in.
  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
    glossary = await AddonModGlossary.instance.getGlossary(COURSE, WORDS);
  });

  // The aliases carry a line break and stray spaces on purpose; a later test searches for one of
  // them.
  const written = (concept: string, timecreated = 5) => ({
    glossaryId: glossary.id,
    cmId: WORDS,
    courseId: COURSE,
    timecreated,
    concept,
    definition: '<p>It <b>floats</b>.</p>',
    options: { categories: [], aliases: 'Dinghy\n Tender ' },
  });

  const list = async (question: AddonModGlossaryQuestion) => {
    const all = [];
    // The count starts at 1 so that the first page is asked for in any case; its answer then gives
    // the real count. With 3 pages the loop reads 0, 1 and 2.
    for (let page = 0, count = 1; page < count; page++) {
      const { entries, pageCount } = await AddonModGlossary.instance.getEntries(glossary, question, page);
      all.push(...entries);
      count = pageCount;
    }
    return all;
  };

  /** Fresh from the site. */
  const find = async (search: string) => {
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    return list({ search });
  };

  it('lists by category also what has none, at the end', async () => {
    const entries = await list({ mode: 'cat' });
    // These two have no category, so they come after the entries that have one.
    expect(entries.slice(-2).map(({ concept }) => concept)).toEqual(['😀 Crew mood', 'Éclairage']);
    // Once in each of its two categories.
    expect(entries.filter(({ concept }) => concept === 'Tide pool')).toHaveLength(2);
  });

  it('shows on pulling down what was corrected since, also where a link has opened an entry', async () => {
    const [{ id, concept }] = await list({ mode: 'letter' });
    const fixture = TestBed.createComponent(AddonModGlossaryEntryPage);
    fixture.componentRef.setInput('entryId', id);
    // The entry has to be on the screen before the pull, or the request of the first load could
    // pass for that of the refresh.
    await found(() => fixture.nativeElement.textContent.includes(concept));
    const refresher = fixture.nativeElement.querySelector('ion-refresher');
    // Forgets the requests so far, so that the one found below comes from the refresh.
    await demo.control({ clearRequests: true });
    refresher.dispatchEvent(new CustomEvent('ionRefresh'));
    await eventually(async () =>
      expect((await demo.requests()).flatMap(({ functions }) => functions)).toContainEqual(
        expect.objectContaining({ name: 'mod_glossary_get_entry_by_id' }),
      ),
    );
  });

  it('once downloaded it can be browsed, searched and read in all ways without a network', async () => {
    const siteId = CoreSites.instance.getCurrentSiteId();
    const modes = ['letter', 'cat', 'newest', 'updated', 'author'] as const;
    const questions: AddonModGlossaryQuestion[] = [...modes.map((mode) => ({ mode })), { search: 'half moon' }];
    // Keeps the order of the questions: index 4 is the list by author and index 5 the search.
    const ids = () => Promise.all(questions.map(async (question) => (await list(question)).map(({ id }) => id)));
    const online = await ids();

    // Clears what the online round left in the cache, so that the offline round has to live on the
    // download.
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    await CoreSites.instance.getCurrentSite()!.deleteComponentFromCache('mod_glossary', WORDS);
    const files = await downloadGlossary(WORDS, COURSE, { siteId, readingStrategy: ReadingStrategy.OnlyNetwork });
    // A file may come without a name; the last part of its address then stands in for it.
    expect(files.map(({ filename, fileurl }) => filename ?? fileurl?.split('/').pop())).toEqual([
      'pool.png',
      'Who lives here.pdf',
    ]);
    CoreApp.instance.setForceOffline(true);
    const offline = await ids();
    // The site sorts people by their last name, which it doesn't tell.
    offline[4].sort();
    // Both lists by author are sorted by id, so for them just the same entries count. The other
    // five answers must also agree in their order.
    online[4].sort();
    expect(offline).toEqual(online);
    // As from a link, which doesn't know the course.
    const { entry } = await AddonModGlossary.instance.getEntry(online[5][0], {});
    // The search was for other words than this name, so the hit was not made by the name.
    expect(entry.concept).toBe('Neap tide');
  });

  it('gets an entry once, with its files, also when the answer of the site was lost', async () => {
    CoreApp.instance.setForceOffline(true);
    const file = await CoreFile.instance.writeFile('tmp/boat.txt', 'A boat');
    // False means that the site doesn't have the entry yet and that it waits on the device.
    expect(await AddonModGlossarySync.instance.save(entryChange(written('Rowing <boat>'), [file]))).toBe(false);
    CoreApp.instance.setForceOffline(false);
    // The site takes the entry, but its answer never arrives, so the app can't tell whether it was
    // added.
    await demo.control({ faults: [{ kind: 'lost', function: ADD }] });
    // This run may fail over the lost answer, which is expected. The next one has to notice that
    // the entry is there and must not add it a second time.
    await AddonModGlossarySync.instance.syncAll().catch(() => undefined);
    await AddonModGlossarySync.instance.syncAll();

    expect(await AddonModGlossaryOffline.instance.getEntries(glossary.id)).toEqual([]);
    const [entry, ...more] = await find('rowing');
    expect(more).toEqual([]);
    // The name was typed as plain text and comes back from the site escaped.
    expect(entry).toMatchObject({ concept: 'Rowing &lt;boat&gt;', attachments: [{ filename: 'boat.txt' }] });
    // The alias leads to the very same entry, so the aliases arrived too.
    expect(await find('tender')).toEqual([entry]);
  });

  it('knows its own entry again when that is saved once more before anybody knows that it has arrived', async () => {
    // After the lost answer the app would look for the entry on the site. Refusing that look-up as
    // well leaves it not knowing, so the save below gives false.
    const faults = [
      { kind: 'lost', function: ADD },
      { kind: 'refuse', function: 'mod_glossary_get_entries_by_date', skip: 1, times: 2 },
    ] as const;
    await demo.control({ faults: [...faults] });
    expect(await AddonModGlossarySync.instance.save(entryChange(written('Rowing boat')))).toBe(false);
    await demo.control({ clearFaults: true });
    // Saves it again under the same creation time, as the form does for a stored entry. The sync
    // must then recognise the one on the site: one hit, no warnings.
    await GLOSSARY_OUTBOX.put(entryChange(written('Rowing boat')));
    expect(await AddonModGlossarySync.instance.sync(glossary.id)).toMatchObject({ updated: true, warnings: [] });
    expect(await find('rowing')).toHaveLength(1);
  });

  it('tells who gives up an entry that it has arrived', async () => {
    await demo.control({
      faults: [
        { kind: 'lost', function: ADD },
        { kind: 'refuse', function: 'mod_glossary_get_entries_by_date', skip: 1, times: 2 },
      ],
    });
    // As in the test before, the entry is on the site while the device still holds it as waiting.
    expect(await AddonModGlossarySync.instance.save(entryChange(written('Rowing boat')))).toBe(false);
    await demo.control({ clearFaults: true });
    const { discard } = openForm(AddonModGlossaryEditPage, { timeCreated: 5 });
    await discard();
    // The first alert asks whether to delete, the second tells that the entry had already been
    // sent.
    await answerAlert('Delete');
    await answerAlert('OK');
    expect(await AddonModGlossaryOffline.instance.getEntries(glossary.id)).toEqual([]);
  });

  it('an entry whose name somebody else took meanwhile waits for another name, however often it is refused', async () => {
    CoreApp.instance.setForceOffline(true);
    await AddonModGlossarySync.instance.save(entryChange(written('Anchor')));
    CoreApp.instance.setForceOffline(false);
    // The site refuses the name, and the entry stays on the device, where the form can open it.
    await AddonModGlossarySync.instance.syncAll();

    const { open, type, save } = openForm(AddonModGlossaryEditPage, { timeCreated: 5 });
    await open();
    await type('Bilge');
    await save();
    const waiting = () => AddonModGlossaryOffline.instance.getEntries(glossary.id);
    const refused = { data: { concept: 'Bilge' }, refusal: expect.stringContaining('exists already') };
    // Matching a list of one also proves that the second refusal left a single entry waiting,
    // under its new name.
    await eventually(async () => expect(await waiting()).toMatchObject([refused]));

    // The same form is used on: a refusal keeps it open with the entry still stored.
    await type('Rowing boat');
    await save();
    await eventually(async () => expect(await waiting()).toEqual([]));
    expect(await find('rowing')).toHaveLength(1);
  });

  it('is no draft any more while it is being sent, and one again when the site refuses it', async () => {
    // A draft lives in two places: the editor keeps the definition in a table, the page keeps the
    // other fields in the site's settings. The key ends in a colon because a new entry has no time
    // to put after it.
    const left = async () => {
      const site = CoreSites.instance.getCurrentSite()!;
      const texts = await site.getDb().getRecords<{ text: string }>('editor_drafts');
      return [
        ...texts.map(({ text }) => text),
        await site.getLocalSiteConfig(`AddonModGlossaryEditPage:${WORDS}:`, ''),
      ];
    };
    const { open, type, write, save } = openForm(AddonModGlossaryEditPage, {});
    await open();
    await type('Anchor');
    await write('It holds.');
    const draft = [expect.stringContaining('It holds.'), expect.stringContaining('Anchor')];
    await eventually(async () => expect(await left()).toEqual(draft));

    // Keeps the request under way long enough to look at the drafts meanwhile.
    await demo.control({ faults: [{ kind: 'slow', function: ADD, delay: 1500 }] });
    await save();
    // Marked before the answer is in, so that a lost answer can be told from an entry that was
    // never sent.
    await eventually(async () => expect(await GLOSSARY_OUTBOX.list()).toMatchObject([{ maybeSent: true }]));
    // No text of the editor is left, and the page's own draft has fallen back to the empty
    // default.
    expect(await left()).toEqual(['']);
    // Closes the alert with the refusal, as the name is taken on the site.
    await answerAlert('OK');
    expect(await left()).toEqual(draft);
    // A new entry that is refused goes back to being a draft and does not wait in the outbox as
    // well.
    expect(await GLOSSARY_OUTBOX.has()).toBe(false);
  });

  // Parameters given by a test come last and so win over the defaults. The returned steps look up
  // their elements when called, because the form appears after loading.
  function openForm(page: Type<unknown>, params: object) {
    const { componentRef, nativeElement } = TestBed.createComponent(page);
    for (const [name, value] of Object.entries({ cmId: WORDS, courseId: COURSE, ...params })) {
      componentRef.setInput(name, value);
    }
    const element = (selector: string) =>
      found(() => (nativeElement as HTMLElement).querySelector<HTMLElement>(selector));
    return {
      open: () => element('ion-input'),
      type: async (value: string) =>
        (await element('ion-input')).dispatchEvent(new CustomEvent('ionInput', { detail: { value } })),
      // Setting the text from code fires no event, so the editor has to be told by one of its own.
      write: async (text: string) => {
        const area = await element('core-rich-text-editor [contenteditable]');
        area.textContent = text;
        area.dispatchEvent(new Event('input', { bubbles: true }));
      },
      discard: async () => (await element('form > .core-actions ion-button')).click(),
      save: async () => (await element('ion-header ion-button')).click(),
    };
  }
});
