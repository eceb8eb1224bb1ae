/*
 * Runs the DOM helpers on real elements in the document and compares the markup or the values that
 * result; widths, focus and scroll positions need a page that is laid out. The second block is
 * about the question before a download. It fakes the platform, the network and the free space,
 * lets the user refuse, and looks at the text that was asked. So it tells three outcomes apart: no
 * question, a certain question, or an error.
 */
import { TestBed } from '@angular/core/testing';
import { CoreCanceledError, CoreError } from '@/classes/errors';
import { CoreApp, CoreFile } from '@/singletons/companions';
import { CoreOverlays } from '@/singletons/overlays';
import { setUpClient } from '@testing/client';
import { found } from '@testing/eventually';
import { CoreDomUtilsProvider } from './dom';
import type { CoreContentArea } from './dom/scroll';

describe('elements', () => {
  setUpClient();
  let dom: CoreDomUtilsProvider;
  beforeEach(() => (dom = TestBed.inject(CoreDomUtilsProvider)));

  // Only an element in the document can be focused and measured. It goes away with its test, so
  // the next one doesn't find it.
  function put(html: string): HTMLElement {
    const place = document.createElement('div');
    place.innerHTML = html;
    document.body.append(place);
    onTestFinished(() => place.remove());
    return place;
  }

  it('find the addresses of a style sheet', () => {
    const css = `a { b: url( "x/1.png" ) } c { d: URL('2.png'), url(3.png), url(3.png) }
      e { f: url(data:image/png;base64,AA), url("DATA:x"), url() }`;
    // Quotes and blanks around an address are dropped, and the case of url doesn't matter. Data
    // addresses and empty ones are left out, while 3.png is listed as often as it occurs.
    expect(dom.extractUrlsFromCSS(css)).toEqual(['x/1.png', '2.png', '3.png', '3.png']);
  });

  it('get other addresses by a map', () => {
    const replaced: string[] = [];
    const html = dom.restoreSourcesInHtml(
      '<img src="a%20b"><video poster="p"></video><a href="a b">1</a><a href="other">2</a>',
      { 'a b': 'new', p: 'poster' },
      (anchor, href) => replaced.push(anchor.textContent + href),
    );
    // An encoded address finds its decoded entry: a%20b is replaced by what the map has for "a b".
    // What the map lacks stays as it is, and the callback gets just the anchor that changed, with
    // its new address.
    expect(html).toBe('<img src="new"><video poster="poster"></video><a href="new">1</a><a href="other">2</a>');
    expect(replaced).toEqual(['1new']);
  });

  it('lose attributes with broken names', () => {
    // The parser reads two attributes here whose names contain a quote: a lone " and b"c. Both go,
    // the valid ones around them stay.
    expect(dom.fixHtml('<a href="x" " b"c="1" data-d="2">e</a>')).toBe('<a href="x" data-d="2">e</a>');
  });

  it('are removed and renamed', () => {
    expect(dom.removeElementFromHtml('<b>1</b><i><b>2</b></i>', 'b')).toBe('<i><b>2</b></i>');
    expect(dom.removeElementFromHtml('<b>1</b><i><b>2</b></i>', 'b', true)).toBe('<i></i>');
    const place = put('<p class="old older">x</p>');
    place.className = 'old';
    dom.replaceClassesInElement(place, { old: 'new' });
    // Whole class names count, so older is untouched. The container keeps its own old, as only
    // what is inside it is searched.
    expect(place.outerHTML).toBe('<div class="old"><p class="new older">x</p></div>');
  });

  it('move with all their text', () => {
    const place = put('<div>a<b>b</b></div><p>c</p>');
    dom.moveChildren(place.children[0], place.children[1], true);
    // The last argument puts the moved nodes before what is there already. The bare text a comes
    // along, which a walk over child elements would miss.
    expect(place.innerHTML).toBe('<div></div><p>a<b>b</b>c</p>');
  });

  it('open their tooltip on a tap, once', () => {
    const place = put(
      '<i data-toggle="tooltip" title="Tip">x</i><i data-toggle="tooltip" title="No" data-trigger="manual">y</i>' +
        '<a data-toggle="tooltip" title="Help" href="#">?</a><a data-toggle="tooltip" title="Link" href="https://s">z</a>',
    );
    dom.handleBootstrapTooltips(place);
    dom.handleBootstrapTooltips(place);
    // The title moves to another attribute, and the second call must not overwrite that with the
    // title that is now empty. A manual trigger and a link that leads somewhere are left alone; an
    // anchor with just # is treated like the first element.
    expect(Array.from(place.children, (element) => element.getAttribute('title'))).toEqual(['', 'No', '', 'Link']);
    expect(place.children[0].getAttribute('data-original-title')).toBe('Tip');
  });

  it('open their tooltip with the keyboard', () => {
    const open = vi.spyOn(CoreOverlays, 'openPopover').mockResolvedValue({} as HTMLIonPopoverElement);
    const place = put('<i data-toggle="tooltip" title="Tip">x</i>');
    dom.handleBootstrapTooltips(place);
    (place.children[0] as HTMLElement).focus();
    // An i element takes no focus by itself. The key reaches it only if the handler has made it
    // focusable.
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    expect(open).toHaveBeenCalledWith('tooltip', { content: 'Tip', html: false }, expect.any(Event));
    open.mockRestore();
  });

  it.each([
    ['100', '100px'],
    [1.5, '1.5px'],
    ['50%', '50%'],
    ['auto', 'auto'],
    ['2em', ''],
    ['', '0px'],
  ])('take %j as the size %j', (size, expected) => {
    expect(dom.formatPixelsSize(size)).toBe(expected);
  });

  it('are measured with or without what surrounds them', () => {
    const [element] = put('<div style="width: 100px; padding: 10px; margin: 5px; border: 2px solid">x</div>').children;
    const width = (...surround: boolean[]): number => dom.getElementWidth(element as HTMLElement, ...surround);
    // The margin adds 2 × 5 to 100. The inner measure takes padding and border off, 100 - 2 × 10 -
    // 2 × 2 = 76, but just those that are asked for, so the last one stays 100.
    expect([width(), width(false, true), width(true, false, true, true), width(false, false, false, true)]).toEqual([
      100, 110, 76, 100,
    ]);
  });

  it('give the data of a form', () => {
    const [form] =
      put(`<form><input name="text" value="a"><input name="text" value="b"><input type="checkbox" name="check">
      <input type="radio" name="none" value="1"><input type="radio" name="one" value="1" checked>
      <input type="radio" name="one" value="2"><input type="submit" name="send"><button name="go">x</button>
      <textarea name="area">c</textarea><input value="no name"></form>`).children;
    // The later of two text fields with one name wins. A checkbox gives a boolean even when
    // unchecked, while a radio group without a choice gives no entry.
    expect(dom.getDataFromForm(form as HTMLFormElement)).toEqual({ text: 'b', check: false, one: '1', area: 'c' });
  });

  // Unlike in getDataFromForm, an unchecked checkbox is absent here, so the hidden field before it
  // shows through with 0; when checked, its 1 replaces that. Names ending in [] are numbered
  // separately: a[] twice gives a[0] and a[1], and b[] starts at 0 again.
  it.each([
    ['<input name="a" value="1"><textarea name="b">2</textarea><input value="no name">', { a: '1', b: '2' }],
    ['<input type="hidden" name="a" value="0"><input type="checkbox" name="a" value="1">', { a: '0' }],
    ['<input type="hidden" name="a" value="0"><input type="checkbox" name="a" value="1" checked>', { a: '1' }],
    ['<input type="checkbox" name="a"><input type="checkbox" name="b" checked>', { b: 'on' }],
    ['<input type="radio" name="a" value="1"><input type="radio" name="a" value="2" checked>', { a: '2' }],
    ['<input type="radio" name="a" value="1">', {}],
    ['<select name="a"><option value="">-<option value="1">x</select>', { a: '' }],
    [
      '<select name="a[]" multiple><option selected>x<option>y<option selected>z<option selected disabled>w</select>',
      { 'a[0]': 'x', 'a[1]': 'z' },
    ],
    [
      '<input name="a[]" value="1"><input name="b[]" value="2"><input name="a[]" value="3">',
      { 'a[0]': '1', 'a[1]': '3', 'b[0]': '2' },
    ],
    ['<input name="a" disabled><fieldset name="c" disabled><select name="b"><option>x</select></fieldset>', {}],
    ['<button name="a" value="1">x</button><input type="submit" name="b" value="x"><output name="c">x</output>', {}],
    ['<ion-select><input type="hidden" class="aux-input" name="ion-sel-3" value="x"></ion-select>', {}],
    ['<div contenteditable="true"><input name="a" value="1"></div>', {}],
  ])('give the fields %s as a browser would send them', (html, fields) => {
    const [form] = put(`<form>${html}</form>`).children;
    expect(dom.readForm(form as HTMLFormElement)).toEqual(fields);
  });

  it('are scrolled to, also where the page lies outside of the scrolled element', async () => {
    const place = put(
      '<div style="height: 500px"></div><p class="core-input-error">x</p><div style="height: 900px"></div>',
    );
    const shadow = place.attachShadow({ mode: 'open' });
    // The scrolled element lies in the shadow tree and shows the page through the slot, so it
    // isn't among the parent elements of the paragraph. With 500px above it and a height of 100px,
    // the error is out of sight at first.
    shadow.innerHTML = '<main style="height: 100px; overflow: auto; position: relative"><slot></slot></main>';
    const scroller = shadow.querySelector('main') as HTMLElement;
    const content: CoreContentArea = {
      getScrollElement: async () => scroller,
      scrollToPoint: async (left, top) => scroller.scrollTo({ left, top }),
      scrollToTop: async () => undefined,
      scrollToBottom: async () => undefined,
    };
    expect(await dom.scrollToInputError(content)).toBe(true);
    const error = place.querySelector('p') as HTMLElement;
    await found(() => Math.abs(error.getBoundingClientRect().top - scroller.getBoundingClientRect().top) < 2);
    expect(await dom.scrollToElementBySelector(content, '.none')).toBe(false);
    expect(await dom.scrollToInputError(undefined)).toBe(false);
  });

  it('know their component', () => {
    const element = put('');
    const component = {};
    expect(dom.storeInstanceByElement(element, component)).toBe('0');
    expect(dom.getInstanceByElement(element)).toBe(component);
    dom.removeInstanceByElement(element);
    expect(dom.getInstanceByElement(element)).toBeUndefined();
  });
});

