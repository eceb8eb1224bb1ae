/*
 * Clicks links, items and buttons in small host components and checks where each address ends up.
 * Both openers of CoreUtils are replaced by recorders, so an expected result is a list of pairs:
 * the place, and the address, marked when it went through a sign-in page. The site, the recorded
 * list, the link handler and the forced setting are shared between tests and are set up or cleared
 * around each one. Following a link is asynchronous, so results are awaited.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { CoreFileHelper } from '@/services/file-helper';
import { CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreWindow } from '@/services/window';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreLinkDirective } from './link';

@Component({
  imports: [CoreLinkDirective, IonItem],
  template: `
    <a
      [attr.href]="href()"
      core-link
      [capture]="capture()"
      [inApp]="inApp()"
      [attr.auto-login]="mode()"
      [attr.data-open-in]="openIn()"
      >x</a
    >
    <ion-item [href]="href()" core-link>x</ion-item>
  `,
})
class Screen {
  readonly href = signal('');
  /**
   * Screens are asked only when this is set, so most tests leave it off and go straight to the
   * browser or the app.
   */
  readonly capture = signal(false);
  /**
   * Undefined leaves the choice to data-open-in and the forced setting; any other value, 'false'
   * included, overrides both.
   */
  readonly inApp = signal<unknown>(undefined);
  /**
   * Bound as an attribute, which the directive reads at the tap because its autoLogin input stays
   * unset. Null removes the attribute.
   */
  readonly mode = signal<string | null>(null);
  readonly openIn = signal<string | null>(null);
}

/** What the framework makes a link of by itself, without a look at the address. */
@Component({
  imports: [CoreLinkDirective, IonButton, IonItem],
  template: `
    <ion-item [href]="href()" core-link>x</ion-item>
    <ion-button [href]="href()" core-link>x</ion-button>
  `,
})
class FrameworkLinks {
  readonly href = signal('');
}

