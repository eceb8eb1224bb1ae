/*
 * Checks the emulator module through the app's own singletons, once as a browser and once as a
 * native app. The browser tests replace single browser functions, such as `window.open` or the
 * clipboard, and look at what reaches them. Those that need stored files first run the init
 * processes and wait for `ready()`, since the file system is set up there. The native tests check
 * which class is injected and that the browser's file start is skipped.
 */
import { importProvidersFrom } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { DeviceInAppBrowser } from '@/device/in-app-browser';
import { DeviceNetwork } from '@/device/network';
import { CoreFile, CoreInit } from '@/singletons/companions';
import { Clipboard, FileOpener, InAppBrowser, Network } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { answerAlert } from '@testing/dialogs';
import { nativeApp } from '@testing/device';
import { eventually } from '@testing/eventually';
import { NATIVE_SERVICES } from './device-services';
import { CoreEmulatorModule } from './emulator.module';
import { InAppBrowserMock } from './in-app-browser';
import { NetworkMock } from './network';

// The spies sit on global objects such as `navigator` and `window`, so one left in place would
// change the tests after it.
afterEach(() => vi.restoreAllMocks());

describe('in a browser', () => {
  setUpClient(importProvidersFrom(CoreEmulatorModule));

  it('the files are ready when the start is done', async () => {
    CoreInit.instance.executeInitProcesses();
    await CoreInit.instance.ready();
    expect(CoreFile.instance.usesHTMLAPI()).toBe(true);
    await CoreFile.instance.writeFile('tmp/start.txt', new Blob(['hello']));
    expect(await CoreFile.instance.readFile('tmp/start.txt')).toBe('hello');
  });

  it('the app starts without files when there is no room for them', async () => {
    // Must be in place before the init processes run, because the storage folder is asked for
    // during the start.
    vi.spyOn(navigator.storage, 'getDirectory').mockRejectedValue(new DOMException('full', 'QuotaExceededError'));
    CoreInit.instance.executeInitProcesses();
    await CoreInit.instance.ready();
    // The start itself has resolved; the failure shows only when a file is wanted.
    await expect(CoreFile.instance.createFile('a.txt')).rejects.toThrow(
      'Error getting device OS to initialize file system.',
    );
  });

  describe('copying', () => {
    it('puts the characters on the clipboard that references in the text stand for', async () => {
      const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
      // `&amp;` has to become `&`, but `&section` has to stay: an HTML parser takes `&sect` for a
      // reference even without a semicolon and would give `§ion=2`. The `</textarea>` would cut
      // the text short if it were parsed inside such an element.
      await Clipboard.instance.copy('R&amp;D </textarea><b> ?id=1&section=2');
      expect(write).toHaveBeenCalledWith('R&D </textarea><b> ?id=1&section=2');
    });

    it('falls back to what is selected, and leaves nothing behind when that is refused too', async () => {
      vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'));
      // Read while the copy command runs, this gives the text that is selected for copying at that
      // moment.
      const area = (): string | undefined =>
        [...document.querySelectorAll<HTMLTextAreaElement>('.core-browser-copy-area')].at(-1)?.value;
      const copied: unknown[] = [];
      const command = vi.spyOn(document, 'execCommand').mockImplementation(() => {
        copied.push(area());
        // The first command succeeds and the second reports failure, so 'one' is copied and 'two'
        // is rejected.
        return copied.length === 1;
      });
      await Clipboard.instance.copy('one');
      await expect(Clipboard.instance.copy('two')).rejects.toBeUndefined();
      expect(command).toHaveBeenCalledWith('copy');
      expect(copied).toEqual(['one', 'two']);
      // An empty string, not `undefined`: the area may stay in the document, but its text must be
      // gone.
      expect(area()).toBe('');
    });
  });

  describe('a new window', () => {
    let opened: { opener: unknown; location: { href: string } };
    let open: ReturnType<typeof vi.spyOn>;
    beforeEach(() => {
      // The fake window starts with an opener, so finding `null` later proves that the code cut
      // the link.
      opened = { opener: window, location: { href: '' } };
      open = vi.spyOn(window, 'open').mockImplementation(() => opened as unknown as Window);
    });

    it('shows a web address, which can not reach back to the app', async () => {
      await FileOpener.instance.open('https://school.example/a?b=1#c', '');
      expect(opened).toEqual({ opener: null, location: { href: 'https://school.example/a?b=1#c' } });
    });

    it('shows a stored file at its own address, whatever its name', async () => {
      CoreInit.instance.executeInitProcesses();
      await CoreInit.instance.ready();
      // Each special character matters in a URL: a bare `#` would start the fragment and a bare
      // `%` an escape. Encoded, the name is `%C3%9Cbung%20%231%20100%25.html`, while the path
      // given to `open` is the plain one.
      const entry = await CoreFile.instance.writeFile('tmp/Übung #1 100%.html', new Blob(['<p>']));
      await FileOpener.instance.open(`${CoreFile.instance.getBasePathInstant()}tmp/Übung #1 100%.html`, 'text/html');
      expect(opened.location.href).toBe(entry.toURL());

      // With no such file there is no entry to take an address from, so the given one is used
      // unchanged.
      const missing = `${CoreFile.instance.getBasePathInstant()}tmp/missing.html`;
      await FileOpener.instance.open(missing, 'text/html');
      expect(opened.location.href).toBe(missing);
    });

    it('that the browser blocks, because the tap was long ago, opens with another tap', async () => {
      // `window.open` returns `null` when a popup is blocked. Only the first call does so here;
      // the one after the alert gets the fake window again.
      open.mockReturnValueOnce(null);
      InAppBrowser.instance.create('https://school.example/');
      expect(opened.location.href).toBe('');
      await answerAlert('Open');
      await eventually(() => expect(opened.location.href).toBe('https://school.example/'));
    });

    // The second spelling is there because URL schemes ignore case. `FileOpener` refuses with a
    // rejected promise, `InAppBrowser` throws at once, and both must do so before any window is
    // opened.
    it.each(['javascript:alert(1)', 'JavaScript:alert(1)', 'data:text/html,<p>', 'blob:https://a/b'])(
      'never shows %s',
      async (address) => {
        await expect(FileOpener.instance.open(address, '')).rejects.toThrow();
        expect(() => InAppBrowser.instance.create(address)).toThrow();
        expect(open).not.toHaveBeenCalled();
      },
    );

    // Only a size counts as being about a window: width 400 and height 600 become the feature
    // string, whereas `location: 'no'` alone leaves it `undefined`, which browsers open as a tab.
    it.each([
      [undefined, undefined],
      [{ usewkwebview: 'yes', location: 'no' }, undefined],
      [{ width: '400', height: '600' }, 'width=400,height=600'],
    ])('is a tab, unless the options %j are about a window', (options, features) => {
      InAppBrowser.instance.create('https://school.example/', '_blank', options);
      expect(open).toHaveBeenCalledWith('', '_blank', features);
    });
  });

  it('each loss and return of the connection is told once', () => {
    const events: unknown[] = [];
    const subscription = Network.instance.onChange().subscribe((event) => events.push((event as Event).type));
    window.dispatchEvent(new Event('offline'));
    window.dispatchEvent(new Event('online'));
    subscription.unsubscribe();
    window.dispatchEvent(new Event('offline'));
    // A doubled event would lengthen this list, and so would the last 'offline', which is sent
    // after unsubscribing.
    expect(events).toEqual(['offline', 'online']);
  });
});

describe('inside a native app', () => {
  // Inherits a working implementation, yet `instanceof` can tell it from the browser's class.
  class NativeNetwork extends NetworkMock {}
  setUpClient(importProvidersFrom(CoreEmulatorModule), nativeApp('android'), {
    provide: NATIVE_SERVICES,
    useValue: new Map([[DeviceNetwork, NativeNetwork]]),
  });

  it("the device's own services serve, and the browser's files are not started", async () => {
    expect(TestBed.inject(DeviceNetwork)).toBeInstanceOf(NativeNetwork);
    // The map names only the network, so this contract falls back to the browser's class even in a
    // native app.
    expect(TestBed.inject(DeviceInAppBrowser)).toBeInstanceOf(InAppBrowserMock);

    CoreInit.instance.executeInitProcesses();
    await CoreInit.instance.ready();
    // The module registers its start processes only outside a hybrid app, so nothing here has set
    // the HTML base path.
    expect(CoreFile.instance.usesHTMLAPI()).toBe(false);
  });
});
