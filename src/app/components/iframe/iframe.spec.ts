/*
 * Tries the frame component with pages of the demo site, a video address and addresses that hold
 * script, then the captcha component with the page in its modal. The fixtures are put into the
 * body, since an iframe loads only while it is in a document. Loading takes its own time, so what
 * depends on it is checked through eventually(), again and again until it holds.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { CoreRecaptchaComponent } from '@/components/recaptcha/recaptcha';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { answerAlert } from '@testing/dialogs';
import { demoSite } from '@testing/demo-site';
import { CoreIframeComponent } from './iframe';

describe('A frame', () => {
  setUpClient();

  const frameOf = ({ nativeElement }: ComponentFixture<unknown>): HTMLIFrameElement | null =>
    nativeElement.querySelector('iframe');

  // Returns without waiting for the page, so each test follows the loading itself.
  function show(inputs: Record<string, unknown>): ComponentFixture<CoreIframeComponent> {
    const fixture = TestBed.createComponent(CoreIframeComponent);
    Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
    document.body.append(fixture.nativeElement);
    return fixture;
  }

  it('shows one page after the other', async () => {
    const site = demoSite();
    const fixture = show({ src: `${site.url}/frames/inner.html`, iframeHeight: 300 });
    // Titles are readable only while the framed page has the origin of the test; contentDocument
    // would otherwise be null.
    const loads: (string | undefined)[] = [];
    fixture.componentInstance.loaded.subscribe((frame) => loads.push(frame.contentDocument?.title));

    await eventually(() => expect(loads).toEqual(['The inner frame']));
    await fixture.whenStable();
    expect(fixture.nativeElement.querySelector('ion-spinner')).toBeNull();
    expect(frameOf(fixture)?.getBoundingClientRect().height).toBe(300);

    fixture.componentRef.setInput('src', `${site.url}/frames/outer.html`);
    await eventually(() => expect(loads).toEqual(['The inner frame', 'A page in a frame']));

    // The page hears that it ends, as players of packages must, to save what was done.
    const ended = new Promise((resolve) => frameOf(fixture)?.contentWindow?.addEventListener('beforeunload', resolve));
    // The listener above belongs to the window of the second page, so it had to be added before
    // this line ends that page.
    fixture.componentRef.setInput('src', '');
    await ended;
    await eventually(() => expect(frameOf(fixture)?.contentDocument?.URL).toBe('about:blank'));
    fixture.componentRef.setInput('src', `${site.url}/frames/inner.html`);
    // The blank page in between has added no entry, and a page shown earlier counts again as a new
    // load.
    await eventually(() => expect(loads).toEqual(['The inner frame', 'A page in a frame', 'The inner frame']));
  });

  it('lets no web page lead the window away unasked while the user is busy in it', async () => {
    // dispatchEvent returns false once a listener has called preventDefault, so false means that
    // the browser would ask before leaving.
    const leaves = (): boolean => dispatchEvent(new Event('beforeunload', { cancelable: true }));
    const fixture = show({ src: `${demoSite().url}/frames/inner.html` });
    expect(leaves()).toBe(true);
    // It takes the focus once its page is there.
    await eventually(() => {
      frameOf(fixture)?.focus();
      expect(leaves()).toBe(false);
    });
  });

  it('plays a video of the video service from its own page', async () => {
    const fixture = show({ src: 'https://www.youtube.com/watch?v=abcdefghijk&t=1h2m3s', allowFullscreen: '1' });
    // 1h2m3s becomes 3600 + 120 + 3 = 3723 seconds, and the id moves from the query into the path.
    await eventually(() => expect(frameOf(fixture)?.src).toMatch(/\/embed\/abcdefghijk\?start=3723$/));
    expect(frameOf(fixture)?.hasAttribute('allowfullscreen')).toBe(true);
  });

  // Either script would set a property on this window if it ran.
  it.each(['javascript:parent.stolen = 1', 'data:text/html,<script>parent.stolen = 1</script>'])(
    'never shows "%s"',
    async (src) => {
      const fixture = show({ src });
      await answerAlert('OK');
      // Not even an empty frame may be left once the alert is answered.
      expect(frameOf(fixture)).toBeNull();
    },
  );
});

describe('The question whether one is a person', () => {
  setUpClient();

  it('writes the answer of the site into the record of the caller', async () => {
    // The component writes into this very object, so the test reads the answer from it afterwards.
    const model = { recaptcharesponse: '' };
    const fixture = TestBed.createComponent(CoreRecaptchaComponent);
    document.body.append(fixture.nativeElement);
    for (const [name, value] of Object.entries({ model, publicKey: 'key', siteUrl: `${demoSite().url}/` })) {
      fixture.componentRef.setInput(name, value);
    }
    await fixture.whenStable();

    fixture.nativeElement.querySelector('ion-button').click();
    // Both buttons and the callback on the window of the page must be there before a click can
    // have its effect. The selector passes over modals that Ionic keeps hidden.
    const challenge = await eventually(() => {
      const page = document.querySelector<HTMLIFrameElement>('ion-modal:not(.overlay-hidden) iframe')?.contentDocument;
      expect(page?.querySelectorAll('button')).toHaveLength(2);
      expect(page?.defaultView).toHaveProperty('recaptchacallback');
      return page as Document;
    });
    const [person, expire] = challenge.querySelectorAll('button');

    // A page that isn't the challenge has no say.
    window.postMessage({ environment: 'radudiduz', context: 'recaptcha', action: 'callback', value: 'forged' }, '*');
    // An expired answer must not end the question: the click that follows still has to reach the
    // record.
    expire.click();
    person.click();
    await eventually(() => expect(model.recaptcharesponse).toBe('a-person'));
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toContain('Answered');
  });
});
