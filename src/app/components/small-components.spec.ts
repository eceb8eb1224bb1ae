/*
 * Tests five small components, each made by `make` with its inputs and then judged by its text,
 * its elements and its outputs. Tables of inputs cover the download button and the progress bar,
 * where one state gives one result. The list, the timer and the challenge are followed through
 * several steps, because what they show depends on what happened before.
 */
import { Type } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { CoreDownloadRefreshComponent } from './download-refresh/download-refresh';
import { CoreInfiniteLoadingComponent } from './infinite-loading/infinite-loading';
import { CoreProgressBarComponent } from './progress-bar/progress-bar';
import { CoreRecaptchaComponent } from './recaptcha/recaptcha';
import { CoreTimerComponent } from './timer/timer';

describe('small components', () => {
  setUpClient();

  // Inputs are set before the first change detection, so the component starts with them and
  // required ones are not missing.
  async function make<T>(type: Type<T>, inputs: Record<string, unknown>): Promise<ComponentFixture<T>> {
    const fixture = TestBed.createComponent(type);
    Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
    await fixture.whenStable();
    return fixture;
  }

  // The columns are the inputs, the tag of the first element drawn and the value that `action`
  // gives after a click. An undefined tag means that nothing is drawn, an undefined value that
  // nothing is emitted. With `downloaded`, for example, the button asks for a refresh (true), but
  // with `canTrustDownload` there is only a mark that can't be pressed.
  it.each([
    [{}, 'ION-SPINNER', undefined],
    [{ loading: false, enabled: false, status: 'downloading' }, 'ION-SPINNER', undefined],
    [{ loading: false, enabled: false, status: 'notdownloaded' }, undefined, undefined],
    [{ loading: false, enabled: true, status: 'notdownloaded' }, 'BUTTON', false],
    [{ loading: false, enabled: true, status: 'outdated' }, 'BUTTON', true],
    [{ loading: false, enabled: true, status: 'downloaded' }, 'BUTTON', true],
    [{ loading: false, enabled: true, status: 'downloaded', canTrustDownload: true }, 'SPAN', undefined],
    [{ loading: false, enabled: true, status: 'notdownloadable' }, undefined, undefined],
  ])('the download button with %j is %s and gives %s', async (inputs, tag, refresh) => {
    const fixture = await make(CoreDownloadRefreshComponent, inputs);
    const actions: boolean[] = [];
    fixture.componentInstance.action.subscribe((action) => actions.push(action));
    const rowOpened = vi.fn();
    // The button often stands in a row that opens on a click. This listener on the host would hear
    // a click that bubbles out of it.
    fixture.nativeElement.addEventListener('click', rowOpened);

    const control: HTMLElement | undefined = fixture.nativeElement.children[0];
    expect(control?.tagName).toBe(tag);
    if (tag === 'BUTTON') {
      control?.click();
      expect(rowOpened).not.toHaveBeenCalled();
    }
    expect(actions).toEqual(refresh === undefined ? [] : [refresh]);
  });

  it('a list loads one page at a time, and only on request after a failure', async () => {
    const fixture = await make(CoreInfiniteLoadingComponent, { enabled: true });
    const element: HTMLElement = fixture.nativeElement;
    const button = (): HTMLElement | null => element.querySelector('ion-button');
    const scrolling = (): boolean =>
      !(element.querySelector('ion-infinite-scroll') as HTMLIonInfiniteScrollElement).disabled;
    // The list hands out this callback with each request and counts as loading until it is called.
    let done: (() => void) | undefined;
    fixture.componentInstance.action.subscribe((callback) => (done = callback));

    expect([button()?.textContent?.trim(), scrolling()]).toEqual(['Load more', true]);
    button()?.click();
    await fixture.whenStable();
    // While a page loads, neither the button nor scrolling can ask for another.
    expect([button(), scrolling()]).toEqual([null, false]);

    // Set before the callback, so that the list already knows of the failure when loading ends.
    // Scrolling stays off then, or it would repeat the failing request by itself.
    fixture.componentRef.setInput('error', true);
    done?.();
    await fixture.whenStable();
    expect([button()?.textContent?.trim(), scrolling()]).toEqual(['Try again', false]);
  });

  it('a timer counts down and says once that the time is over, also when somebody sets the clock back', async () => {
    // The clock starts at 1,000,000 ms, which is second 1000, so an end at 1002 leaves two
    // seconds. `setTimeout` stays real, since waiting for the fixture may need it.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'], now: 1_000_000 });
    onTestFinished(() => void vi.useRealTimers());
    const fixture = await make(CoreTimerComponent, { endTime: 1002, timerText: 'Left' });
    const finished = vi.fn();
    fixture.componentInstance.finished.subscribe(finished);
    // Searched from the parent so that the host element can match too.
    expect(fixture.nativeElement.parentElement.querySelector('[role="timer"]')?.textContent).toContain('Left 00:02');
    // By this clock 502 seconds would now be left. The timer has to go by the time that has really
    // passed, which is five seconds.
    vi.setSystemTime(500_000);
    vi.advanceTimersByTime(5000);
    await fixture.whenStable();
    expect(fixture.nativeElement.textContent).toContain('Time is up!');
    // The five seconds go on for three after the end, and those must not report it again.
    expect(finished).toHaveBeenCalledTimes(1);
  });

  it("a timer tells those who can't see it when little time is left", async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'], now: 1_000_000 });
    onTestFinished(() => void vi.useRealTimers());
    // Leaves 302 seconds. After 3 of them 299 are left, just under five minutes, and the message
    // appears; 60 later, at 239, it is gone again. It is said once and not with every second.
    const fixture = await make(CoreTimerComponent, { endTime: 1302, timerText: 'Left' });
    const spokenAfter = async (seconds: number) => {
      vi.advanceTimersByTime(seconds * 1000);
      await fixture.whenStable();
      return fixture.nativeElement.querySelector('[role="status"]').textContent.trim();
    };
    expect([await spokenAfter(0), await spokenAfter(3), await spokenAfter(60)]).toEqual(['', 'Left 5 mins', '']);
  });

  it('a challenge can be answered again when its screen empties the field', async () => {
    // A plain object that is changed in place, which tells the component nothing.
    const model = { recaptcharesponse: 'token' };
    const fixture = await make(CoreRecaptchaComponent, { publicKey: 'key', siteUrl: 'https://school.example', model });
    expect(fixture.nativeElement.textContent).toContain('Answered');
    model.recaptcharesponse = '';
    // Any changed input makes the component draw itself again, and only then does it see the
    // emptied field.
    fixture.componentRef.setInput('publicKey', 'new key');
    await fixture.whenStable();
    expect(fixture.nativeElement.querySelector('ion-button')).not.toBeNull();
  });

  // Undefined and negative values show nothing, while 0 is a real progress. Fractions are cut off,
  // so 42.5 gives 42%, unless a text is given to stand in place of the number.
  it.each([
    [{ progress: undefined }, ''],
    [{ progress: -1 }, ''],
    [{ progress: 0 }, '0%'],
    [{ progress: '42.5' }, '42%'],
    [{ progress: 42.5, text: '42.5' }, '42.5%'],
  ])('a progress bar with %j says "%s"', async (inputs, text) => {
    expect((await make(CoreProgressBarComponent, inputs)).nativeElement.textContent.trim()).toBe(text);
  });
});
