/*
 * Runs the frame treatment against real iframes with pages of a demo site, and checks where opened
 * windows, clicked links and posted messages end up. A call of the fake `window.open`, a path
 * noted in `opened` or a new load of the frame tells the outcomes apart. Each test starts with a
 * new, detached frame and empty records; `show` attaches it, treats it and waits for its page.
 * Network changes are played by `reconnections` together with the forced offline state.
 */
import { Subject } from 'rxjs';
import { DeviceFileOpener } from '@/device/file-opener';
import { DeviceNetwork } from '@/device/network';
import { CoreApp } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { DemoSite, demoSite } from '@testing/demo-site';
import { CoreIframeUtils } from './iframe';

const reconnections = new Subject<void>();
const opened: string[] = [];

describe('Frames', () => {
  setUpClient(
    { provide: DeviceFileOpener, useValue: { open: async (path: string) => void opened.push(path) } },
    { provide: DeviceNetwork, useValue: { type: 'wifi', onConnect: () => reconnections } },
  );

  let site: DemoSite;
  let frame: HTMLIFrameElement;
  const openWindow = window.open;
  const inBrowser = vi.fn<(url?: string | URL) => null>(() => null);

  beforeEach(() => {
    site = demoSite();
    frame = document.createElement('iframe');
    // Emptied in place: the fake opener pushes to this same array.
    opened.length = 0;
    inBrowser.mockClear();
    window.open = inBrowser;
  });

  afterEach(() => {
    frame.parentElement?.remove();
    window.open = openWindow;
  });

  /** Shows a page in the frame and treats it, as the screens do. */
  async function show(path: string): Promise<Document> {
    const parent = document.createElement('div');
    frame.src = path.startsWith('/') ? `${site.url}${path}` : path;
    parent.append(frame);
    document.body.append(parent);
    // Its load listener is added before the one in `loaded`, so the page is already treated when
    // `show` resolves.
    CoreIframeUtils.instance.treatFrame(frame);
    return loaded();
  }

  async function loaded(): Promise<Document> {
    // Catches only the next load, so it must be called before that event fires. Setting `src`
    // loads later, which leaves time to call this right after a click or `open`.
    await new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
    return frame.contentDocument as Document;
  }

  function click(page: Document, selector: string): void {
    page.querySelector<HTMLElement>(selector)?.click();
  }

  it('a page gets no window of its own: what it opens goes to the browser', async () => {
    const page = await show('/frames/outer.html');
    const buttons = page.querySelectorAll('button');
    buttons[1].click();
    await eventually(() => expect(inBrowser).toHaveBeenCalledOnce());
    expect(inBrowser.mock.calls[0][0]).toBe(`${site.url}/frames/inner.html`);
    expect(page.defaultView?.open('x.html')).toBeNull();
  });

  it('a page that opens itself anew stays in its frame', async () => {
    const page = await show('/frames/outer.html');
    // The relative address is resolved against the frame's own: from /frames/outer.html it becomes
    // /frames/inner.html?x=1, the new `src`.
    page.defaultView?.open('inner.html?x=1', '_self');
    expect((await loaded()).title).toBe('The inner frame');
    expect(inBrowser).not.toHaveBeenCalled();
  });

  it.each([
    ['_blank', true],
    ['_top', true],
    ['_parent', true],
    ['_self', false],
  ])('a link for the window %s', async (target, leaves) => {
    const page = await show('/frames/outer.html');
    click(page, `a[target="${target}"]`);
    if (leaves) {
      await eventually(() => expect(inBrowser).toHaveBeenCalledOnce());
      // The first click put the app's listener on the link. If the second click added another one,
      // the browser would be called three times in all.
      click(page, `a[target="${target}"]`);
      await eventually(() => expect(inBrowser).toHaveBeenCalledTimes(2));
    } else {
      await loaded();
      expect(inBrowser).not.toHaveBeenCalled();
      expect(frame.src).toContain('/course/view.php');
    }
  });

  it('a link that the page handles itself is left to it', async () => {
    const page = await show('/frames/outer.html');
    // The app adds its listener to the link during the click, so it runs after this one and finds
    // the default already prevented.
    page.querySelector('a')?.addEventListener('click', (event) => event.preventDefault());
    const before = frame.src;
    click(page, 'a');
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(frame.src).toBe(before);
  });

  it('links in frames inside the frame are treated too', async () => {
    const page = await show('/frames/outer.html');
    const inner = page.querySelector('iframe') as HTMLIFrameElement;
    const innerPage = await eventually(() => {
      expect(inner.contentDocument?.querySelector('a')).toBeTruthy();
      return inner.contentDocument as Document;
    });
    // Treatment need not be done as soon as the link exists, and until then `open` is the
    // browser's own, hence the repeated tries.
    await eventually(() => expect(innerPage.defaultView?.open('https://s/a')).toBeNull());
    await eventually(() => expect(inBrowser.mock.calls[0]?.[0]).toBe('https://s/a'));
  });

  it('files of the device open in another app', async () => {
    const file = new URL('device/a.pdf', document.baseURI).href;
    await CoreIframeUtils.instance.windowOpen(file, '_blank');
    await CoreIframeUtils.instance.linkClicked({ href: file, target: '_top' });
    expect(opened).toEqual([file, file]);
    expect(inBrowser).not.toHaveBeenCalled();
  });

  it('hides what needs the network until the network is back', async () => {
    await show('/frames/inner.html');
    CoreApp.instance.setForceOffline(true);
    expect(CoreIframeUtils.instance.checkOnlineFrameInOffline(frame)).toBe(true);
    expect(CoreIframeUtils.instance.checkOnlineFrameInOffline(frame)).toBe(true);
    const warnings = () => frame.parentElement?.querySelectorAll('.core-iframe-offline-warning').length;
    expect([frame.className, warnings()]).toEqual(['core-iframe-offline-disabled', 1]);

    // A reconnection while the app is still forced offline changes nothing, and the subscription
    // stays for the next one.
    reconnections.next();
    expect(warnings()).toBe(1);

    CoreApp.instance.setForceOffline(false);
    reconnections.next();
    await loaded();
    expect([frame.className, warnings()]).toEqual(['', 0]);
    // The subscription must end once the frame is shown, or each hiding would leave one behind.
    expect(reconnections.observed).toBe(false);
  });

  it.each(['about:blank', 'data:text/html,x'])('never hides "%s"', (src) => {
    frame.src = src;
    CoreApp.instance.setForceOffline(true);
    expect(CoreIframeUtils.instance.checkOnlineFrameInOffline(frame)).toBe(false);
  });

  describe('messages', () => {
    // `data` is spread last, so that a case can replace the context.
    const message = (data: object, source: Window | null, origin = location.origin) =>
      CoreIframeUtils.instance.handleIframeMessage(
        new MessageEvent('message', {
          data: { environment: 'radudiduz', context: 'iframe', ...data },
          source,
          origin,
        }),
      );
    // Messages are handled without a frame element, so even a link with an empty target goes to
    // the browser and not into the frame.
    const link = { action: 'link_clicked', link: { href: 'https://s/a', target: '' } };
    const settled = () => new Promise((resolve) => setTimeout(resolve, 20));

    it('count only when they come from a frame on screen', async () => {
      await show('/frames/inner.html');
      const source = frame.contentWindow;
      // Dropped in turn for having no sender, for coming from the app's own window, for another
      // context, and for lacking the link or the address.
      message(link, null);
      message(link, window);
      message({ ...link, context: 'recaptcha' }, source);
      message({ action: 'link_clicked' }, source);
      message({ action: 'window_open' }, source);
      await settled();
      expect(inBrowser).not.toHaveBeenCalled();

      message(link, source);
      await eventually(() => expect(inBrowser).toHaveBeenCalledOnce());
    });

    it('of a web page open no files of the device', async () => {
      await show('/frames/inner.html');
      const open = { action: 'window_open', url: 'file:///secrets.txt', name: '' };
      // A web origin other than the app's is refused a local file; the origin `null` is no web
      // address, so the same message passes.
      message(open, frame.contentWindow, 'https://advertisement.example');
      await settled();
      expect(opened).toEqual([]);
      message(open, frame.contentWindow, 'null');
      await eventually(() => expect(opened).toHaveLength(1));
    });
  });
});