describe('A link', () => {
  setUpClient();

  let demo: DemoSite;
  /** Where each address was opened. */
  let opened: [where: string, url: string][];

  beforeEach(async () => {
    demo = demoSite();
    await signIn(demo);
    opened = [];
    const note = (where: string) => (url: string) => {
      // A sign-in address carries its target page in this parameter. Recording only the target
      // keeps the expectations free of the rest of that address, and reading the parameter undoes
      // one level of percent encoding.
      const page = new URL(url).searchParams.get('urltogo');
      opened.push([where, page ? `signed-in:${page}` : url]);
      return undefined;
    };
    vi.spyOn(CoreUtils.instance, 'openInBrowser').mockImplementation(note('browser'));
    vi.spyOn(CoreUtils.instance, 'openInApp').mockImplementation(note('app'));
  });

  afterEach(() => {
    // Handler and setting live on shared objects, so a value left behind would decide where the
    // links of later tests open.
    CoreWindow.linkHandler = undefined;
    delete CoreConstants.CONFIG.forceOpenLinksIn;
    vi.restoreAllMocks();
  });

  async function tap(inputs: Partial<Record<keyof Screen, unknown>>, selector = 'a'): Promise<Event> {
    const screen = TestBed.createComponent(Screen);
    // Values are set before the first wait, because the directive reads inApp only once, when it
    // starts.
    for (const [name, value] of Object.entries(inputs)) {
      (screen.componentInstance[name as keyof Screen] as unknown as { set(value: unknown): void }).set(value);
    }
    await screen.whenStable();
    // It must be cancelable, or preventDefault would have no effect, and must bubble to reach the
    // listener on the host. That listener runs after the directive's own, which ignores clicks
    // that are already prevented.
    const event = new MouseEvent('click', { bubbles: true, cancelable: true });
    // The page itself must stay, whatever the link does.
    screen.nativeElement.addEventListener('click', (click: Event) => click.preventDefault());
    screen.nativeElement.querySelector(selector).dispatchEvent(event);
    return event;
  }

  // Relative addresses are completed from the site, and one without a scheme takes the site's:
  // //other.example/x becomes http. Whatever already parses as an address, such as TEL:112, passes
  // unchanged.
  it.each([
    ['/mod/quiz/view.php?id=1', 'signed-in:SITE/mod/quiz/view.php?id=1'],
    ['course/view.php', 'signed-in:SITE/course/view.php'],
    ['//other.example/x', 'http://other.example/x'],
    ['https://other.example/100%25?a=%20b', 'https://other.example/100%25?a=%20b'],
    ['mailto:office@harbour.example', 'mailto:office@harbour.example'],
    ['sms:+441234', 'sms:+441234'],
    ['TEL:112', 'TEL:112'],
  ])('to %s opens the right page in the browser', async (href, url) => {
    // With capture on, a decoded copy is prepared for the screens. The browser must still get the
    // written form, so 100%25 may not turn into 100%.
    await tap({ href, capture: true });
    await eventually(() => expect(opened).toEqual([['browser', url.replace('SITE', demo.url)]]));
  });

  // An inApp value beats the setting, and the setting beats data-open-in. With mode "yes" or "no"
  // only inApp counts, so { openIn: 'app', mode: 'no' } still opens in the browser.
  it.each<[Partial<Record<keyof Screen, unknown>>, 'browser' | 'app' | undefined, string]>([
    [{ openIn: 'app' }, undefined, 'app'],
    [{ openIn: 'app' }, 'browser', 'browser'],
    [{ openIn: 'app', inApp: 'false' }, undefined, 'browser'],
    [{ openIn: 'app', mode: 'no' }, undefined, 'browser'],
    [{ inApp: 'true', mode: 'yes' }, 'browser', 'app'],
    [{}, 'app', 'app'],
  ])('with %o and the setting %s opens in the %s', async (inputs, setting, where) => {
    CoreConstants.CONFIG.forceOpenLinksIn = setting;
    await tap({ href: 'https://other.example/', ...inputs });
    const url = inputs.mode === 'yes' ? 'signed-in:https://other.example/' : 'https://other.example/';
    await eventually(() => expect(opened).toEqual([[where, url]]));
  });

  it('opens a screen of the app first, if there is one for it', async () => {
    const asked: string[] = [];
    // The first call returns 1 > 1, false, so the link goes on to the browser; the second returns
    // 2 > 1, true, and ends there. The third tap has no capture and never asks, which leaves two
    // questions and two opened pages.
    CoreWindow.linkHandler = async (url) => asked.push(url) > 1;
    await tap({ href: '/mod/forum/discuss.php?name=a%20b', capture: true });
    await tap({ href: '/mod/forum/discuss.php?name=a%20b', capture: true });
    await tap({ href: '/mod/forum/discuss.php?name=a%20b' });
    expect(asked).toEqual(Array(2).fill(`${demo.url}/mod/forum/discuss.php?name=a b`));
    await eventually(() => expect(opened).toHaveLength(2));
  });

  it('to a file of the site never shows the token to a browser', async () => {
    const file = `${demo.url}/webservice/pluginfile.php/21004/mod_page/content/0/Notes%20%231.txt?token=secret`;
    await tap({ href: file });
    const page = `${demo.url}/pluginfile.php/21004/mod_page/content/0/Notes%20%231.txt?`;
    await eventually(() => expect(opened).toEqual([['browser', `signed-in:${page}`]]));

    // A site gives only one key in some minutes. Without one the app fetches the file.
    const download = vi.spyOn(CoreFileHelper.instance, 'downloadAndOpenFile').mockResolvedValue();
    await tap({ href: file });
    await eventually(() => expect(download).toHaveBeenCalled());
    // The name is the last part of the path, decoded after the query is cut off. Decoding first
    // would turn %23 into # and cut the name short.
    expect(download.mock.calls[0][0]).toEqual({ fileurl: page, filename: 'Notes #1.txt' });
    // Still the one entry from the first tap: the download took the place of the browser.
    await eventually(() => expect(opened).toHaveLength(1));
  });

  it('opens addresses of list items too', async () => {
    await tap({ href: 'https://other.example/' }, 'ion-item');
    await eventually(() => expect(opened).toEqual([['browser', 'https://other.example/']]));
  });

  it.each([
    ['ion-item', 'javascript:void (window.scriptRan = true)'],
    ['ion-button', 'javascript:void (window.scriptRan = true)'],
    ['ion-item', ' Java\tScript:void (window.scriptRan = true)'],
  ])('in an %s never runs a script that a site put into its address', async (selector, href) => {
    const page = window as { scriptRan?: boolean };
    const screen = TestBed.createComponent(FrameworkLinks);
    // The inner link is drawn by the custom element itself, which needs to be in the document for
    // that.
    document.body.append(screen.nativeElement);
    screen.componentInstance.href.set(href);
    await screen.whenStable();
    // Retried until the inner link exists. The click starts inside the shadow root, where the real
    // address sits, and has to be stopped by the listener on the outer element.
    await eventually(() => screen.nativeElement.querySelector(selector).shadowRoot.querySelector('a').click());
    // Browsers run such a script in a task of its own.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(page.scriptRan).toBeUndefined();
    expect(opened).toEqual([]);
  });

  it('opens addresses as they are when nobody is signed in', async () => {
    await CoreSites.instance.logout();
    // Without a site both the sign-in mode and data-open-in are passed over; only inApp could move
    // this away from the browser.
    await tap({ href: 'https://other.example/', openIn: 'app', mode: 'yes' });
    await eventually(() => expect(opened).toEqual([['browser', 'https://other.example/']]));
  });
});
