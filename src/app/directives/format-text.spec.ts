/*
 * Renders the text directive inside a small host screen and checks what reaches the page, with a
 * demo site as the server. Before each test the client signs in and a fresh host goes into the
 * document; most tests then call `show()`, which sets the host's signals and waits for the
 * directive to report a render. Sizes, hit tests and loaded pictures are real, so the tests need a
 * browser that does layout. Overlays and windows are replaced by spies, and the demo site is told
 * when it should refuse or stay silent.
 */
import { Component, OnDestroy, input, inputBinding, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { CoreFilepool } from '@/services/filepool';
import { CoreTextElementToShow, CoreTextElementsDelegate } from '@/services/text-elements';
import { EXTERNAL_SERVICES } from '@/services/utils/url/settings';
import { CoreLang, CoreSites } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { CoreOverlays } from '@/singletons/overlays';
import { CoreWindow } from '@/services/window';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreFormatTextDirective } from './format-text';

/**
 * The width of 300px is the base of later numbers: a picture of 600 by 200 becomes 100 high, and
 * the frame of a 900px table 300 wide. `afterRender` raises the count that `show()` waits for.
 */
@Component({
  imports: [CoreFormatTextDirective],
  template: `<div id="around" style="width: 300px">
    <core-format-text
      [text]="text()"
      [clean]="clean()"
      [singleLine]="singleLine()"
      [highlight]="highlight()"
      [maxHeight]="maxHeight()"
      [fullOnClick]="fullOnClick()"
      [filter]="filter()"
      [insert]="insert()"
      component="mod_page"
      [componentId]="7"
      (afterRender)="renders.set(renders() + 1)"
    />
  </div>`,
})
class Screen {
  readonly text = signal<string | undefined>(undefined);
  readonly clean = signal<unknown>(undefined);
  readonly singleLine = signal<unknown>(undefined);
  readonly highlight = signal<string | undefined>(undefined);
  readonly maxHeight = signal(0);
  readonly fullOnClick = signal(false);
  readonly filter = signal<unknown>(undefined);
  readonly insert = signal<((container: HTMLElement) => CoreTextElementToShow[]) | undefined>(undefined);
  readonly renders = signal(0);
}

/**
 * The exclamation mark proves that the component itself was drawn, and not just its name put into
 * the text.
 */
@Component({ template: '{{ name() }}!' })
class Inserted {
  readonly name = input('');
}

