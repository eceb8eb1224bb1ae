/*
 * Tests databases against a demo site: how templates are drawn, how one walks through entries, and
 * what becomes of changes made without a network. Tests that need the site begin with `open`,
 * which signs in and fills the variables that the helpers share. The helpers save like a form,
 * read the list back, cut the network, or act at the site as another person. Faults set at the
 * demo site make answers get lost or refused, and the tests then compare what device and site
 * hold.
 */
import { TestBed } from '@angular/core/testing';
import { scopeStyles } from '@/components/style/scope-styles';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreApp, CoreFile, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { eventually, found } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { AddonModDataIndexComponent } from './components/index/index';
import { AddonModDataTemplateComponent } from './components/template/template';
import { AddonModDataEditPage } from './pages/edit/edit';
import { AddonModDataEntryPage } from './pages/entry/entry';
import { readContent, readCriteria, rulesOf } from './fields/rules';
import { deleteEntry, saveEntry, setApproved, undoDelete } from './services/change-entry';
import { AddonModData } from './services/data';
import { downloadDatabase } from './services/data-download';
import { AddonModDataHelper } from './services/data-helper';
import { AddonModDataOffline } from './services/data-offline';
import type {
  AddonModDataContent,
  AddonModDataEntry,
  AddonModDataField,
  AddonModDataMode,
  AddonModDataRecord,
} from './services/data-records';
import { AddonModDataSync } from './services/data-sync';
import { drawList, drawOne } from './services/template';

/**
 * These numbers have to match the demo site: first the course, then four activities in it as
 * `open` takes them, and last a group that can be chosen in a form.
 */
const COURSE = 20;
const COUNTED = 2140;
const FINDS = 2141;
const RECIPES = 2142;
const HOSTILE = 2143;
const RED_BOAT = 201;