describe('a download', () => {
  setUpClient();
  const MB = 1024 * 1024;

  async function question(
    size: number,
    total: boolean,
    device: { free?: number; android?: boolean; limited?: boolean } = {},
    alwaysConfirm = false,
  ): Promise<string | undefined> {
    vi.spyOn(CoreApp.instance, 'isAndroid').mockReturnValue(!!device.android);
    vi.spyOn(CoreApp.instance, 'isNetworkAccessLimited').mockReturnValue(!!device.limited);
    const free = vi.spyOn(CoreFile.instance, 'calculateFreeSpace');
    if (device.free === undefined) {
      free.mockRejectedValue(new Error('unknown'));
    } else {
      free.mockResolvedValue(device.free);
    }
    const dom = TestBed.inject(CoreDomUtilsProvider);
    // The faked user refuses, so a question ends in a cancellation, which is swallowed below.
    // Other errors are passed on; that is how the refusal on Android reaches its test.
    const asked = vi.spyOn(dom, 'showConfirm').mockRejectedValue(new CoreCanceledError());
    const args = [undefined, undefined, undefined, undefined, alwaysConfirm] as const;
    await dom.confirmDownloadSize({ size, total }, ...args).catch((error: unknown) => {
      if (!(error instanceof CoreCanceledError)) {
        throw error;
      }
    });
    return asked.mock.calls[0]?.[0];
  }

  // 20 MB need no question, except on a limited network, and a sum that is only partly known asks
  // even at 1 MB. The free space is mentioned for 350 of 600 MB, but not for 100 of 600.
  it.each([
    ['small', 20 * MB, true, {}, undefined],
    ['large', 100 * MB, true, {}, 'This download is about 100 MB. Do you want to continue?'],
    ['of unknown size', -1, true, {}, 'The size of this download is unknown. Do you want to continue?'],
    ['partly known', MB, false, {}, 'This download is at least 1 MB. Do you want to continue?'],
    [
      'on a cellular network',
      20 * MB,
      true,
      { limited: true },
      'You are not connected to Wi-Fi. This download is about 20 MB. Do you want to continue?',
    ],
    [
      'that needs most of the free space',
      350 * MB,
      true,
      { free: 600 * MB },
      'This download is about 350 MB. You have about 600 MB free. Do you want to continue?',
    ],
    ['with room enough', 100 * MB, true, { free: 600 * MB }, 'This download is about 100 MB. Do you want to continue?'],
  ])('%s asks what it has to', async (_, size, total, device, expected) => {
    expect(await question(size, total, device)).toBe(expected);
  });

  it('asks always if that is wanted', async () => {
    expect(await question(0, true, {}, true)).toBe('The download is about to start. Do you want to continue?');
  });

  it('that would fill the device is refused on Android', async () => {
    // 6 MB would leave 9 of the 15 MB free and are refused; 4 MB would leave 11 and pass without a
    // question.
    await expect(question(6 * MB, true, { android: true, free: 15 * MB })).rejects.toBeInstanceOf(CoreError);
    expect(await question(4 * MB, true, { android: true, free: 15 * MB })).toBeUndefined();
  });
});