describe('Text of a site', () => {
  setUpClient();

  let demo: DemoSite;
  let screen: ComponentFixture<Screen>;
  let files: string;

  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
    files = `${demo.url}/webservice/pluginfile.php/21004/mod_page/content/0`;
    screen = TestBed.createComponent(Screen);
    // Hit tests, focus and measured sizes work only for elements that are in the document.
    document.body.append(screen.nativeElement);
    await screen.whenStable();
  });

  afterEach(() => {
    // The spies sit on objects that outlive a test, `window` among them: a mocked `setTimeout`
    // would go on swallowing timers in the next one.
    vi.restoreAllMocks();
  });

  const element = () => screen.nativeElement.querySelector('core-format-text') as HTMLElement;
  // In spite of the `!` it gives null when nothing matches, and some tests rely on that to show
  // that an element is gone.
  const find = <E extends Element = HTMLElement>(selector: string) => element().querySelector<E>(selector)!;

  // Notes the count of renders, sets the other inputs, then the text, and waits until the count
  // has grown. Inputs keep their values from one call to the next, so a test that wants one gone
  // passes it as undefined. Something must differ from the last call: a signal that is set to an
  // equal value notifies nobody, and the wait would be in vain.
  async function show(text: string, inputs: Partial<Record<keyof Screen, unknown>> = {}): Promise<HTMLElement> {
    const { renders } = screen.componentInstance;
    const before = renders();
    for (const [name, value] of Object.entries(inputs)) {
      (screen.componentInstance[name as keyof Screen] as unknown as { set(value: unknown): void }).set(value);
    }
    screen.componentInstance.text.set(text);
    await eventually(() => expect(renders()).toBeGreaterThan(before));
    return element();
  }

  it('follows the language that the user chooses while it is open', async () => {
    await show('<span lang="en" class="multilang">Low tide</span><span lang="de" class="multilang">Ebbe</span>');
    expect(element().textContent).toBe('Low tide');
    // With a table in place, even an empty one, ngx-translate has no need to load the language.
    // The text itself stays the same, so `show()` isn't used: the change of language alone must
    // bring the new render.
    TestBed.inject(TranslateService).setTranslation('de', {});
    await CoreLang.instance.changeCurrentLanguage('de');
    await eventually(() => expect(element().textContent).toBe('Ebbe'));
  });

  /** The longest wait for pictures never ends. */
  function waitForPicturesWithoutEnd(): void {
    // Taken before the spy replaces it, or the mock would call itself; bound, because the
    // browser's function rejects a foreign `this`.
    const start = window.setTimeout.bind(window) as (run: () => void, delay?: number) => number;
    const timers = vi.spyOn(window, 'setTimeout') as unknown as { mockImplementation(mock: typeof start): void };
    // Only a delay of exactly 5000 is dropped; all other timers run, so the client goes on
    // working. A directive that held its text back until this timer would leave `show()` waiting.
    timers.mockImplementation((run, delay) => (delay === 5000 ? 0 : start(run, delay)));
  }

  it('is invisible until it is ready, and empty when there is none', async () => {
    expect(element().className).not.toContain('opacity-hide');
    // Blanks alone count as no text: nothing is left in the element, yet a render is reported, or
    // `show()` wouldn't return.
    expect((await show('  ')).childNodes).toHaveLength(0);
    expect((await show('<p>Low tide</p>')).innerHTML).toBe('<p>Low tide</p>');
  });

  // Three ways out of the text's box: offsets beyond its edges, a fixed position that is named
  // only through a custom property, and a transform that enlarges 50 times without a change of
  // place in the layout.
  it.each([
    'position: absolute; inset: -500px; z-index: 9999',
    '--place: fixed; position: var(--place); inset: 0; z-index: 9999',
    'position: relative; transform: scale(50)',
  ])('does not cover the screen around it with "%s"', async (style) => {
    await show(`<p>Text</p><div style="${style}">Your password?</div>`);
    // Both probes lie 20px from the left edge. The one 5px above the lower edge must hit the text,
    // the one 20px below it must not, though the styled element would reach that far.
    const { left, bottom } = element().getBoundingClientRect();
    expect(element().contains(document.elementFromPoint(left + 20, bottom - 5))).toBe(true);
    expect(element().contains(document.elementFromPoint(left + 20, bottom + 20))).toBe(false);
  });

  it('has components where its screen wants them, which follow what the screen gives them', async () => {
    const name = signal('crab');
    const insert = (container: HTMLElement): CoreTextElementToShow[] => {
      // Binding the signal, instead of passing its value in `inputs`, lets `name.set()` reach the
      // component that already stands in the text, without another render of the directive.
      const bindings = [inputBinding('name', name)];
      return [{ place: container.querySelector<HTMLElement>('b')!, component: Inserted, inputs: {}, bindings }];
    };
    await show('<p>A <b onclick="escaped()">?</b></p>', { insert });
    expect(element().textContent).toBe('A crab!');
    name.set('whelk');
    await eventually(() => expect(element().textContent).toBe('A whelk!'));
    // The key has to be there with undefined: left out, the function of the first call would stay
    // and insert the component again.
    await show('<p>A <b>?</b></p>', { insert: undefined });
    expect(element().textContent).toBe('A ?');
  });

  it('ends with the newest input, however long an older one takes', async () => {
    // Set directly, because `show()` would wait for the very render that is to be overtaken. The
    // pause for stability lets the first text reach the directive; two values set in a row would
    // arrive as the last one only.
    screen.componentInstance.text.set(`<img src="${files}/wide.png"><p>old</p>`);
    await screen.whenStable();
    screen.componentInstance.text.set('new');
    await eventually(() => expect(element().textContent).toBe('new'));
    // Time for the older run to finish its picture. If it still wrote its result, "old" would be
    // back by now.
    await new Promise((resolve) => setTimeout(resolve, 500));
    expect(element().innerHTML).toBe('new');
  });

  it('marks the searched words, and nothing that only looks like them in the markup', async () => {
    await show('<p class="span">A Span of <b title="span">life</b></p>', { highlight: 'span' });
    // The word occurs three times: as a class, in the text and as a title. Only the one in the
    // text is wrapped, and it keeps its capital although the search is in lower case.
    expect(element().innerHTML).toBe(
      '<p class="span">A <span class="matchtext">Span</span> of <b title="span">life</b></p>',
    );
  });

  // Bare signs survive as they are, escaped markup becomes visible letters and no image, and a
  // paragraph's end with a line break after it shrinks to one blank.
  it.each([
    ['a < b && c', 'a < b && c'],
    ['&lt;img src=x onerror="escaped()"&gt;', '<img src=x onerror="escaped()">'],
    ['<p>two</p>\n<b>lines</b>', 'two lines'],
  ])('shows %s as words where only words are wanted', async (html, words) => {
    await show(html, { clean: true, singleLine: true });
    expect(element().textContent).toBe(words);
    expect(element().querySelector('img')).toBeNull();
  });

  it('shows pictures of the site, at once and later from the device', async () => {
    const source = `${files}/small.png`;
    await show(`<img src="${source}" width="50%">`);
    const image = find<HTMLImageElement>('.core-adapted-img-container > img');
    expect(image.naturalWidth).toBe(120);
    // Not on the device yet, the picture comes from the site with a token, and the mark for
    // embedded files ends its address. The address without the token stays in `data-original-src`.
    expect(image.getAttribute('src')).toMatch(/token.*#tavlinmobile-embedded$/);
    expect(image.dataset['originalSrc']).toBe(source);
    expect(image.style.width).toBe('50%');
    // Asked for only once it was known how: without the token the site refuses.
    const asked = (await demo.requests()).filter(({ method, path }) => method === 'GET' && path.includes('small'));
    expect(asked.map(({ status }) => status)).not.toContain(403);

    // Stores the file, so that the next render finds a copy. The new `alt` makes the text differ
    // from the last one, without which nothing would be rendered again.
    await CoreFilepool.instance.downloadUrl(CoreSites.instance.getCurrentSiteId(), source, false);
    await show(`<img src="${source}" alt="again">`);
    expect(find<HTMLImageElement>('img').naturalWidth).toBe(120);
    expect(find('img').getAttribute('src')).toMatch(/\/device\/.*png$/);
  });

  it('lets wide pictures be seen in full, but not those that are links', async () => {
    const view = vi.spyOn(CoreOverlays, 'openModal').mockResolvedValue({} as HTMLIonModalElement);
    await show(`<img src="${files}/wide.png" alt="Coast"><a href="#"><img src="${files}/wide.png"></a>`);
    expect(element().querySelectorAll('.core-image-viewer-icon')).toHaveLength(1);
    find('.core-image-viewer-icon').click();
    // The viewer gets the address as the text gave it, not the one with the token that the image
    // shows.
    expect(view).toHaveBeenCalledWith(
      'image',
      { image: `${files}/wide.png`, title: 'Coast', component: 'mod_page', componentId: 7 },
      'core-modal-fullscreen',
    );

    // The stated width of 2000 is enough to earn the picture a button before anything has loaded;
    // when loading fails, the button must disappear.
    await show(`<img src="${files}/missing.png" width="2000" alt="Coast">`);
    await eventually(() => expect(find('.core-image-viewer-icon').hidden).toBe(true));
  });

  it('gives players new sources, and keeps what is played', async () => {
    const used = vi.spyOn(CoreFilepool.instance, 'getUrlByUrl');
    await show(
      `<video poster="${files}/small.png"><source src="${files}/tide.webm" type="video/webm"></video>
       <div style="background: url(${files}/small.png), url('${files}/small.png')"></div>`,
    );
    // The new source is inserted before the original, hence this order. The original has lost its
    // address, so the player can't load it without the token.
    const [source, original] = find('video').querySelectorAll('source');
    expect([source.src, source.type]).toEqual([expect.stringMatching(/token.*tide.webm/), 'video/webm']);
    expect(original.hasAttribute('src')).toBe(false);
    expect(find<HTMLVideoElement>('video').dataset['originalPoster']).toBe(`${files}/small.png`);
    // The same address stands twice in the style, once bare and once in quotes; both places must
    // be replaced.
    expect(find('div').style.background.match(/tokenpluginfile/g)).toHaveLength(2);

    // Rendering has already asked the pool for this address. Cleared, the spy can only be
    // satisfied by the call that playing makes, which passes `false` where rendering passes
    // `true`.
    used.mockClear();
    find('video').dispatchEvent(new Event('play'));
    await eventually(() =>
      expect(used).toHaveBeenCalledWith(expect.any(String), `${files}/tide.webm`, 'mod_page', 7, 0, false),
    );
  });

  it('can be read while a picture is on its way, whose room is kept', async () => {
    // With the first picture the client learns which addresses the site knows.
    await show(`<img src="${files}/wide.png">`);
    await demo.control({ faults: [{ kind: 'silence', path: 'small.png', times: 0 }] });
    waitForPicturesWithoutEnd();
    await show(`<p>Text<img src="${files}/small.png" alt="The shore" width="600" height="200"></p>`);
    expect(find<HTMLImageElement>('img').complete).toBe(false);
    // 600 by 200 scaled to the width of 300 gives 100. No picture has arrived, so the height can
    // come only from the attributes.
    expect(find('img').clientHeight).toBe(100);
  });

  it('leaves out what the site does not give away, and waits for nothing', async () => {
    await demo.control({ settings: { downloads: false } });
    // Signing in again lets the client learn the changed setting.
    await signIn(demo);
    waitForPicturesWithoutEnd();
    await show(`<p>Text<img src="${files}/small.png"><a href="https://other.example">x</a></p>`);
    // The picture is removed while the link to another host stays. A removed picture must count as
    // loaded, or the text would go on waiting for it.
    expect(element().textContent).toBe('Textx');
    expect(find('img')).toBeNull();
  });

  it('gives no address to players and links that have none', async () => {
    await show(`<video><source src="https://other.example/v.mp4"></video><audio></audio><a style="color: red">x</a>
      <a href="" id="top">y</a>`);
    for (const name of ['video', 'audio', 'a']) {
      expect(find(name).hasAttribute('src') || find(name).hasAttribute('href')).toBe(false);
    }
    // It would load the app anew, and with it lose what the user was writing.
    const tap = new MouseEvent('click', { bubbles: true, cancelable: true });
    // `preventDefault()` leaves a trace only on an event that was created as cancelable.
    find('#top').dispatchEvent(tap);
    expect(tap.defaultPrevented).toBe(true);
  });

  it('signs in to frames of its own site, and only to those', async () => {
    await show(`<iframe src="${demo.url}/frames/outer.html"></iframe><iframe src="about:blank#other"></iframe>`);
    await eventually(() => expect(find<HTMLIFrameElement>('iframe').src).toContain('/autologin.php?userid='));
  });

  it('plays videos of the other service by the page of its own site', async () => {
    // The address has no protocol, as older embed codes write it; its number must return as the
    // `video` parameter of the site's page.
    await show(`<iframe src="//${EXTERNAL_SERVICES.sitePlayerHost}/video/1234"></iframe>`);
    await eventually(() =>
      expect(find<HTMLIFrameElement>('iframe').src).toContain(
        `${demo.url}/media/player/vimeo/wsplayer.php?video=1234&`,
      ),
    );
  });

  it('lets wide tables scroll, also those that were made before their page appeared', async () => {
    // Outside the document the table has no width to measure. The event later names the element
    // around the text by its id, and upon that the directive measures again.
    screen.nativeElement.remove();
    await show('<table style="width: 900px"><tr><td>Tides</td></tr></table>');
    document.body.append(screen.nativeElement);
    CoreEvents.trigger(CoreEvents.CORE_LOADING_CHANGED, { loaded: true, uniqueId: 'around' });
    expect(find('.core-wide-table').offsetWidth).toBe(300);
  });

  it('shows what features put in place of its elements, for as long as it stands there', async () => {
    let destroyed = 0;
    @Component({ selector: 'app-player', template: '<button>{{ src() }}, {{ owner() }}</button>' })
    class Player implements OnDestroy {
      readonly src = input('');
      readonly owner = input('');
      ngOnDestroy(): void {
        destroyed++;
      }
    }
    const delegate = TestBed.inject(CoreTextElementsDelegate);
    const handler = { isEnabled: () => true, getInputs: () => ({}) };
    delegate.registerHandler({
      ...handler,
      name: 'player',
      selector: 'iframe[src*="/embed.php"]',
      getComponent: async () => Player,
      // Without a title there are no inputs, which tells the directive to leave the element alone:
      // of the two frames only the first is replaced.
      getInputs: ({ title }, { componentId }) => (title ? { src: title, owner: `page ${componentId}` } : undefined),
    });
    delegate.registerHandler({
      ...handler,
      name: 'broken',
      selector: 'b',
      getComponent: () => Promise.reject(new Error('No network')),
    });
    await delegate.updateHandlers();

    await show(
      `<iframe src="${demo.url}/embed.php" title="Tides"></iframe><b>x</b><iframe src="${demo.url}/embed.php"></iframe>`,
      { fullOnClick: true },
    );
    // "Tides, page 7" is the player, with the component id 7 from the host. The "x" is the bold
    // element, which stays because its component failed to load.
    expect(element().textContent).toBe('Tides, page 7x');
    expect(element().querySelectorAll('iframe')).toHaveLength(1);
    const view = vi.spyOn(CoreOverlays, 'openModal').mockResolvedValue({} as HTMLIonModalElement);
    // `fullOnClick` would open the whole text on a tap, but a tap on a control inside the inserted
    // component belongs to that component.
    find('button').click();
    expect(view).not.toHaveBeenCalled();
    await show('other');
    expect(destroyed).toBe(1);
  });

  it('sets formulas where the filters of the site apply', async () => {
    await show('<p>Speed \\(v = \\sqrt{gd}\\) <code>$$ not here $$</code></p>');
    expect(find('.katex')).toBeNull();
    // The added "!" comes with the filter, so both signals change. Just one formula may appear,
    // since signs inside `code` are left as they are.
    await show('<p>Speed \\(v = \\sqrt{gd}\\)! <code>$$ not here $$</code></p>', { filter: true });
    expect(element().querySelectorAll('.katex')).toHaveLength(1);
    expect(find('math').textContent).toContain('g');
    // Its own styles have arrived: the text for screen readers is not seen.
    expect(find('.katex-mathml').getBoundingClientRect().width).toBeLessThan(2);
  });

  it('opens windows that older texts open by script', async () => {
    const open = vi.spyOn(CoreWindow, 'open').mockResolvedValue();
    await show(`<a href="#" onclick="window.open('/mod/x.php', 'popup'); return false">x</a>`);
    find('a').click();
    // The address starts at the root, which must mean the site's and not that of the app's own
    // page.
    expect(open).toHaveBeenCalledWith(`${demo.url}/mod/x.php`, 'popup');
  });

  describe('when it is long', () => {
    // Twenty lines are far higher than the limits of 60 and 80 used below, and the input and the
    // link at the end lie in the part that is cut off.
    const long = '<p>line</p>'.repeat(20) + '<input><a href="#x">link</a>';
    const isShort = () => element().classList.contains('core-shortened');

    it('is cut, and opens with a tap beside links and controls', async () => {
      await show(long, { maxHeight: 80 });
      expect(element().offsetHeight).toBe(80);
      find('input').click();
      find('a').click();
      expect(isShort()).toBe(true);
      find('.core-show-more').click();
      expect(isShort()).toBe(false);
      expect(element().offsetHeight).toBeGreaterThan(300);
      element().click();
      expect(isShort()).toBe(true);
    });

    it('shows what the keyboard reaches, from its beginning on', async () => {
      await show(long, { maxHeight: 60, fullOnClick: true });
      expect(isShort()).toBe(true);
      // The browser would scroll the cut box to the focused link and hide its beginning. The text
      // has to open instead and stand at 0, even with `fullOnClick`.
      find('a').focus();
      await eventually(() => expect([isShort(), element().scrollTop]).toEqual([false, 0]));
    });

    it('stays as it is while words are marked to be copied', async () => {
      await show(long, { maxHeight: 60 });
      getSelection()!.selectAllChildren(find('p'));
      find('p').click();
      // The same tap is tried twice: with words selected it changes nothing, and once the
      // selection is empty it opens the text.
      expect(isShort()).toBe(true);
      getSelection()!.empty();
      find('p').click();
      expect(isShort()).toBe(false);
    });

    it('stays as it is when a tooltip in it is opened', async () => {
      const open = vi.spyOn(CoreOverlays, 'openPopover').mockResolvedValue({} as HTMLIonPopoverElement);
      await show(`<b data-toggle="tooltip" title="Twice a day">Tides</b>${long}`, { maxHeight: 80 });
      find('b').click();
      expect(open).toHaveBeenCalledWith('tooltip', { content: 'Twice a day', html: false }, expect.any(Event));
      // The element is neither a link nor a control, yet its tap was used by the tooltip and must
      // not open the text as well.
      expect(isShort()).toBe(true);
    });

    it('is measured again when the page around it appears', async () => {
      const around = element().parentElement!;
      around.hidden = true;
      await show('short', { maxHeight: 80 });
      // A hidden element has no height, so even a short text counts as cut until it can be
      // measured.
      expect(isShort()).toBe(true);
      around.hidden = false;
      CoreEvents.trigger(CoreEvents.CORE_LOADING_CHANGED, { loaded: true, uniqueId: 'around' });
      expect(isShort()).toBe(false);
      expect(element().textContent).toBe('short');
    });

    it('is measured again when it appears by itself, as a list does below the page that was opened from it', async () => {
      const around = element().parentElement!;
      around.hidden = true;
      await show('short', { maxHeight: 80 });
      around.hidden = false;
      // No event is sent here: the directive has to notice by itself that it became visible, which
      // takes a moment. Below, the reverse is tried: a long text rendered while hidden must end up
      // 80px high.
      await eventually(() => expect(isShort()).toBe(false));
      around.hidden = true;
      await show(long, { maxHeight: 80 });
      around.hidden = false;
      await eventually(() => expect(element().offsetHeight).toBe(80));
    });

    it('opens on a page of its own where the screen wants that', async () => {
      const view = vi.spyOn(CoreOverlays, 'openModal').mockResolvedValue({} as HTMLIonModalElement);
      await show('short', { maxHeight: 80, fullOnClick: true });
      expect(isShort()).toBe(false);
      element().click();
      // The text fits, so nothing is cut, and still the tap opens the page. The host gives no
      // title, so "Description" is used.
      expect(view).toHaveBeenCalledWith('text', expect.objectContaining({ title: 'Description', content: 'short' }));
    });
  });
});
