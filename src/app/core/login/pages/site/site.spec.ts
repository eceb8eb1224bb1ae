/*
 * Renders the site screen and drives it through its own buttons, field and form, against a demo
 * site whose settings and faults a test can change. The tests change the shared
 * CoreConstants.CONFIG before they call open, because the page reads it while it is constructed.
 * Results are read from the page, from the alerts in the document and from the current path. The
 * hooks put back the configuration, the spies and the document between tests.
 */
import { Component } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { CoreApp, CoreSites, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { answerAlert } from '@testing/dialogs';
import { CoreLoginSitePage } from './site';

@Component({ selector: 'app-blank', template: '' })
class BlankPage {}

describe('the screen that asks for the site', () => {
  // The wildcard route lets navigation to paths such as /login/credentials succeed on a blank
  // page, so a test can simply read the path.
  setUpClient(provideRouter([{ path: '**', component: BlankPage }]));

  // A copy, since the tests write to the shared object itself; afterEach copies these values back.
  const config = { ...CoreConstants.CONFIG };
  let site: DemoSite;
  let fixture: ComponentFixture<CoreLoginSitePage>;

  beforeEach(() => {
    site = demoSite();
    // With onboarding on, ngOnInit could open a modal over the screen under test.
    CoreConstants.CONFIG.enableonboarding = false;
  });

  afterEach(() => {
    Object.assign(CoreConstants.CONFIG, config);
    vi.restoreAllMocks();
    // Alerts live outside the fixture's element, so one left open would be found by alertText in
    // the next test.
    document.querySelectorAll('ion-alert').forEach((alert) => alert.remove());
  });

  async function open(): Promise<HTMLElement> {
    fixture = TestBed.createComponent(CoreLoginSitePage);
    await fixture.whenStable();
    return fixture.nativeElement as HTMLElement;
  }

  /** Scans a code, past the instructions. */
  async function scan(page: HTMLElement, text: string): Promise<void> {
    // The scanner has to be replaced before the click, as confirming the instructions leads
    // straight to scanQR.
    vi.spyOn(CoreUtils.instance, 'scanQR').mockResolvedValue(text);
    [...page.querySelectorAll('ion-button')].find((button) => button.textContent?.includes('QR'))?.click();
    await answerAlert('Next');
  }

  function fixSites(count: number): void {
    // "Central" takes the first place, so a count of 5 adds School 0 to School 3.
    const others = Array.from({ length: count - 1 }, (_, index) => ({
      url: `https://school${index}.example`,
      name: `School ${index}`,
    }));
    CoreConstants.CONFIG.siteurl = [{ url: site.url, name: 'Central', alias: 'CC', city: 'Leeds' }, ...others];
  }

  // With no usable display configured the number decides: 3 sites become buttons, 4 become a list.
  // "listnourl" forces a list even for 2 sites and drops their addresses.
  it.each<[typeof config.multisitesdisplay, number, object]>([
    ['', 3, { buttons: 3, rows: 0, searchbars: 0, addresses: 0 }],
    ['sitefinder', 4, { buttons: 0, rows: 4, searchbars: 0, addresses: 4 }],
    ['list', 5, { buttons: 0, rows: 5, searchbars: 1, addresses: 5 }],
    ['listnourl', 2, { buttons: 0, rows: 2, searchbars: 0, addresses: 0 }],
  ])('offers the sites of a build with the display "%s" and %i sites', async (display, count, expected) => {
    CoreConstants.CONFIG.multisitesdisplay = display;
    fixSites(count);
    const page = await open();
    // Rows hold other paragraphs too, such as the city, so addresses are recognised by their
    // content.
    const texts = [...page.querySelectorAll('ion-item p')].filter((text) => /example|\/demo\//.test(text.textContent));
    expect({
      buttons: page.querySelectorAll('ion-content ion-button').length,
      rows: page.querySelectorAll('ion-item').length,
      searchbars: page.querySelectorAll('ion-searchbar').length,
      addresses: texts.length,
    }).toEqual(expected);
    expect(page.textContent).toContain('Central (CC)');
  });

  it('connects to a scanned site of this build', async () => {
    vi.spyOn(CoreUtils.instance, 'canScanQR').mockReturnValue(true);
    fixSites(2);
    await scan(await open(), site.url);
    await expect.poll(() => CoreApp.instance.getCurrentPage(), { timeout: 10_000 }).toBe('/login/credentials');
  });

  it('connects to no other scanned site', async () => {
    vi.spyOn(CoreUtils.instance, 'canScanQR').mockReturnValue(true);
    fixSites(2);
    await scan(await open(), 'https://elsewhere.example');
    // The refusal names the scanned address, so its appearance shows that the attempt is over
    // before the path is compared.
    await expect.poll(() => document.body.textContent, { timeout: 10_000 }).toContain('https://elsewhere.example');
    expect(CoreApp.instance.getCurrentPage()).toBe('/');
  });

  it('puts a scanned address into the field', async () => {
    vi.spyOn(CoreUtils.instance, 'canScanQR').mockReturnValue(true);
    CoreConstants.CONFIG.multisitesdisplay = 'url';
    const page = await open();
    await scan(page, site.url);
    const field = page.querySelector('ion-input');
    await expect.poll(() => field?.value, { timeout: 10_000 }).toBe(site.url);
    await fixture.whenStable();
    expect(page.querySelector('.collapsed')).toBeNull();
  });

  it('shows what the finder says to the latest text, in whatever order its answers arrive', async () => {
    // Holds back the answers by search text, so that the test decides the order in which they
    // arrive.
    const answers = new Map<string, () => void>();
    vi.spyOn(CoreSites.instance, 'findSites').mockImplementation(
      (search) =>
        new Promise((resolve) =>
          answers.set(search, () => resolve([{ url: `https://${search}.example`, name: `Found for ${search}` }])),
        ),
    );
    const page = await open();
    for (const text of ['har', 'harbour']) {
      const field = await page.querySelector('ion-input')!.getInputElement();
      field.value = text;
      field.dispatchEvent(new InputEvent('input', { bubbles: true }));
      // Waits until the debounced search has really been sent; typing on at once would leave "har"
      // unasked.
      await expect.poll(() => answers.has(text), { timeout: 10_000 }).toBe(true);
    }
    answers.get('harbour')!();
    await expect.poll(() => page.textContent).toContain('Found for harbour');
    // The field holds "harbour" by now, so findSites has to drop this late answer to "har".
    answers.get('har')!();
    await fixture.whenStable();
    expect(page.textContent).toContain('Found for harbour');
  });

  it('says what is wrong with an address also when it is sent with the enter key', async () => {
    CoreConstants.CONFIG.multisitesdisplay = 'url';
    const page = await open();
    page.querySelector('ion-input')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
    await expect.poll(() => document.querySelector('ion-alert')?.textContent, { timeout: 10_000 }).toBeTruthy();
  });

  const connect = (page: HTMLElement, address: string): void => {
    const field = page.querySelector('ion-input')!;
    field.value = address;
    // Setting the value from code raises no input event, so the event that the page listens to is
    // sent by hand.
    field.dispatchEvent(new CustomEvent('ionInput', { detail: { value: address } }));
    page.querySelector('form')!.dispatchEvent(new SubmitEvent('submit', { cancelable: true }));
  };
  const alertText = (): string => document.querySelector('ion-alert:not(.overlay-hidden)')?.textContent ?? '';

  it('says once what a site says of itself, and tries again', async () => {
    await site.control({ settings: { maintenance: true, maintenanceMessage: 'Back at noon.' } });
    // The quotes, spaces, slash and full stop imitate a pasted address, which has to be mended
    // before the check.
    connect(await open(), ` “${site.url}/”. `);
    await expect.poll(alertText, { timeout: 10_000 }).toContain('Back at noon.');
    expect(alertText()).not.toContain('3.1');
    await site.control({ settings: { maintenance: false } });
    // The button runs the retry callback, which goes through connect again with the same address.
    await answerAlert('Try again');
    await expect.poll(() => CoreApp.instance.getCurrentPage(), { timeout: 10_000 }).toBe('/login/credentials');
  });

  it('goes on to a site with a flaw, and says what it is until that is read', async () => {
    await site.control({ settings: { extension: { something: 1 } } });
    connect(await open(), site.url);
    await expect.poll(alertText, { timeout: 10_000 }).toMatch(/^Notice/);
    await expect.poll(() => CoreApp.instance.getCurrentPage(), { timeout: 10_000 }).toBe('/login/credentials');
    // The path has changed already and the notice is still open: without a browser sign-in, login
    // doesn't wait for it to be read.
    expect(alertText()).toMatch(/^Notice/);
  });

  it('lets the user stop waiting for a site that does not answer', async () => {
    await site.control({ faults: [{ kind: 'silence', times: 0 }] });
    const page = await open();
    vi.spyOn(CoreUtils.instance, 'wait').mockImplementation(async () => undefined);
    connect(page, site.url);
    await answerAlert('Cancel');
    // Cancelling must not lead to a "cannot connect" alert, so an empty text is expected here.
    await expect.poll(alertText, { timeout: 10_000 }).toBe('');
    await site.control({ clearFaults: true });
  });

  it('leads back to the accounts also after a reload', async () => {
    // The stored account is what makes findWayBack set a target; there is no earlier page in this
    // test.
    await CoreSites.instance.addSite('a', site.url, 'token');
    const page = await open();
    await expect.poll(() => page.querySelector('ion-back-button')?.defaultHref).toBe('/login/sites');
  });

  it('lets the enter key send the form where there is no button for it', async () => {
    const page = await open();
    const key = new KeyboardEvent('keydown', { key: 'Enter', cancelable: true });
    page.querySelector('ion-input')?.dispatchEvent(key);
    // The browser submits the form as the key's default action, so a handler that prevented it
    // would make the key useless here.
    expect(key.defaultPrevented).toBe(false);
  });
});