describe('a database', () => {
  setUpClient();

  // Filled by `open`. The helpers below read them at the time of the call, so none of them works
  // before it.
  let demo: DemoSite;
  let database: AddonModDataRecord;
  let fields: AddonModDataField[];

  // Signing in comes first, because the database and its fields are read from the current site.
  async function open(cmId: number, username?: string): Promise<void> {
    demo = demoSite();
    await signIn(demo, username);
    database = await AddonModData.instance.getDatabase(COURSE, cmId);
    fields = await AddonModData.instance.getFields(database.id, { cmId });
  }

  const list = (more = {}) => AddonModDataHelper.instance.fetchEntries(database, { sort: 0, order: 'DESC', ...more });
  // Looks for the text in the first field, among the entries of the device before those of the
  // site. A name that nobody has gives undefined despite the type.
  const named = async (name: string): Promise<AddonModDataEntry> => {
    const { entries, offlineEntries } = await list();
    return [...offlineEntries, ...entries].find((entry) => entry.contents[fields[0].id].content === name)!;
  };
  const names = async () => {
    const { entries, offlineEntries } = await list();
    return [...offlineEntries, ...entries].map(({ contents }) => contents[fields[0].id]?.content);
  };

  const goOffline = (isOffline: boolean): void => CoreApp.instance.setForceOffline(isOffline);

  /** Saves an entry as its form does. */
  async function save(values: Record<string, Partial<AddonModDataContent>>, former?: AddonModDataEntry) {
    // An id of the device, as a new entry has it before the site knows it. With a former entry it
    // isn't used.
    const id = AddonModDataOffline.instance.getFreeId();
    const entry = former ?? ({ id, contents: {}, timemodified: 0 } as unknown as AddonModDataEntry);
    // Goes through all fields, not just those a test names. A field without a new value keeps its
    // former content, or null in a new entry, so saving only the count as 231 sends the other
    // contents along as they were.
    const contents = fields.map(({ id, name }) => {
      const own: AddonModDataContent = entry.contents[id] ?? { fieldid: id, content: null, files: [] };
      return [id, { ...own, ...values[name] }] as const;
    });
    // The block injects its services, which works only in an injection context, and a plain test
    // function has none.
    const block = TestBed.runInInjectionContext(() => new CoreSyncPageBlock());
    return saveEntry(
      database,
      fields,
      { entry, groupId: 0, contents: Object.fromEntries(contents) },
      block.formIn(undefined),
    );
  }

  describe('drawn by the template of a teacher', () => {
    async function draw(mode: AddonModDataMode) {
      const { entries } = await list();
      const { componentRef, nativeElement } = TestBed.createComponent(AddonModDataTemplateComponent);
      for (const [name, value] of Object.entries({ mode, database, fields, entries })) {
        // Required inputs must be there before the component is drawn for the first time.
        componentRef.setInput(name, value);
      }
      // Only an element in the document has a layout, on which `innerText` and the computed styles
      // depend.
      document.body.append(nativeElement);
      onTestFinished(() => componentRef.destroy());
      const element: HTMLElement = nativeElement;
      // The drawing waits for the handlers and the text stays hidden until it is finished, so the
      // element must be both there and visible.
      await eventually(() => expect(element.querySelector('core-format-text:not(.opacity-hide)')).not.toBe(null));
      return element;
    }

    it('shows the fields and the author of each entry, also where a name stands in a tag', async () => {
      await open(COUNTED);
      const element = await draw('list');
      const entries = element.querySelectorAll<HTMLElement>('.log > .log-entry');
      expect(Array.from(entries, ({ innerText }) => innerText.replace(/\s+/g, ' '))).toEqual([
        expect.stringContaining('Estrella de mar × 1 { } by Mateo'),
        expect.stringContaining('Limpet <common> × 230'),
        expect.stringMatching(/Shore crab × 14 \{ \d+ \w+ \d+ \} by Lena Großmann-Böttcher · Windy/),
      ]);
      // The value “High” of a field has become part of a class, where no component could stand.
      expect(entries[1].classList).toContain('tide-High');
      expect(element.innerText).toContain('Questions? anna@iffley.example');
      // Only the author can change an entry.
      expect(element.querySelectorAll('[title="Delete"]')).toHaveLength(1);
    });

    // A browser moves elements that don't belong into a table out of it. Two entries with three
    // cells each show that the marks haven't caused that.
    it('keeps the rows of a table in it', async () => {
      await open(RECIPES, 'teacher');
      const rows = (await draw('list')).querySelectorAll('table > tbody > tr');
      expect(Array.from(rows, (row) => row.querySelectorAll('td').length)).toEqual([3, 3]);
    });

    it('lets nothing of it run, reach out of its place or ask for another site', async () => {
      await open(HOSTILE);
      const element = await draw('list');
      // Scripts and handlers of a failed image would run a little after the drawing, so they get
      // time to do so before the test looks.
      await new Promise((resolve) => setTimeout(resolve, 100));
      expect((window as { escaped?: unknown }).escaped).toBe(undefined);
      expect(element.innerText).toContain('{ 1, 2 } anna@iffley.example');
      expect(element.innerText).toContain('The end of the list');
      expect(element.querySelector('script, style, form, [onclick], [href^="java"], [srcdoc]')).toBe(null);
      // The style sheet of the template can't position anything, but its colours still count, as
      // the last line of the test shows.
      expect(getComputedStyle(element.querySelector('.bait')!).position).toBe('static');
      // The words of a learner stay words.
      expect(element.querySelector('b')!.innerText).toContain('"><img src=x');
      expect(getComputedStyle(element.querySelector('b')!).color).toBe('rgb(1, 2, 3)');
    });

    // The brackets are the hard part. In `[[[a]]]` the field “a” takes the inner pairs and one
    // bracket on each side stays text, while for the field “[a] b” the third bracket belongs to
    // the name. A mark that isn't closed, or whose name no field has, is left as it was.
    it.each([
      ['Q&A é  <here>', '[[Q&amp;A&nbsp;&eacute; &lt;here&gt;]] [[Q&amp;A]]', '&lt;found&gt; [[Q&amp;A]]'],
      ['Length [cm]', '[[Length [cm]]] [[Length [', '&lt;found&gt; [[Length ['],
      ['[a] b', '[[[a] b]]', '&lt;found&gt;'],
      ['a', '[[[a]]] [[b [[a]]', '[&lt;found&gt;] [[b &lt;found&gt;'],
    ])('takes the field “%s” by its name, however an editor has written it', (name, listtemplate, drawn) => {
      const entry = {
        approved: true,
        contents: { 7: { fieldid: 7, content: '<found>' } },
      } as unknown as AddonModDataEntry;
      const { html } = drawList({ listtemplate } as AddonModDataRecord, [{ id: 7, type: 'text', name }], [entry]);
      expect(html).toBe(drawn);
    });

    // An attribute can hold only text, so the content is written out instead of leaving a mark for
    // a component. The two values of “Crabs##Seaweed” become a list with a comma, and the & of an
    // address is escaped.
    it.each([
      ['checkbox', 'Crabs##Seaweed', 'Crabs, Seaweed'],
      ['date', '1798761600', '1 January 2027'],
      ['url', 'https://a.example/?b&c', 'https://a.example/?b&amp;c'],
    ])('puts a %s into an attribute as people read it', (type, content, drawn) => {
      const entry = { approved: true, contents: { 7: { fieldid: 7, content } } } as unknown as AddonModDataEntry;
      const listtemplate = '<b title="[[A]]">';
      const { html } = drawList({ listtemplate } as AddonModDataRecord, [{ id: 7, type, name: 'A' }], [entry]);
      expect(html).toBe(`<b title="${drawn}">`);
    });

    it('has a place in the form for what every entry must have', () => {
      const names = ['Species', 'Tide', 'Colour'];
      // The numbers 0, 1 and 2 come from the order of the names. The template names only Species.
      // Colour gets a place because it is required, and Tide gets none.
      const all = names.map((name, id) => ({ id, name, type: 'text', required: name !== 'Tide' }));
      const { places } = drawOne({ addtemplate: '<p>[[Species]]</p>' } as AddonModDataRecord, all, 'edit');
      expect(places.map(({ field }) => field?.name)).toEqual(['Species', 'Colour']);
    });

    it('keeps apart what people have written', () => {
      const field = { id: 7, type: 'textarea', name: 'Notes' };
      const write = (content: string) =>
        ({ approved: true, contents: { 7: { fieldid: 7, content } } }) as unknown as AddonModDataEntry;
      // Each text contains a tag that would close the list item around it or swallow what follows.
      // Four items with a single child each show that none reaches beyond its own.
      const entries = ['</div></li><b>bold', '<!-- <plaintext>', '<plaintext>all', '<svg><style></div>'].map(write);
      const { html } = drawList({ listtemplate: '<li>[[Notes]]</li>' } as AddonModDataRecord, [field], entries);
      const { body } = new DOMParser().parseFromString(html, 'text/html');
      expect(body.querySelectorAll(':scope > li > .addon-data-text:only-child')).toHaveLength(4);
    });

    // A comma separates selectors only outside brackets and quotes, so `c:is(d, e)` stays in one
    // piece and the prefix comes twice, not three times. A position with a variable goes away like
    // a fixed one, since its value can't be seen in the rule. The browser itself writes 0 as 0px.
    it.each([
      ['a, b > c:is(d, e) { top: 0 }', '.x a, .x b > c:is(d, e) { top: 0px; }'],
      ['[title="a, b{"] { top: 0 }', '.x [title="a, b{"] { top: 0px; }'],
      ['@media print { a { top: 0 } }', '@media print { .x a { top: 0px; } }'],
      ['a { position: fixed; top: 0 }', '.x a { top: 0px; }'],
      ['a { --p: fixed; position: var(--p) }', '.x a { --p: fixed; }'],
      ['a { top: 0; :root:has(&) { display: none } }', '.x a { top: 0px; }'],
      ['@import "https://elsewhere.example/a.css"; @font-face { font-family: Roboto; src: url(a) }', ''],
      ['a { top: 0 } </style><script>alert(1)</script> b { top: 0 }', '.x a { top: 0px; }'],
    ])('keeps its styles inside: %s', (css, scoped) => {
      expect(scopeStyles(css, '.x').replace(/\s+/g, ' ').trim()).toBe(scoped);
    });
  });

  describe('one by one', () => {
    async function openEntry(params: object) {
      const { componentRef, nativeElement } = TestBed.createComponent(AddonModDataEntryPage);
      for (const [name, value] of Object.entries({ cmId: database.coursemodule, courseId: COURSE, ...params })) {
        componentRef.setInput(name, value);
      }
      document.body.append(nativeElement);
      onTestFinished(() => componentRef.destroy());
      const element: HTMLElement = nativeElement;
      // Looked up anew at each call, as the pager removes and adds buttons on the way.
      const buttons = () => Array.from(element.querySelectorAll<HTMLElement>('addon-mod-data-pager ion-button'));
      return {
        /** The way back and the way on. */
        ways: () => buttons().map(({ textContent }) => textContent.trim()),
        go: (way: string) =>
          buttons()
            .find(({ textContent }) => textContent.includes(way))!
            .click(),
        shows: (text: string) =>
          eventually(() => expect(element.querySelector('addon-mod-data-template')?.textContent).toContain(text)),
      };
    }

    it('begins with those that the site lacks, and skips none', async () => {
      await open(COUNTED);
      // This reading with a network leaves on the device what the walk needs later without one.
      await (await openEntry({})).shows('Estrella de mar');
      goOffline(true);
      for (const name of ['Whelk', 'Cockle']) {
        await save({ [fields[0].name]: { content: name }, [fields[1].name]: { content: '1' } });
      }
      const page = await openEntry({});
      await page.shows('Cockle');
      expect(page.ways()).toEqual(['Next']);
      // The entry saved last comes first, so the walk goes from Cockle to Whelk and only then to
      // the entries of the site. At the last one there is no way on.
      for (const name of ['Whelk', 'Estrella de mar', 'Limpet', 'Shore crab']) {
        page.go('Next');
        await page.shows(name);
      }
      expect(page.ways()).toEqual(['Previous']);
      page.go('Previous');
      await page.shows('Limpet');
    });

    it('stays with an entry while others come and go: nobody judges the wrong one', async () => {
      await open(FINDS, 'teacher');
      const { entries } = await list();
      // The entries count down from (31) at offset 0, so offset 24 is 31 - 24 = 7.
      const page = await openEntry({ offset: 24 });
      await page.shows('(7)');
      // The new entry pushes (7) from place 24 to 25. A page that held on to the place would now
      // show another entry beside the buttons for approval.
      await save({ [fields[0].name]: { content: 'A new one' } });
      await setApproved(database, entries[24], false);
      await page.shows('Waiting for approval');
      await page.shows('(7)');
      // The one that came next, though it has another place by now.
      page.go('Next');
      await page.shows('(6)');
    });

    it('goes on over the end of a page, and begins anew where there is none any more', async () => {
      await open(FINDS, 'teacher');
      const { entries } = await list();
      // The entry at offset 24 is the last of its page, so the way on has to read the next page.
      const page = await openEntry({ entryId: entries[24].id, offset: 24 });
      await page.shows('(7)');
      expect(page.ways()).toEqual(['Previous', 'Next']);
      page.go('Next');
      await page.shows('(6)');
      // There are far fewer than 80 entries, and the page falls back to the first one, which is
      // (31).
      await (await openEntry({ offset: 80 })).shows('(31)');
    });

    it('shows what the device knows while the site is silent', async () => {
      await open(COUNTED);
      const { entries } = await list();
      await (await openEntry({ offset: 0 })).shows('Estrella de mar');
      // The app waits longer for the site than this test for the entry.
      await demo.control({ faults: [{ kind: 'silence', times: 0 }] });
      // This entry has never been opened by itself. The device knows it from the list that was
      // read before.
      await (await openEntry({ entryId: entries[1].id })).shows('Limpet');
    });

    // Here the person isn't a teacher, and the group shown to them has no entries, so the page has
    // to say so instead of waiting for one.
    it('says that a group has none', async () => {
      await open(RECIPES);
      const { componentRef, nativeElement } = TestBed.createComponent(AddonModDataEntryPage);
      componentRef.setInput('cmId', RECIPES);
      componentRef.setInput('courseId', COURSE);
      await eventually(() => expect(nativeElement.textContent).toContain('There are no entries yet.'));
    });
  });

  it('stays where it is, and alive, when the next page can’t be read', async () => {
    await open(FINDS, 'teacher');
    const fixture = TestBed.createComponent(AddonModDataIndexComponent);
    const module = { id: FINDS, modname: 'data', name: 'Finds', instance: database.id };
    fixture.componentRef.setInput('module', module);
    fixture.componentRef.setInput('courseId', COURSE);
    onTestFinished(() => fixture.destroy());
    const shown = fixture.componentInstance.content;
    await eventually(() => expect(shown()?.hasNextPage).toBe(true));
    // The first page has been read and the second hasn't, so the way on must fail without a
    // network.
    goOffline(true);
    fixture.nativeElement.querySelector('addon-mod-data-pager ion-button').click();
    await answerAlert('OK');

    const [entry] = shown()!.entries;
    // Deleting sends an event. That the entry is then shown as deleted proves that the screen
    // still listens and reads after the failure.
    await deleteEntry(database, entry);
    await eventually(() => expect(shown()!.entries[0]).toMatchObject({ id: entry.id, deleted: true }));
  });

  it('keeps what is done without a network, and sends it once', async () => {
    await open(COUNTED);
    const limpet = await named('Limpet <common>');
    goOffline(true);
    const [text, count] = fields;
    await save({ [text.name]: { content: 'Whelk' }, [count.name]: { content: '7' } });
    await save({ [count.name]: { content: '231' } }, limpet);
    // The new entry stands first, while the changed one keeps its place and isn't listed twice.
    expect(await names()).toEqual(['Whelk', 'Estrella de mar', 'Limpet <common>', 'Shore crab']);
    expect(await named('Limpet <common>')).toMatchObject({
      hasOffline: true,
      contents: { [count.id]: { content: '231' } },
    });

    await deleteEntry(database, limpet);
    expect(await named('Limpet <common>')).toMatchObject({ deleted: true });
    // Taking back the deletion must not take the earlier change with it: the count is still 231.
    await undoDelete(database, limpet);
    expect(await named('Limpet <common>')).toMatchObject({
      deleted: false,
      contents: { [count.id]: { content: '231' } },
    });

    // The number that the entry has on the device, remembered to compare it with after sending.
    const { id } = await named('Whelk');
    goOffline(false);
    await AddonModDataSync.instance.sync(database.id);
    // Nothing waits any more, and the list below has each name once: the entry went out, and its
    // copy on the device is gone.
    expect(await AddonModDataOffline.instance.hasOfflineData(database.id)).toBe(false);
    expect(await names()).toEqual(['Whelk', 'Estrella de mar', 'Limpet <common>', 'Shore crab']);
    // What was being written into it is found again by that.
    expect(AddonModDataSync.instance.getFirstId((await named('Whelk')).id)).toBe(id);
    expect((await named('Limpet <common>')).contents[count.id].content).toBe('231');
  });

  it('shows an entry without a network as it was changed before', async () => {
    await open(COUNTED);
    const limpet = await named('Limpet <common>');
    const read = () => AddonModDataHelper.instance.fetchEntry(database, limpet.id);
    // Leaves the entry with its old count on the device.
    await read();
    await save({ [fields[1].name]: { content: '231' } }, limpet);
    // The list brings the new count, while the entry read by itself is still the older one.
    // Without a network the later of the two has to win.
    await list();
    goOffline(true);
    expect((await read()).entry.contents[fields[1].id].content).toBe('231');
  });

  it('adds an entry once, also when the answer got lost and it was changed since', async () => {
    await open(COUNTED);
    const [text, count] = fields;
    const values = { [text.name]: { content: 'Whelk' }, [count.name]: { content: '7' } };
    await save(values);
    // The same once more is another one.
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_data_add_entry' }] });
    // Undefined means that nothing is left waiting, so the app has found out that the entry
    // arrived. Two entries named Whelk are right here, as the user saved two.
    expect(await save(values)).toBe(undefined);
    expect((await names()).filter((name) => name === 'Whelk')).toHaveLength(2);

    // Now the app can't even look whether the entry arrived, because the list is refused as well.
    // The entry stays on the device with the remark that it may have been sent.
    await demo.control({
      faults: [
        { kind: 'lost', function: 'mod_data_add_entry' },
        { kind: 'refuse', function: 'mod_data_get_entries', times: 2 },
      ],
    });
    expect(await save({ ...values, [text.name]: { content: 'Cockle' } })).toMatchObject({ maybeSent: true });
    await demo.control({ clearFaults: true });
    goOffline(true);
    await save({ [text.name]: { content: 'Cockle, open' } }, await named('Cockle'));
    goOffline(false);
    await AddonModDataSync.instance.sync(database.id);
    // Both the lost answer and the later change concern one entry. A second one would still have
    // the name “Cockle”.
    expect((await names()).filter((name) => name?.startsWith('Cockle'))).toEqual(['Cockle, open']);
  });

  it('sends files to their own fields, keeps those that stay and takes away those that go', async () => {
    await open(COUNTED);
    const [text, count] = fields;
    const photo = fields.find(({ type }) => type === 'picture')!;
    const sheet = fields.find(({ type }) => type === 'file')!;
    const file = async (name: string, content: string) => CoreFile.instance.writeFile(`tmp/picked/${name}`, content);
    // Two files for two different fields in one entry, so a mix-up would show in their names.
    await save({
      [text.name]: { content: 'Whelk' },
      [count.name]: { content: '7' },
      [photo.name]: { content: 'a.png', content1: 'A whelk', files: [await file('a.png', 'picture')] },
      [sheet.name]: { content: 'b.txt', files: [await file('b.txt', 'sheet')] },
    });
    const filesOf = async ({ id }: AddonModDataField) =>
      (await named('Whelk')).contents[id].files!.map((one) => ('filename' in one ? one.filename : ''));
    // The second file is a small picture that comes back from the site beside the one that was
    // sent.
    expect(await filesOf(photo)).toEqual(['a.png', 'thumb_a.png']);
    expect(await filesOf(sheet)).toEqual(['b.txt']);

    // The picture isn't mentioned, so its files go along from the former content and must stay.
    // The other field gets an empty list, which means that its file goes.
    await save({ [count.name]: { content: '8' }, [sheet.name]: { content: '', files: [] } }, await named('Whelk'));
    expect(await filesOf(photo)).toEqual(['a.png', 'thumb_a.png']);
    expect(await filesOf(sheet)).toEqual([]);

    // Phones give all pictures one name.
    await save({ [photo.name]: { files: [await file('a.png', 'another picture')] } }, await named('Whelk'));
    // The name is the same as before, so only the size tells the files apart: “another picture”
    // has 15 characters, the former “picture” had 7.
    expect((await named('Whelk')).contents[photo.id].files).toMatchObject([{ filesize: 15 }, { filesize: 15 }]);
  });

  it('sends nothing over what somebody else has changed, and shows both', async () => {
    await open(COUNTED);
    const [, count] = fields;
    const limpet = await named('Limpet <common>');
    goOffline(true);
    await save({ [count.name]: { content: '231' } }, limpet);
    goOffline(false);
    // The same entry changes at the site after the user has changed it on the device, and before
    // that change is sent.
    await writeAs('teacher', 'mod_data_update_entry', limpet, '500');
    await AddonModDataSync.instance.sync(database.id);

    const { entry, own } = await AddonModDataHelper.instance.fetchEntry(database, limpet.id);
    expect(entry).toMatchObject({ refusal: expect.stringContaining('was changed'), hasOffline: true });
    // The entry comes with the 500 of the site, and the user's 231 is given separately, so neither
    // is lost.
    expect([entry, own].map((one) => one?.contents[count.id].content)).toEqual(['500', '231']);
    // The user has seen it, and wants the own version.
    await save({}, own);
    expect((await named('Limpet <common>')).contents[count.id].content).toBe('231');
  });

  it('leaves to others what the user hasn’t touched, however often an answer gets lost', async () => {
    await open(COUNTED);
    const [, count] = fields;
    const notes = fields.find(({ type }) => type === 'textarea')!;
    const limpet = await named('Limpet <common>');
    const { content } = limpet.contents[notes.id];
    goOffline(true);
    // The same words, only more important.
    await save({ [notes.name]: { content: `<b>${content}</b>` } }, limpet);
    goOffline(false);
    await writeAs('teacher', 'mod_data_update_entry', limpet, '500');
    await demo.control({ faults: [{ kind: 'lost', function: 'mod_data_update_entry' }] });
    // The lost answer may make this fail. What counts is the state afterwards, so the outcome is
    // ignored.
    await AddonModDataSync.instance.sync(database.id).catch(() => undefined);
    await save({ [notes.name]: { content: '<p>They sit.</p>' } }, await named('Limpet <common>'));
    const { contents, refusal } = await named('Limpet <common>');
    // The user wrote only in the notes and the teacher only in the count, so both changes stand
    // together and nothing is refused.
    expect([contents[count.id].content, contents[notes.id].content, refusal]).toEqual([
      '500',
      '<p>They sit.</p>',
      undefined,
    ]);
  });

  it('deletes also what was sent since it was shown', async () => {
    await open(COUNTED);
    await list();
    goOffline(true);
    await save({ [fields[0].name]: { content: 'Whelk' }, [fields[1].name]: { content: '7' } });
    // Still has the number of the device. After sending, the site has given it another one, and
    // the deletion must find the entry all the same.
    const shown = await named('Whelk');
    goOffline(false);
    await AddonModDataSync.instance.sync(database.id);
    await deleteEntry(database, shown);
    expect(await names()).not.toContain('Whelk');
  });

  it('deletes also what has arrived without an answer', async () => {
    await open(COUNTED);
    // The entry arrives, but neither the answer nor the later look at the list tells the app so.
    // The first request for the list is let through.
    await demo.control({
      faults: [
        { kind: 'lost', function: 'mod_data_add_entry' },
        { kind: 'refuse', function: 'mod_data_get_entries', skip: 1, times: 2 },
      ],
    });
    await save({ [fields[0].name]: { content: 'Whelk' }, [fields[1].name]: { content: '7' } });
    await demo.control({ clearFaults: true });
    // The only change that waits tells under which number the device keeps the entry.
    const [{ data }] = (await AddonModDataOffline.instance.getChanges(database.id)).values();
    await deleteEntry(database, { id: data.entryId } as AddonModDataEntry);
    expect(await names()).not.toContain('Whelk');
    // The entry has to go from both sides: from the site, where it had arrived, and from the
    // device, where it still waited.
    expect(await AddonModDataOffline.instance.hasOfflineData(database.id)).toBe(false);
  });

  it('keeps what was written in an entry that is gone by now', async () => {
    await open(COUNTED);
    const limpet = await named('Limpet <common>');
    goOffline(true);
    await save({ [fields[1].name]: { content: '231' } }, limpet);
    goOffline(false);
    // The entry disappears at the site while a change of it waits on the device.
    await writeAs('teacher', 'mod_data_delete_entry', limpet);
    await AddonModDataSync.instance.sync(database.id);
    const kept = await named('Limpet <common>');
    expect(kept).toMatchObject({ refusal: expect.stringContaining('was deleted'), hasOffline: true });
    // What was written lives on as a new entry of the device, with a negative number.
    expect(kept.id).toBeLessThan(0);
    // Who still has it open finds it again.
    const { entry } = await AddonModDataHelper.instance.fetchEntry(database, limpet.id);
    // The old number leads to the new entry, so a page that was opened with it doesn't end up
    // empty.
    expect(entry.id).toBe(kept.id);
    expect(await save({}, kept)).toBe(undefined);
    // Saved again, it becomes another entry at the site with a higher number than the deleted one.
    expect((await named('Limpet <common>')).id).toBeGreaterThan(limpet.id);

    const again = await named('Limpet <common>');
    await writeAs('teacher', 'mod_data_delete_entry', again);
    // The same with a network: the refusal comes back from saving itself, without a
    // synchronisation.
    expect(await save({ [fields[1].name]: { content: '232' } }, again)).toMatchObject({
      refusal: expect.stringContaining('was deleted'),
    });
  });

  it('keeps what the site refuses after the deadline, with its words', async () => {
    await open(COUNTED);
    const [text, count] = fields;
    await demo.control({ activity: { id: COUNTED, settings: { closes: 1 } } });
    // The refusal doesn't make saving fail. It returns what waits, with the reason of the site and
    // what was written.
    const waiting = await save({ [text.name]: { content: 'Whelk & <co>' }, [count.name]: { content: '7' } });
    expect(waiting).toMatchObject({ refusal: expect.stringContaining('closed'), about: { cmId: COUNTED } });
    // What was written is given as HTML, so & and < are escaped here, while the list below has the
    // text as it was typed.
    expect(waiting!.about.written.join()).toContain('Whelk &amp; &lt;co&gt;');
    expect(await names()).toContain('Whelk & <co>');
  });

  it('lets the form go on when the site wants a field to be filled in differently', async () => {
    await open(COUNTED);
    const picture = fields.find(({ type }) => type === 'picture')!;
    const files = [await CoreFile.instance.writeFile('tmp/picked/a.png', 'picture')];
    const values = { [fields[0].name]: { content: 'Whelk' }, [picture.name]: { content: 'a.png', files } };
    // Unlike after the deadline, the user can mend this in the form, so saving fails and names
    // each field with its message. Nothing is put aside on the device, or the entry could be sent
    // a second time.
    await expect(save(values)).rejects.toMatchObject({
      message: expect.stringContaining('How many'),
      fields: new Map([['How many', 'You must supply a value here.']]),
    });
    expect(await AddonModDataOffline.instance.hasOfflineData(database.id)).toBe(false);
    // The file of the refused attempt is used again and must still be there after it.
    await save({ ...values, [fields[1].name]: { content: '1' } });
    expect((await named('Whelk')).contents[picture.id].files).toHaveLength(2);
  });

  it('is still for the group that its author chose after the app was closed', async () => {
    await open(FINDS, 'teacher');
    // Called twice: the second form stands for the one that opens after the app was closed.
    const openForm = () => {
      const { componentRef, nativeElement } = TestBed.createComponent(AddonModDataEditPage);
      componentRef.setInput('cmId', FINDS);
      componentRef.setInput('courseId', COURSE);
      document.body.append(nativeElement);
      onTestFinished(() => componentRef.destroy());
      const find = (selector: string) =>
        found(() => (nativeElement as HTMLElement).querySelector<HTMLElement & { value: unknown }>(selector));
      const enter = async (selector: string, event: string, value: unknown) => {
        const element = await find(selector);
        element.value = value;
        // Ionic tells of a new value by an event of its own, so setting the value alone would
        // change nothing in the form.
        element.dispatchEvent(new CustomEvent(event, { detail: { value } }));
      };
      return { find, enter };
    };
    const { enter } = openForm();
    await enter('core-group-selector ion-select', 'ionChange', RED_BOAT);
    await enter('addon-mod-data-field-text ion-input', 'ionInput', 'Soup');
    const kept = () => CoreSites.instance.getCurrentSite()?.getLocalSiteConfig(`AddonModDataEditPage:${FINDS}:`);
    // The draft is stored a while after typing, and the second form may open only when it is
    // there.
    await eventually(async () => expect(await kept()).toContain('Soup'));

    const { find } = openForm();
    expect(await find('core-group-selector ion-select')).toHaveProperty('value', RED_BOAT);
  });

  it('can be approved by teachers, without a network too', async () => {
    await open(FINDS, 'teacher');
    const waiting = (await list()).entries.find(({ approved }) => !approved)!;
    goOffline(true);
    await setApproved(database, waiting, true);
    // The list shows the approval at once, though it still waits on the device. After sending, the
    // same has to come from the site.
    expect((await list()).entries.every(({ approved }) => approved)).toBe(true);
    goOffline(false);
    await AddonModDataSync.instance.sync(database.id);
    expect((await list()).entries.every(({ approved }) => approved)).toBe(true);
    expect(await AddonModDataOffline.instance.hasOfflineData(database.id)).toBe(false);
  });

  // The first part may have a comma, and 54,78 is kept as 54.78. An empty second part is a problem
  // because a position needs both, and a word is one because it is no number.
  it.each([
    ['54,78', '-1.5', undefined],
    ['54.78', '', 'addon.mod_data.latlongboth'],
    ['54.78', 'north', 'core.login.invalidnumber'],
  ])('takes a position as people write it: %s %s', (north, east, problem) => {
    const field = { id: 7, type: 'latlong', name: 'Where' };
    const content = readContent(field, { fieldid: 7, content: null }, { f_7_0: north, f_7_1: east });
    expect(content.content).toBe('54.78');
    expect(rulesOf(field).findProblem!(content)).toBe(problem);
  });

  it('finds entries by any of their fields', async () => {
    await open(COUNTED);
    // The name of the control in the search form: f_ and the number of the field.
    const control = (name: string) => `f_${fields.find((field) => field.name === name)!.id}`;
    const find = async (form: Record<string, unknown>) => {
      const advanced = readCriteria(fields, form);
      const search = { searching: true, searchingAdvanced: true, advanced, text: '', page: 0 } as const;
      // The order stands in the search itself too, as its type asks for it.
      const { entries } = await list({ search: { ...search, sortBy: '0', sortDirection: 'DESC' } });
      return entries.map(({ contents }) => contents[fields[0].id].content);
    };
    expect(await find({ [control('Species')]: 'SHORE' })).toEqual(['Shore crab']);
    expect(await find({ [control('Weather')]: 'Calm' })).toEqual(['Limpet <common>']);
    // Several ticked boxes find entries with any one of them. With `_allreq` an entry needs them
    // all, and none has both.
    expect(await find({ [control('Seen with it')]: ['Limpets', 'Crabs'] })).toHaveLength(2);
    expect(
      await find({ [control('Seen with it')]: ['Limpets', 'Crabs'], [`${control('Seen with it')}_allreq`]: true }),
    ).toEqual([]);
    const { content } = (await named('Shore crab')).contents[fields[2].id];
    // The content is in seconds. The search takes a day such as 2027-01-01, which is the first ten
    // characters of the ISO form.
    const day = new Date(Number(content) * 1000).toISOString().slice(0, 10);
    expect(await find({ [control('Day')]: day, [`${control('Day')}_z`]: true })).toEqual(['Shore crab']);
  });

  it('is there without a network once it was downloaded', async () => {
    await open(FINDS);
    const files = await downloadDatabase(FINDS, COURSE, { readingStrategy: 2, siteId: '' } as never);
    // This database has no files to fetch, so the entries themselves are what the download is
    // about.
    expect(files).toEqual([]);
    goOffline(true);
    const { entries } = await list({ groupId: 200 });
    // The last entry of the group was never opened here, so it can be read only because the
    // download has brought it.
    const { entry } = await AddonModDataHelper.instance.fetchEntry(database, entries.at(-1)!.id);
    expect(entry.contents[fields[0].id].content).toContain('(');
  });

  /** Another person does something to an entry at the site. */
  async function writeAs(username: string, name: string, { id, contents }: AddonModDataEntry, count?: string) {
    // A separate token for the other person, so the app stays signed in as the user.
    const { token } = await demo.signIn(username);
    const body = new URLSearchParams({ wstoken: token, wsfunction: name, entryid: String(id) });
    // Without a count, as for a deletion, no values are sent. With '500' the name goes first and
    // the count second, since the site takes the fields by their numbers.
    const values = count ? [contents[fields[0].id].content, count] : [];
    values.forEach((value, index) => {
      body.set(`data[${index}][fieldid]`, String(fields[index].id));
      // The site expects each value as JSON, so the text 500 travels with its quotes.
      body.set(`data[${index}][value]`, JSON.stringify(value));
    });
    // Goes past the app, which therefore learns of the change only when it next reads from the
    // site.
    const reply = await fetch(`${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json`, {
      method: 'POST',
      body,
    });
    // The site reports a failure inside an ordinary answer. Without this check a refused write
    // would go unnoticed and the test would prove nothing.
    expect(await reply.json()).not.toHaveProperty('errorcode');
  }
});
