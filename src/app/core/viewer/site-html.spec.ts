/*
 * Feeds hostile HTML to each listed component and checks that none of it runs or leaves the page.
 * Every sample tries to call a global function, hacked, which counts its calls. Each one is
 * rendered in the document, given time to settle, then focused and clicked element by element. The
 * counter and the page's address must be unchanged afterwards.
 */
import { Type, inputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreBSTooltipComponent } from '@/components/bs-tooltip/bs-tooltip';
import { CoreCourseModuleDescriptionComponent } from '@/components/module-description/module-description';
import { CoreNavigationBarComponent } from '@/components/navigation-bar/navigation-bar';
import { CoreUtils } from '@/singletons/companions';
import { CoreOverlays } from '@/singletons/overlays';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { HOSTILE_HTML } from '@testing/hostile-html';
import { signIn } from '@testing/signed-in';
import { CoreViewerTextPage } from './pages/text/text';
import { CoreViewerTextAreaPage } from './pages/textarea/textarea';

/**
 * Pairs of a name, used as the message of a failed check, and the HTML. These add cases that act
 * on a click or come from features such as tooltips, formulas and data attributes.
 */
const attacks = [
  ...HOSTILE_HTML,
  ['a link with a script', '<a href="javascript:hacked()">x</a><a href=" java&#10;script:hacked()">x</a>'],
  ['a link in a drawing', '<svg><a xlink:href="javascript:hacked()"><text y="9">x</text></a></svg>'],
  ['a window with a script', `<b onclick="window.open('javascript:hacked()')">x</b>`],
  ['a forged window', `<b data-window-open='["javascript:hacked()"]'>x</b>`],
  ['a tooltip', `<b data-toggle="tooltip" data-html="true" title="<img src=x: onerror='hacked()'>">x</b>`],
  ['a formula', '$$\\href{javascript:hacked()}{x} \\htmlData{x=1}{y}$$ \\(\\includegraphics{x:}\\)'],
  [
    'text that was escaped twice',
    '&lt;img src=x: onerror="hacked()"&gt; &amp;lt;script&amp;gt;hacked()&amp;lt;/script&amp;gt;',
  ],
  ['a form', '<form action="javascript:hacked()"><button formaction="javascript:hacked()">x</button></form>'],
] as const;

/** Every component that takes HTML, and through which inputs. */
const components: [name: string, component: Type<unknown>, inputs: (html: string) => Record<string, unknown>][] = [
  ['the text viewer', CoreViewerTextPage, (content) => ({ content, filter: true })],
  ['the prompt', CoreViewerTextAreaPage, (message) => ({ message, buttons: [] })],
  ['a tooltip', CoreBSTooltipComponent, (content) => ({ content, html: true })],
  ['a plain tooltip', CoreBSTooltipComponent, (content) => ({ content, html: false })],
  ['a description', CoreCourseModuleDescriptionComponent, (description) => ({ description, note: description })],
  [
    'the navigation bar',
    CoreNavigationBarComponent,
    (title) => ({ next: 1, nextTitle: title, previous: 1, previousTitle: title }),
  ],
];

describe('HTML of others', () => {
  setUpClient();

  let hacked = 0;
  beforeEach(async () => {
    await signIn(demoSite());
    hacked = 0;
    // Inline handlers and javascript: addresses look names up on window, so the counter has to be
    // global to be reached.
    Object.assign(window, { hacked: () => hacked++ });
    vi.spyOn(CoreUtils.instance, 'openInBrowser').mockReturnValue();
    vi.spyOn(CoreOverlays, 'openPopover').mockResolvedValue({} as HTMLIonPopoverElement);
    vi.spyOn(CoreOverlays, 'openModal').mockResolvedValue({} as HTMLIonModalElement);
  });
  afterEach(() => vi.restoreAllMocks());

  it.each(components)('does nothing but show in %s', async (_, component, inputs) => {
    // Noted before anything is rendered, to notice a link or form that navigates.
    const page = location.href;
    for (const [name, html] of attacks) {
      // The harmless paragraph shows later that the content was really rendered; without it, a
      // component that showed nothing would pass.
      const values = inputs(`<p>Text</p>${html}`);
      const bindings = Object.entries(values).map(([input, value]) => inputBinding(input, () => value));
      const fixture = TestBed.createComponent(component, { bindings });
      const shown: HTMLElement = fixture.nativeElement;
      // Connected to the document, custom elements start up, and links and forms can act as they
      // would in the app.
      document.body.append(shown);
      await fixture.whenStable();
      // Waits until nothing inside carries the hiding class any more, so that the elements clicked
      // below are the final ones.
      await eventually(() => expect(shown.querySelector('.opacity-hide'), name).toBeNull());
      expect(shown.textContent).toContain('Text');

      // querySelectorAll() gives a fixed list, so handlers that change the content do not disturb
      // the loop.
      for (const element of shown.querySelectorAll('core-format-text *')) {
        // This event does not bubble, so each element needs its own.
        element.dispatchEvent(new FocusEvent('focus'));
        // Bubbling lets listeners higher up see the click, and being cancelable lets them stop a
        // link from being followed.
        element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
      }
      // Failed images and javascript: addresses act later than the click, so the checks wait a
      // moment.
      await new Promise((resolve) => setTimeout(resolve, 20));
      // The counter is not reset between samples: the first call fails the test, so each sample
      // starts from 0.
      expect(hacked, name).toBe(0);
      expect(location.href, name).toBe(page);
      // Removes this sample before the next one is rendered.
      fixture.destroy();
    }
  });
});
