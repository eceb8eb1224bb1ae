/*
 * Tests what the app hands to the world around it: in-app windows, other apps, the camera, the
 * clipboard and the browser. `device` swaps three device services for recording doubles, and its
 * factories also store each new double in `browser`, `opener` or `scanner`. A test therefore acts
 * through `CoreUtils` first and then reads from these variables what was asked, or pushes events
 * back through them. The three groups differ in the platform given to `setUpClient`, since the
 * same call may behave differently on Android, on iOS and in a browser.
 */
import { Subject } from 'rxjs';
import { DeviceClipboard } from '@/device/clipboard';
import { DeviceFileOpener } from '@/device/file-opener';
import { DeviceInAppBrowser, InAppBrowserEvent } from '@/device/in-app-browser';
import { DeviceQRScanner } from '@/device/qr-scanner';
import { CoreUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { nativeApp } from '@testing/device';

/** A browser of the device that tells what it is asked, and says what a test wants. */
class TestInAppBrowser {
  /**
   * Kept in the order of the calls, so comparing the whole list also proves that nothing else was
   * opened.
   */
  readonly asked: { url: string; target?: string; options?: unknown }[] = [];
  readonly events = new Subject<InAppBrowserEvent>();

  create(url: string, target?: string, options?: unknown) {
    this.asked.push({ url, target, options });
    // Every call returns a stream of its own that carries only its type: a `loadstop` pushed into
    // `events` never reaches a listener for `loadstart`. All windows share `events`, so an event
    // goes to each of them.
    const on = (type: string) => {
      const events = new Subject<InAppBrowserEvent>();
      this.events.subscribe((event) => event.type === type && events.next(event));
      return events;
    };
    // Closing sends no `exit` event; a test that needs one pushes it itself.
    return { on, close: () => undefined };
  }
}

/**
 * Notes the call before it decides the outcome, so refused files are listed too. With `works` off
 * it rejects with a plain object, not an `Error`.
 */
class TestFileOpener {
  readonly opened: string[][] = [];
  works = true;

  async open(...args: string[]): Promise<void> {
    this.opened.push(args);
    if (!this.works) {
      throw { status: 9, message: 'No app' };
    }
  }
}

class TestScanner {
  /**
   * A subject keeps nothing for later: a code sent before somebody subscribes is lost.
   */
  readonly codes = new Subject<string>();
  /**
   * Stays pending until the test resolves it, which leaves time to act while the permission is
   * still being asked for.
   */
  answer = Promise.withResolvers<{ authorized: boolean }>();
  shown = 0;

  prepare = () => this.answer.promise;
  scan = () => this.codes;
  show = async () => void this.shown++;
  hide = async () => undefined;
  destroy = async () => undefined;
}

let browser: TestInAppBrowser;
let opener: TestFileOpener;
let scanner: TestScanner;

/**
 * A factory runs when its service is first injected. Before that, the variable is undefined or
 * still holds the double of an earlier client.
 */
const device = [
  { provide: DeviceInAppBrowser, useFactory: () => (browser = new TestInAppBrowser()) },
  { provide: DeviceFileOpener, useFactory: () => (opener = new TestFileOpener()) },
  { provide: DeviceQRScanner, useFactory: () => (scanner = new TestScanner()) },
];

describe('outside the app', () => {
  // Tests below assign `window.open` directly, and restoring mocks does not undo a plain
  // assignment.
  const openWindow = window.open;
  afterEach(() => {
    window.open = openWindow;
  });

  describe('on Android', () => {
    setUpClient(nativeApp('android'), ...device);

    it('tells what happens in a browser window, in place of the starts that Android keeps to itself', () => {
      const loads: unknown[] = [];
      const exits: unknown[] = [];
      const listening = [
        CoreEvents.on<InAppBrowserEvent>(CoreEvents.IAB_LOAD_START, ({ url }) => loads.push(url)),
        CoreEvents.on(CoreEvents.IAB_EXIT, () => exits.push('exit')),
      ];
      CoreUtils.instance.openInApp('https://s/login');
      const say = (type: string, url?: string) => browser.events.next({ type, url });

      // Eleven different pages start, one more than the ten that may follow page 0 before its
      // address counts as new again.
      for (let page = 0; page <= 10; page++) {
        say('loadstart', `https://s/${page}`);
      }
      say('loadstop', 'https://s/10');
      say('loadstop', 'app://token=x');
      say('loadstop', 'https://s/0');
      expect(loads.slice(11)).toEqual(['app://token=x', 'https://s/0']);

      // Only the first `exit` counts, and it ends the listening: the late start must not raise the
      // number of loads above 11 + 2 = 13.
      say('exit');
      say('exit');
      say('loadstart', 'https://s/late');
      expect(exits).toEqual(['exit']);
      expect(loads).toHaveLength(13);
      listening.forEach((observer) => observer.off());
    });

    it('opens pages stored on the device in the app, where their pictures load', async () => {
      await CoreUtils.instance.openFile('file:///data/page.html');
      expect(browser.asked.at(-1)?.url).toBe('file:///data/page.html');
    });

    it('opens no address that holds a script, and a telephone number in its own program', async () => {
      CoreUtils.instance.overrideWindowOpen();
      // Neither capital letters nor a leading blank may hide the scheme, and an empty address
      // opens nothing either.
      for (const url of ['JavaScript:alert(1)', ' data:text/html,x', '']) {
        expect(CoreUtils.instance.openInApp(url)).toBeUndefined();
        CoreUtils.instance.openInBrowser(url);
      }
      CoreUtils.instance.openInBrowser('https://s');
      CoreUtils.instance.openInApp('tel:112');
      expect(browser.asked).toEqual(
        ['https://s/', 'tel:112'].map((url) => ({ url, target: '_system', options: undefined })),
      );
      // The refusals show an alert, which is answered here so that it does not stay open after the
      // test.
      await answerAlert('OK');
    });
  });

  describe('on iOS', () => {
    setUpClient(nativeApp('ios'), ...device);

    it('opens a window with what the web view needs', () => {
      CoreUtils.instance.openInApp('file:///a.html', { usewkwebview: 'no' });
      CoreUtils.instance.openInApp('file:///a.html', { location: 'yes', enableViewPortScale: 'no' });
      // `usewkwebview` stays "yes" even though the first call asks for "no". `location` and
      // `enableViewPortScale` are mere defaults, which the second call overrides.
      const always = { usewkwebview: 'yes', allowInlineMediaPlayback: 'yes' };
      expect(browser.asked.map(({ options }) => options)).toEqual([
        { ...always, enableViewPortScale: 'yes', location: 'no' },
        { ...always, enableViewPortScale: 'no', location: 'yes' },
      ]);
    });

    it('hands files to other apps by their true names', async () => {
      await CoreUtils.instance.openFile('ziruvazoriz://localhost/_app_file_/docs/my%20file%231.pdf');
      await CoreUtils.instance.openFile('file:///docs/100%.pdf');
      expect(opener.opened).toEqual([
        ['file:///docs/my file#1.pdf', 'application/pdf'],
        ['file:///docs/100%.pdf', 'application/pdf'],
      ]);
    });

    // The opener refuses in both cases, so the message depends on the name alone: "pdf" has a
    // known type, "xyz123" has none.
    it.each([
      ['file:///a.pdf', 'No app on this device can open this type of file.'],
      ['file:///a.xyz123', "This file can't be opened: its name doesn't say what type it is."],
    ])('says why %s does not open', async (path, message) => {
      // Opening one file first makes the client create its opener; without that, `works` would be
      // set on nothing, or on the double of an earlier client.
      void (await CoreUtils.instance.openFile('file:///warm-up.pdf'));
      opener.works = false;
      await expect(CoreUtils.instance.openFile(path)).rejects.toMatchObject({ message });
    });

    it('reads one code for everybody who waits', async () => {
      // Both calls come before the permission is answered, so the second has to join the scan that
      // is already under way.
      const scans = [CoreUtils.instance.startScanQR(), CoreUtils.instance.startScanQR()];
      scanner.answer.resolve({ authorized: true });
      // The class shows that scanning has begun. A code sent earlier could find no subscriber and
      // would leave both promises waiting.
      await eventually(() => expect(document.body.classList).toContain('core-scanning-qr'));
      scanner.codes.next('https://s');
      expect(await Promise.all(scans)).toEqual(['https://s', 'https://s']);
      expect(document.body.classList).not.toContain('core-scanning-qr');
      expect(scanner.shown).toBe(1);
    });

    it('does not turn the camera on for somebody who left while being asked', async () => {
      const scan = CoreUtils.instance.startScanQR();
      // Stopping comes before the answer on purpose: the permission granted afterwards must
      // neither show the camera nor revive the scan, which ends as cancelled.
      CoreUtils.instance.stopScanQR();
      scanner.answer.resolve({ authorized: true });
      await expect(scan).rejects.toMatchObject({ name: 'CoreCanceledError' });
      expect(scanner.shown).toBe(0);
    });

    it('says that the camera was refused', async () => {
      const scan = CoreUtils.instance.startScanQR();
      scanner.answer.resolve({ authorized: false });
      await expect(scan).rejects.toMatchObject({ message: 'The user denied camera access.' });
    });
  });

  describe('in a browser', () => {
    // With the clipboard service refusing, copying falls back on `document.execCommand`, which
    // reports failure by returning false and not by throwing. That result decides whether the
    // toast appears.
    const clipboard = { copy: async () => Promise.reject(new Error('refused')) };
    setUpClient({ provide: DeviceClipboard, useValue: clipboard });

    it('does not say "copied" when nothing was', async () => {
      const copied = vi.spyOn(document, 'execCommand').mockReturnValue(false);
      await CoreUtils.instance.copyToClipboard('text');
      expect(document.querySelector('ion-toast')).toBeNull();

      copied.mockReturnValue(true);
      await CoreUtils.instance.copyToClipboard('text');
      expect(document.querySelector('ion-toast')).not.toBeNull();
      copied.mockRestore();
    });

    it('has no camera for codes', async () => {
      expect(CoreUtils.instance.canScanQR()).toBe(false);
      // The rejection is a bare string, so code that catches it finds no `message` on it.
      await expect(CoreUtils.instance.startScanQR()).rejects.toBe("QRScanner isn't available in browser.");
    });

    /** The browser's own answer depends on what other tests have tapped, and on how long ago that was. */
    const setLastTap = (isRecent: boolean): void => {
      // `hasBeenActive` is true in both cases, so only `isActive`, which browsers let expire soon
      // after a tap, makes the difference.
      const activation = { hasBeenActive: true, isActive: isRecent };
      vi.spyOn(navigator, 'userActivation', 'get').mockReturnValue(activation);
    };
    afterEach(() => void vi.restoreAllMocks());

    it('asks for another tap when a slow site came between the first one and the page', async () => {
      const open = (window.open = vi.fn());
      setLastTap(false);
      CoreUtils.instance.openInBrowser('https://s');
      expect(open).not.toHaveBeenCalled();
      await answerAlert('Open');
      // `isActive` is still false here, so the tap on "Open" has to be enough in itself and must
      // not lead to a second question.
      await eventually(() => expect(open.mock.calls).toEqual([['https://s/', '_system', 'noopener']]));
    });

    it('opens pages that cannot lead the app elsewhere', async () => {
      const open = (window.open = vi.fn());
      setLastTap(true);
      // Written in a hurry. Browsers read both as "https://s/a", or, next to the app's own address, as a page of the app.
      CoreUtils.instance.openInBrowser(' https://s/a');
      CoreUtils.instance.openInBrowser('https:/s/a');
      CoreUtils.instance.openInBrowser('javascript:alert(1)');
      // Exactly two windows: both spellings end as the same full address, and the `javascript:`
      // one opens none.
      expect(open.mock.calls).toEqual(Array(2).fill(['https://s/a', '_system', 'noopener']));
      await answerAlert('OK');
    });

    it('writes an e-mail without the question whether unsaved work may be lost', () => {
      // Preventing the default of `beforeunload` is how a page makes the browser ask before
      // leaving.
      const ask = (event: Event): void => event.preventDefault();
      window.addEventListener('beforeunload', ask);
      // Runs even when the test fails, so the listener can't disturb later tests.
      onTestFinished(() => window.removeEventListener('beforeunload', ask));
      // Browsers think that such an address leads away from the app.
      const leaves = vi.fn(() => dispatchEvent(new Event('beforeunload', { cancelable: true })));
      // Plays a browser that fires `beforeunload` while `window.open` is still running.
      window.open = () => (leaves(), null);
      CoreUtils.instance.openInBrowser('mailto:teacher@s');
      // `dispatchEvent` returns false once a listener has prevented the default. True therefore
      // means that the event was kept from `ask`, although `ask` is registered on the window.
      expect(leaves.mock.results).toEqual([{ type: 'return', value: true }]);
    });
  });
});
