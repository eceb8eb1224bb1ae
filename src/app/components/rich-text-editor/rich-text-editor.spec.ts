/*
 * Mounts the editor inside small host screens that are attached to the document, because focus,
 * selection and `document.execCommand` need that. Most tests go the same way: `open` creates the
 * host and leaves it in the shared `screen`, `select`, `type` and `press` act on it like a user,
 * and the result is read from the control, which holds the text as others would get it. The
 * lookups search only the current `screen`, so they need `open` first, or a fixture put there by
 * hand. The block for a site signs in before each test and closes and opens the screen again to
 * follow drafts.
 */
import { Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { treatFrame } from '@/directives/format-text/frames';
import { siteSchemas } from '@/services/sites/schemas';
import { EXTERNAL_SERVICES } from '@/services/utils/url/settings';
import { CoreConfig, CoreDomUtils, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { restartClient, setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { HOSTILE_HTML } from '@testing/hostile-html';
import { signIn } from '@testing/signed-in';
import { CoreRichTextEditorComponent } from './rich-text-editor';

/**
 * Stands for a page that uses the editor. The `<form>` matters: `readForm` reads it, and drafts
 * end with a `FORM_ACTION` that carries this very element. Context and element id are fixed, so
 * `reply` is the only thing by which two of these screens differ for the drafts.
 */
@Component({
  imports: [CoreRichTextEditorComponent],
  template: `
    <form>
      <core-rich-text-editor
        [control]="control"
        placeholder="Your message"
        name="message"
        [autoSave]="autoSave()"
        contextLevel="module"
        [contextInstanceId]="7"
        elementId="message"
        [draftExtraParams]="{ reply: reply() }"
        [plain]="plain()"
        (contentChanged)="changes.push($event)"
      />
    </form>
  `,
})
class Screen {
  control = new FormControl('');
  readonly autoSave = signal(false);
  readonly reply = signal(1);
  readonly plain = signal(false);
  /**
   * Each emission of `contentChanged`, in order. Tests use it also to prove silence: a text set by
   * the screen must leave it empty.
   */
  readonly changes: string[] = [];
}

/**
 * Gives the editor no name and no control, so its label can only come from the `ion-label` beside
 * it.
 */
@Component({
  imports: [CoreRichTextEditorComponent, IonItem, IonLabel],
  template: `<ion-item>
    <ion-label>Feedback</ion-label>
    <core-rich-text-editor />
  </ion-item>`,
})
class Row {}

describe('Rich text editor', () => {
  setUpClient();

  // The fixture on which the helpers below work. `open` replaces it, so after a second `open` they
  // see the new screen and no longer the first one.
  let screen: ComponentFixture<Screen>;

  // The test with `Row` may run before there is a `screen`, hence the `?.`. Elements that stayed
  // behind would disturb lookups in the whole document, such as the one for the toolbar.
  afterEach(() => screen?.nativeElement.remove());

  // Text and inputs are set in the same turn in which the component is created, before the first
  // `await`. A later `setValue` is a different case: the editor then sees a change from outside.
  async function open(text = '', inputs: { autoSave?: boolean; reply?: number } = {}): Promise<Screen> {
    screen = TestBed.createComponent(Screen);
    document.body.append(screen.nativeElement);
    const { componentInstance } = screen;
    componentInstance.control.setValue(text);
    componentInstance.autoSave.set(inputs.autoSave ?? false);
    componentInstance.reply.set(inputs.reply ?? 1);
    // Which of the two appears depends on the user's setting, so either one counts as ready.
    await eventually(() => expect(area() ?? source()).toBeTruthy());
    await screen.whenStable();
    return componentInstance;
  }

  // The cast hides that `querySelector` may give null. `area() ?? source()` relies on that null to
  // tell the two modes apart.
  const find = <E extends HTMLElement>(selector: string) => screen.nativeElement.querySelector(selector) as E;
  const area = () => find('.core-rte-editor');
  const source = () => find<HTMLTextAreaElement>('.core-textarea');
  const button = (name: string) => find<HTMLButtonElement>(`[aria-label="${name}"]`);
  // Gives '' when there is no message, so a test can compare it directly with "nothing to say".
  const info = () => find('.core-rte-info-message')?.textContent.trim() ?? '';

  /** Like a mouse: the focus moves unless the press is prevented. */
  async function press(target: HTMLElement): Promise<void> {
    // A scripted event moves no focus by itself. `dispatchEvent` gives false when a listener
    // prevented the default, and only then does the focus stay in the text, as it would with a
    // real mouse.
    if (target.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))) {
      target.focus();
    }
    target.click();
    await screen.whenStable();
  }

  async function type(text: string): Promise<void> {
    // Works in both modes, and replaces what is selected. `insertText` makes the browser fire its
    // input events, which setting `value` or `innerHTML` would not do.
    (area() ?? source()).focus();
    document.execCommand('insertText', false, text);
    await screen.whenStable();
  }

  function select(element: Node): void {
    // The focus comes first, since gaining it can move the caret and undo a selection made before.
    // A later `type` focuses the area again, which changes nothing while it still has the focus.
    area().focus();
    getSelection()!.selectAllChildren(element);
  }

  it('has the name that stands in its row', async () => {
    const row = TestBed.createComponent(Row);
    document.body.append(row.nativeElement);
    // At once, as on a screen that opens: the label isn't drawn yet.
    row.detectChanges();
    const editor = () => row.nativeElement.querySelector('.core-rte-editor') as HTMLElement;
    await eventually(() => expect(editor()).toBeTruthy());
    // Without the attribute this looks for the id '', finds null, and the next line fails as it
    // should.
    const name = document.getElementById(editor().getAttribute('aria-labelledby') ?? '');
    expect(name?.textContent).toBe('Feedback');
    // `afterEach` knows only `screen`, so this fixture has to go here.
    row.destroy();
  });

  it('gives what is typed to the control and to the screen', async () => {
    const { control, changes } = await open();
    await type('Hello');
    expect(control.value).toBe('<p>Hello</p>');
    expect(control.dirty).toBe(true);
    expect(changes.at(-1)).toBe('<p>Hello</p>');

    document.execCommand('selectAll');
    document.execCommand('delete');
    // The first delete takes the text, the second what the browser may leave of the paragraph.
    // Either way `textOfArea` gives '' for an area without words and without an element such as a
    // picture or a list.
    document.execCommand('delete');
    // Read without waiting: the control has to follow within the input event itself.
    expect(control.value).toBe('');
    await screen.whenStable();
    expect(getComputedStyle(area(), '::before').content).toBe('"Your message"');
    await type('Once more');
    expect(control.value).toBe('<p>Once more</p>');
  });

  it('shows what the screen sets, without calling that a change', async () => {
    const { control, changes } = await open('<p>old</p>');
    control.setValue('<b>From the outbox</b>');
    await screen.whenStable();
    expect(area().innerHTML).toBe('<b>From the outbox</b>');
    // `textOfArea` would turn a bare `<b>` into `<strong>`. That the control still holds `<b>`
    // proves that showing a text doesn't write it back.
    expect([control.value, changes]).toEqual(['<b>From the outbox</b>', []]);
  });

  it('formats the selected text with its buttons, which leave the selection alone', async () => {
    const { control } = await open('<p>high tide</p>');
    select(area().firstChild!);
    await press(button('Bold'));
    // The browser may write `<b>` here. `textOfArea` renames it when it has no attributes, so the
    // control gets `<strong>`.
    expect(control.value).toBe('<p><strong>high tide</strong></p>');
    expect(button('Bold').getAttribute('aria-pressed')).toBe('true');
    // The press must not take the focus, or the selection would be lost for the next button.
    expect([document.activeElement, String(getSelection())]).toEqual([area(), 'high tide']);

    await press(button('Large heading'));
    expect(control.value).toBe('<h3><strong>high tide</strong></h3>');
    // Starts from a heading. `format` first makes a `<div>` of the block, because the list would
    // otherwise end up together with the `<h3>`.
    await press(button('Bulleted list'));
    expect(control.value).toBe('<ul><li><strong>high tide</strong></li></ul>');
    expect(button('Bulleted list').getAttribute('aria-pressed')).toBe('true');
    // Starts from a list entry. `format` switches the list off with its own command before it sets
    // the paragraph; else the block would be formatted with the list still around it.
    await press(button('Paragraph'));
    expect(control.value).toBe('<p><strong>high tide</strong></p>');
    await press(button('Clear formatting'));
    expect(control.value).toBe('<p>high tide</p>');
  });

  it('gives joined lines one look, and leaves the styles of the author alone', async () => {
    const { control } = await open('<p style="color: red">a</p><h3>b</h3>');
    area().focus();
    // The caret stands before "b", so that deleting backwards joins the heading to the paragraph.
    // The browser may then keep the look of the heading as a style on "b". `fillArea` marked only
    // the red paragraph with `data-styled`, so `dropFrozenStyles` spares that one, and
    // `textOfArea` unwraps a span left without attributes.
    getSelection()!.setPosition(area().lastChild, 0);
    document.execCommand('delete');
    expect(control.value).toBe('<p style="color: red">ab</p>');
  });

  it("pages its buttons where they don't all fit", async () => {
    await open();
    const shown = (selector: string) => getComputedStyle(find(selector)).visibility === 'visible';
    const arrows = () => ['first', 'last'].map((end) => shown(`.toolbar-arrow:${end}-of-type`));
    area().focus();
    // As a row of a form, which grows with what it holds.
    screen.nativeElement.style.minWidth = 'min-content';
    screen.nativeElement.style.width = '1000px';
    // With enough room the arrows are not in the page at all. When narrow, both exist and the one
    // that leads nowhere is only hidden, which is why `arrows` asks for the visibility.
    await eventually(() => expect(find('.toolbar-arrow')).toBeNull());

    screen.nativeElement.style.width = '320px';
    await eventually(() => expect(arrows()).toEqual([false, true]));
    const slider = find('[role=toolbar]');
    // The browser limits the position to the furthest possible one, so the full width is a simple
    // way to reach the end.
    slider.scrollTo({ left: slider.scrollWidth });
    await eventually(() => expect(arrows()).toEqual([true, false]));
  });

  it('takes its place in a form by name', async () => {
    const form = new FormGroup({ text: new FormControl('<p>a</p>') });
    @Component({
      imports: [CoreRichTextEditorComponent, ReactiveFormsModule],
      template: `<form [formGroup]="form">
        <core-rich-text-editor formControlName="text" [control]="form.controls.text" />
      </form>`,
    })
    class NamedScreen {
      readonly form = form;
    }
    const named = TestBed.createComponent(NamedScreen);
    document.body.append(named.nativeElement);
    // Lets `area`, `select`, `type` and `afterEach` work with this host too. They use only what
    // every fixture has; `componentInstance` is not a `Screen` here.
    screen = named as unknown as ComponentFixture<Screen>;
    await eventually(() => expect(area()?.innerHTML).toBe('<p>a</p>'));
    select(area().firstChild!);
    await type('b');
    expect(form.value).toEqual({ text: '<p>b</p>' });
  });

  it('formats after the keyboard went through the buttons', async () => {
    const { control } = await open('<p>tide</p>');
    select(area().firstChild!);
    await screen.whenStable();
    // Here the focus does leave the text, unlike with `press`. `restore` has to bring back the
    // selection before the command runs, or there would be nothing to format.
    button('Bold').focus();
    button('Bold').dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }));
    expect(document.activeElement).toBe(button('Italic'));
    button('Italic').click();
    expect(control.value).toBe('<p><em>tide</em></p>');
  });

  it('is a field of the form around it, in both modes and at every moment', async () => {
    const fields = () => CoreDomUtils.instance.readForm(find<HTMLFormElement>('form'));
    const { control } = await open('<p>one</p>');
    expect(fields()).toEqual({ message: '<p>one</p>' });
    area().focus();
    // Not `type`, which waits for the screen to settle: a form may be read right after a key,
    // before anything is drawn again.
    document.execCommand('insertText', false, 'Wave ');
    expect(fields()).toEqual({ message: control.value });
    // Two values that are both out of date would be equal as well, so the new word is looked for.
    expect(control.value).toContain('Wave');
    control.setValue('<p>two</p>');
    expect(fields()).toEqual({ message: '<p>two</p>' });
    await press(button('Edit as HTML'));
    source().select();
    await type('three');
    expect(fields()).toEqual({ message: 'three' });
  });

  it('opens with the source of the text when the user wants that, and can change over', async () => {
    // The setting has to be there before the editor opens, as it decides about the mode to begin
    // with.
    await CoreConfig.instance.set(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, 0);
    const { control } = await open('<p>one</p>');
    expect([source().value, source().placeholder]).toEqual(['<p>one</p>', 'Your message']);
    expect(button('Bold').disabled).toBe(true);

    source().select();
    await type('<h3>two</h3>');
    await press(button('Edit as HTML'));
    expect(area().innerHTML).toBe('<h3>two</h3>');
    expect(document.activeElement).toBe(area());
    await press(button('Edit as HTML'));
    expect([source().value, control.value]).toEqual(['<h3>two</h3>', '<h3>two</h3>']);
  });

  it('keeps the lines of who writes plain text', async () => {
    await CoreConfig.instance.set(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, 0);
    const { control } = await open();
    await type('one\ntwo');
    // The field keeps the line break as typed. Without any tags `textOfSource` writes `<br>` for
    // it, so "one\ntwo" becomes "one<br>two"; a source with tags keeps its own line breaks.
    expect([source().value, control.value]).toEqual(['one\ntwo', 'one<br>two']);
    control.setValue('');
    await screen.whenStable();
    expect(source().value).toBe('');
  });

  it('leaves a text with marks of its own as it is typed', async () => {
    const { control, plain } = await open('= Knots =');
    // Switched while the editor is open, so it has to change over to the text field and carry the
    // text along.
    plain.set(true);
    await eventually(() => expect(source()?.value).toBe('= Knots ='));
    source().select();
    await type('= Knots =\n* reef & [[bowline]]');
    // No `<br>` and no `&amp;`: in this mode the line break and the `&` reach the control
    // untouched.
    expect(control.value).toBe('= Knots =\n* reef & [[bowline]]');
    expect(document.querySelector('core-rich-text-toolbar')).toBeNull();
  });

  it('runs nothing of a text that somebody else wrote', async () => {
    const hacked = vi.fn();
    Object.assign(window, { hacked });
    await open(HOSTILE_HTML.map(([, html]) => html).join('') + '<p>safe</p>');
    await type('x');
    // Handlers of pictures that fail to load run later than the insertion, so a check at once
    // would miss them.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(hacked).not.toHaveBeenCalled();
    // An empty area would run nothing either. This shows that the text did arrive.
    expect(area().textContent).toContain('safe');
  });

  // Each case follows `pastedContent`. In the second, the `<b>` with normal weight is unwrapped,
  // the span with 700 gets a `<strong>`, and spans without attributes vanish in `textOfArea`. In
  // the third, "·" makes a `ul` and "1." a nested `ol` in the entry "a". "c" goes back to level 1
  // and finds the `ul` still open. "2)" is on level 1 too but asks for an `ol`, so a new list
  // begins.
  it.each([
    {
      name: 'paragraphs, without the pictures that only this device has',
      copied: '<p class=a>a</p>\r\n\r\n<p><img src="file:///C:/a.jpg">b</p>\r\n',
      pasted: '<p class="a">a</p><p>b</p>',
    },
    {
      name: 'bold and slanted words, and no others',
      copied:
        '<b style="font-weight:normal"><p><span style="font-weight:400">a</span> <span style="font-weight:700">b</span> <span style="font-style:italic">c</span></p></b>',
      pasted: '<p>a <strong>b</strong> <em>c</em></p>',
    },
    {
      name: 'lists that are paragraphs with signs',
      copied: [
        ['level1', '·', 'a'],
        ['level2', '1.', 'b'],
        ['level1', '·', 'c'],
        ['level1', '2)', 'd'],
      ]
        .map(
          ([level, sign, text]) =>
            `<p style='mso-list:l0 ${level} lfo1'><span style='mso-list:Ignore'>${sign}<span>&nbsp; </span></span>${text}</p>\n`,
        )
        .join(''),
      pasted: '<ul><li>a<ol><li>b</li></ol></li><li>c</li></ul><ol><li>d</li></ol>',
    },
  ])('takes over from a text processor $name', async ({ copied, pasted }) => {
    const { control } = await open();
    area().focus();
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', copied);
    // A scripted paste inserts nothing by itself. What arrives in the control is the work of the
    // editor's own handler.
    area().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    expect(control.value).toBe(pasted);
  });

  // The second address is that of a document, whose `src` is set aside by removing it. A removed
  // attribute comes back at the end, so `src` stands last here.
  it.each(['src="https://video.example/1" allow="camera"', 'width="300" src="https://files.example/1.pdf"'])(
    'leaves a frame as its author made it: %s',
    async (attributes) => {
      const { control } = await open(`<iframe ${attributes}></iframe><p>a</p>`);
      // The frame in the area is restricted with a `sandbox` that the author didn't write. The
      // control must get the frame without it, and with the author's own `allow`.
      expect(area().querySelector('iframe')?.getAttribute('sandbox')).toBeTruthy();
      select(area().lastChild!);
      await type('b');
      expect(control.value).toBe(`<iframe ${attributes}></iframe><p>b</p>`);
    },
  );

  describe('on a site', () => {
    let demo: DemoSite;

    beforeEach(async () => {
      demo = demoSite();
      // In the app this code is loaded later than the site.
      const name = 'CoreRichTextEditorComponent';
      const schema = siteSchemas.get(name)!;
      // Signing in without this schema gives a site that doesn't know the editor's table yet. The
      // schema is back before any editor opens, so the table has to be made then.
      siteSchemas.delete(name);
      await signIn(demo);
      siteSchemas.set(name, schema);
    });

    it('shows files of the site, and keeps every token out of the text', async () => {
      const file = `${demo.url}/webservice/pluginfile.php/21004/mod_page/content/0/harbour.jpg`;
      const token = CoreSites.instance.getCurrentSite()!.token!;
      const text = `<p><img src="${file}" alt="Harbour"></p><p>a</p>`;
      const { control } = await open(text);
      // At first `src` is '', set by `setFilesAside`, and `showFile` fills it later. Waiting for
      // any value is therefore enough.
      await eventually(() => expect(area().querySelector('img')?.getAttribute('src')).toBeTruthy());
      expect(area().querySelector('img')?.getAttribute('src')).not.toBe(file);

      select(area().lastChild!);
      await type('b');
      expect(control.value).toBe(text.replace('<p>a</p>', '<p>b</p>'));

      const clipboardData = new DataTransfer();
      clipboardData.setData(
        'text/html',
        `<img src="${file}?token=${token}&amp;offline=1"><a href="${demo.url}/tokenpluginfile.php/k3y/1/a.pdf">x</a>`,
      );
      area().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
      // The closing quote belongs to the check: nothing of the query may follow the address.
      expect(control.value).toContain(`src="${file}"`);
      expect(control.value).toContain(`href="${demo.url}/pluginfile.php/1/a.pdf"`);
      expect(control.value).not.toContain(token);
    });

    it('gives no token away when its text is cut out', async () => {
      const text = `<p>a <img src="${demo.url}/webservice/pluginfile.php/21004/mod_page/content/0/harbour.jpg"></p>`;
      const { control } = await open(text);
      await eventually(() => expect(area().querySelector('img')?.getAttribute('src')).toContain('offline=1'));
      select(area());
      const clipboardData = new DataTransfer();
      area().dispatchEvent(new ClipboardEvent('cut', { clipboardData, bubbles: true, cancelable: true }));
      // The scripted event neither copies nor deletes. So listeners have to fill the clipboard,
      // with the plain address, and empty the area too.
      expect([clipboardData.getData('text/html'), control.value]).toEqual([text, '']);
    });

    it('shows what is copied from other texts of the app, by its plain address', async () => {
      const file = `${demo.url}/webservice/pluginfile.php/21004/mod_page/content/0/harbour.jpg`;
      const { control } = await open('<p>a</p>');
      select(area().lastChild!);
      const clipboardData = new DataTransfer();
      // `restoreAddresses` has to run before the cleaning. Otherwise the picture would count with
      // its `file:` address, lose it, and be dropped as out of reach. The colour goes with
      // `dropForeignStyle`.
      clipboardData.setData('text/html', `<img style="color: white" src="file:///a.jpg" data-original-src="${file}">`);
      area().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
      expect(control.value).toBe(`<p><img src="${file}"></p>`);
      await eventually(() => expect(area().querySelector('img')?.getAttribute('src')).toBeTruthy());
    });

    it('takes a copied video over by its own address, without the token of the player', async () => {
      const video = `https://${EXTERNAL_SERVICES.sitePlayerHost}/video/1234`;
      const site = CoreSites.instance.getCurrentSite()!;
      const frame = document.createElement('iframe');
      frame.src = video;
      await treatFrame(frame, site);
      // Makes sure that the copied frame does carry the token; without that the last check would
      // prove nothing.
      expect(frame.src).toContain(site.token);

      const { control } = await open('<p>a</p>');
      select(area().lastChild!);
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/html', frame.outerHTML);
      area().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
      expect(control.value).toContain(`src="${video}"`);
      expect(control.value).not.toContain(site.token);
    });

    /** The screen goes away at once, as when the app is closed. */
    async function closeAndOpen(text = '', inputs: { reply?: number } = {}): Promise<Screen> {
      // Nothing is awaited between the typing and this, so what was written has to outlive a
      // screen that closes before a delayed save.
      screen.destroy();
      return open(text, { autoSave: true, ...inputs });
    }

    it('keeps what was written until the form is sent or given up', async () => {
      await open('', { autoSave: true });
      await type('Forty lugworms');
      const { control, changes } = await closeAndOpen();
      await eventually(() => expect(control.value).toBe('<p>Forty lugworms</p>'));
      await screen.whenStable();
      // A restored draft does count as a change, and exactly one, so that the screen learns of a
      // text it didn't set.
      expect([area().innerHTML, changes]).toEqual(['<p>Forty lugworms</p>', ['<p>Forty lugworms</p>']]);
      expect(info()).toContain('wrote earlier');

      // A form other than the editor's own: the draft has to outlast this.
      CoreEvents.trigger(CoreEvents.FORM_ACTION, { action: 'submit', form: document.createElement('form') });
      const again = await closeAndOpen();
      await eventually(() => expect(again.control.value).toBe('<p>Forty lugworms</p>'));

      // The own form ends the draft even when it was sent offline.
      CoreEvents.trigger(CoreEvents.FORM_ACTION, { action: 'submit', form: find('form'), online: false });
      const fresh = await closeAndOpen();
      await settled();
      expect([fresh.control.value, info()]).toEqual(['', '']);
    });

    it('keeps it when the device stops without a word', async () => {
      const db = CoreSites.instance.getCurrentSite()!.getDb();
      await open('', { autoSave: true });
      await type('Forty');
      // The draft must be stored by now, for the screen is only taken out of the page and not
      // destroyed. That is also why `open` is used below and not `closeAndOpen`.
      await eventually(async () => expect(await db.getAllRecords('editor_drafts')).toHaveLength(1));
      screen.nativeElement.remove();
      await restartClient();
      await CoreSites.instance.restoreSession();
      const { control } = await open('', { autoSave: true });
      await eventually(() => expect(control.value).toBe('<p>Forty</p>'));
    });

    it('says that it cannot be kept, only as long as that is so', async () => {
      const db = CoreSites.instance.getCurrentSite()!.getDb();
      await open('', { autoSave: true });
      await type('Forty');
      await eventually(async () => expect(await db.getAllRecords('editor_drafts')).toHaveLength(1));
      // Makes the next save fail. The message has to go again with the first save that works,
      // after the table has its name back.
      await db.execute('ALTER TABLE editor_drafts RENAME TO away');
      await type(' lugworms');
      await eventually(() => expect(info()).toContain("can't be saved"));
      await db.execute('ALTER TABLE away RENAME TO editor_drafts');
      await type(' and a tern');
      await eventually(() => expect(info()).toBe(''));
    });

    it('belongs to one item only', async () => {
      await open('', { autoSave: true });
      await type('Forty');
      // Differs from the first screen only in `reply`, which is enough to keep the draft away.
      const { control } = await closeAndOpen('', { reply: 2 });
      await settled();
      expect(control.value).toBe('');
    });

    it('ends with its form, also when the screen emptied the field before', async () => {
      const { control } = await open('', { autoSave: true });
      await type('Forty');
      control.setValue('');
      CoreEvents.trigger(CoreEvents.FORM_ACTION, { action: 'submit', form: find('form'), online: true });
      await settled();
      expect([control.value, info()]).toEqual(['', '']);
    });

    it('never puts a draft over a newer text, nor drops it', async () => {
      await open('<p>first</p>', { autoSave: true });
      select(area().firstChild!);
      await type('mine');
      const { control } = await closeAndOpen('<p>second, by another teacher</p>');
      // "mine" was written on top of "first", but the screen now brings "second". The editor
      // leaves the newer text in place and offers the draft instead.
      await eventually(() => expect(info()).toContain('another text'));
      expect(control.value).toBe('<p>second, by another teacher</p>');

      select(area().firstChild!);
      await type('third');
      // The button exchanges the two texts: "mine" comes in and "third" is on offer, and the next
      // press turns it round again.
      await press(find('.core-rte-info-message button'));
      expect(control.value).toBe('<p>mine</p>');
      await press(find('.core-rte-info-message button'));
      expect(control.value).toBe('<p>third</p>');

      // The screen brings the same text on which "third" was written, so that draft returns by
      // itself, and "mine" is still on offer.
      const later = await closeAndOpen('<p>second, by another teacher</p>');
      await eventually(() => expect(later.control.value).toBe('<p>third</p>'));
      await screen.whenStable();
      await press(find('.core-rte-info-message button'));
      expect(later.control.value).toBe('<p>mine</p>');
    });

    it('offers what was written while the screen still loaded its text', async () => {
      const { control } = await open('', { autoSave: true });
      await type('early');
      // The text of the screen wins, though the user was first; "early" is offered and not lost.
      control.setValue('<p>loaded</p>');
      await eventually(() => expect(info()).toContain('another text'));
      expect(control.value).toBe('<p>loaded</p>');
    });

    /** A draft would be back by now. */
    async function settled(): Promise<void> {
      // Reads of the same table give the editor's own reads and writes time to finish. Tests that
      // expect no draft need this: their field is empty from the start, so `eventually` would be
      // content at once.
      const db = CoreSites.instance.getCurrentSite()!.getDb();
      for (let i = 0; i < 5; i++) {
        await db.getAllRecords('editor_drafts');
      }
      await screen.whenStable();
    }
  });
});
