/*
 * Runs the cleaning functions on hostile and ordinary markup in a real DOM and reads from the
 * resulting elements what was dropped and what stayed. Most tests send their HTML through `show`,
 * which attaches it to the page for a moment and hands back the detached element to query. The
 * counter `hacked` is raised by any sample script that runs, and starts at zero for each test.
 */
import { HOSTILE_HTML } from '@testing/hostile-html';
import { WINDOW_OPEN_ATTRIBUTE, cleanHtml, cleanHtmlToFragment, cleanPlainMarkup } from './clean-html';

/** Puts cleaned HTML into the page, as components do, and gives what it became. */
async function show(html: string): Promise<HTMLElement> {
  const place = document.createElement('div');
  document.body.append(place);
  place.innerHTML = cleanHtml(html);
  // Handlers such as `onerror` fire some time after the HTML is attached. Checked at once, markup
  // that does run would pass too.
  await new Promise((resolve) => setTimeout(resolve, 50));
  place.remove();
  return place;
}

describe('HTML of others', () => {
  let hacked = 0;
  beforeEach(() => {
    hacked = 0;
    Object.assign(window, { hacked: () => hacked++ });
  });

  it.each(HOSTILE_HTML)('does not run %s', async (_, html) => {
    const place = await show(html);
    expect(hacked).toBe(0);
    // What needs a click or a longer wait leaves the counter at 0, so its text has to be gone as
    // well.
    expect(place.innerHTML).not.toMatch(/hacked|srcdoc|javascript:/);
  });

  // With `null` the link stays but loses its `href`. `#part` passes because it doesn't begin with
  // a letter; `data:text/html,x` fails because letters that lead up to a colon must be one of the
  // listed schemes.
  it.each([
    ['javascript:alert(1)', null],
    [' JaVa&Tab;script:alert(1)', null],
    ['vbscript:x', null],
    ['data:text/html,x', null],
    ['https://site.example/a?b=1&c=2#d', 'https://site.example/a?b=1&c=2#d'],
    ['//other.example/a', '//other.example/a'],
    ['#part', '#part'],
    ['mailto:a@b.example', 'mailto:a@b.example'],
    ['tavlinmobile://https://site.example', 'tavlinmobile://https://site.example'],
  ])('keeps or drops the address %s of a link', async (address, kept) => {
    const place = await show(`<a href="${address}">x</a>`);
    expect(place.querySelector('a')?.getAttribute('href')).toBe(kept);
  });

  it('cannot send the page away or reach the screen around it', async () => {
    const place = await show(`
      <form action="https://evil.example"><input name="q1" formaction="https://evil.example" form="login"></form>
      <meta http-equiv="refresh" content="0;url=https://evil.example"><base href="https://evil.example">
      <link rel="stylesheet" href="https://evil.example/x.css"><style>body { display: none }</style>
      <div id="cover" style="position: fixed; inset: 0; color: red">Your password?</div>
      <iframe src="https://evil.example"></iframe>`);
    expect(place.querySelector('form, meta, base, link, style')).toBeNull();
    expect(place.innerHTML).not.toContain('display: none');
    // The field outlives the form around it, but `form="login"` would have tied it to another form
    // of the page.
    expect(place.querySelector('input')?.getAttributeNames()).toEqual(['name']);
    expect(place.querySelector<HTMLElement>('#cover')?.style.position).toBe('');
    // The colour shows that only `position` was taken out, not the whole `style`.
    expect(place.querySelector<HTMLElement>('#cover')?.style.color).toBe('red');
    expect(place.querySelector('iframe')?.getAttribute('sandbox')).not.toContain('top-navigation');
  });

  it('keeps pages of the app itself from reading what the app stores', async () => {
    const place = await show('<iframe src="/index.html"></iframe><object data="/index.html"></object>');
    const frames = Array.from(place.querySelectorAll('iframe'));
    // The object has become a frame too, hence two entries. A frame without `sandbox` would give
    // `undefined` here and fail.
    expect(frames.map((frame) => frame.getAttribute('sandbox')?.includes('allow-same-origin'))).toEqual([false, false]);
  });

  it('keeps what questions and texts are made of', () => {
    const html =
      '<div class="que" id="q1" style="width: 50%;"><label for="a">A</label><input type="radio" name="q1:1_answer" ' +
      'value="0" id="a" checked="checked"><select name="s"><option value="1">x</option></select>' +
      '<textarea name="t">y</textarea><table><tbody><tr><td>1</td></tr></tbody></table>' +
      '<video controls="controls" poster="https://a.example/p.png"><source src="https://a.example/v.mp4"><track src="https://a.example/t.vtt"></video>' +
      '<math><mi>x</mi></math></div>';
    // Parsed by the same browser and compared as nodes, so the order of attributes doesn't matter.
    const place = document.createElement('div');
    place.innerHTML = html;
    const cleaned = document.createElement('div');
    cleaned.append(cleanHtmlToFragment(html));
    expect(cleaned.isEqualNode(place)).toBe(true);
  });

  it.each([
    ['/files/report.pdf?forcedownload=1', 'report.pdf'],
    ['https://s.example/pluginfile.php?file=/1/a/Tide%20tables.PDF', 'Tide tables.PDF'],
  ])('shows %s as a link, since its frame would stay blank', async (address, name) => {
    // For the second address the name comes from the `file` parameter: `/1/a/Tide tables.PDF` is
    // cut after its last slash. The `embed` inside the object goes along with it.
    for (const html of [`<iframe src="${address}"></iframe>`, `<object data="${address}"><embed src="x"></object>`]) {
      const place = await show(html);
      expect(place.querySelector('iframe')).toBeNull();
      expect(place.querySelector('a')?.getAttribute('href')).toBe(address);
      expect(place.textContent).toBe(name);
    }
  });

  it('keeps ids and names, but none that would take the place of what the app asks of the page or a form', async () => {
    // A form in the page, since fields become properties of the form around them: an input named
    // `querySelector` would hide that method.
    const place = document.createElement('form');
    document.body.append(place);
    place.innerHTML = cleanHtml(`
      <h2 id="title">x</h2><a name="body">x</a><input id="name" name="action"><textarea name="title"></textarea>
      <input name="querySelector"><button id="removeChild"></button><img id="closest" name="cookie" alt="">
      <iframe name="body"></iframe><form><input name="getAttribute"></form>`);
    const names = Array.from(place.childNodes).flatMap((node) =>
      node instanceof Element ? [node.id, node.getAttribute('name')].filter(Boolean) : [],
    );
    // In document order, id before name. `name`, `action` and `title` stay on fields although a
    // form has such properties, and `body` stays on a link, which `document` doesn't look up by
    // name.
    expect(names).toEqual(['title', 'body', 'name', 'action', 'title']);
    expect(document.body).toBeInstanceOf(HTMLBodyElement);
    expect(typeof document.cookie).toBe('string');
    expect(place.closest('form')).toBe(place);
    place.remove();
  });

  it('remembers which window a click opened, and only that', async () => {
    const place = await show(`<a href="#" onclick="window.open('https://a.example/x', 'pop'); return false;">x</a>
      <b onclick="window.openWindowSafely('https://a.example'); hacked()">y</b><i ${WINDOW_OPEN_ATTRIBUTE}="[]">z</i>`);
    expect(place.querySelector('a')?.getAttribute(WINDOW_OPEN_ATTRIBUTE)).toBe('["https://a.example/x","pop"]');
    // A second statement after the call keeps the pattern from matching, so nothing is remembered
    // and the script goes.
    expect(place.querySelector('b')?.getAttributeNames()).toEqual([]);
    // The attribute was written by the text itself: it is removed before any `onclick` is read.
    expect(place.querySelector('i')?.getAttributeNames()).toEqual([]);
  });

  it('is text with links in a dialog', () => {
    expect(
      cleanPlainMarkup(
        '<p>No <a href="https://a.example" target="_top">way</a><br><img src="https://a.example/x"><input></p>',
      ),
    ).toBe('<p>No <a href="https://a.example">way</a><br></p>');
  });
});
