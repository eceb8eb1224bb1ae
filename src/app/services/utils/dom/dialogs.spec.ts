/*
 * Drives the dialogs through `CoreDomUtilsProvider` and checks the Ionic elements that appear in
 * the document, along with the promises callers get back. Overlays open and close with a delay, so
 * the helpers and tests wait with `found` before they read or press anything. Tests count the
 * alerts in the whole document, which is why each one ends by dismissing what is open and waiting
 * until the elements are gone.
 */
import { TestBed } from '@angular/core/testing';
import { CoreCanceledError, CoreError, CoreSilentError, CoreWSError } from '@/classes/errors';
import { FileTransferError } from '@/device/file-transfer';
import { CoreDomUtilsProvider } from '@/services/utils/dom';
import { Translate } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { found } from '@testing/eventually';

/**
 * Reads the document afresh on each call, so that it can be polled. An alert counts until its
 * element is removed, not just until it is dismissed.
 */
const alerts = (): HTMLIonAlertElement[] => Array.from(document.querySelectorAll('ion-alert'));

/** An alert can be closed only once it is open. Its buttons are there before. */
const openAlert = (): Promise<HTMLIonAlertElement> =>
  found(() => alerts().find((alert) => !alert.classList.contains('overlay-hidden')));

/**
 * Without a button of that text nothing is clicked, and the test hangs on the answer it awaits.
 */
async function press(alert: HTMLIonAlertElement, text: string): Promise<void> {
  await found(() => alert.querySelector('button.alert-button'));
  const buttons = Array.from(alert.querySelectorAll<HTMLElement>('button.alert-button'));
  buttons.find((button) => button.textContent?.trim() === text)?.click();
}

/**
 * Gives markup rather than plain text, so that tests see which tags are left.
 */
const textOf = async (alert: HTMLIonAlertElement | null): Promise<string> =>
  (await found(() => alert?.querySelector('.alert-message')))?.innerHTML ?? '';

describe('dialogs', () => {
  setUpClient();
  let dom: CoreDomUtilsProvider;
  beforeEach(() => (dom = TestBed.inject(CoreDomUtilsProvider)));
  afterEach(async () => {
    await Promise.all(alerts().map((alert) => alert.dismiss()));
    await found(() => alerts().length === 0);
  });

  it('show one alert for one failure, however often it is reported', async () => {
    const failure = new CoreError('It <b>broke</b>');
    // The second call comes before the alert exists and gets the creation that the first one
    // noted.
    const [first, second] = await Promise.all([dom.showErrorModal(failure), dom.showErrorModal(failure)]);
    expect(second).toBe(first);
    expect(await dom.showErrorModal(failure)).toBe(first);
    await first?.dismiss();
    // Dismissing forgets the message, so the same failure may open a new alert.
    expect(await dom.showErrorModal(failure)).not.toBe(first);
  });

  // The notice begins with the reason and `<br>`. If it comes second, it closes the shorter alert;
  // if it comes first, the failure is given the notice instead of an alert of its own. The longer
  // text remains in both orders.
  it.each(['before', 'after'])('say once what a page fails with %s a notice of the same', async (order) => {
    const reason = String(Translate.instance.instant('core.usernotfullysetup'));
    const notice = (): Promise<unknown> => dom.showAlert('Notice', `${reason}<br>You will be taken there`);
    const failure = (): Promise<unknown> => dom.showErrorModal(new CoreWSError({ message: reason }));
    for (const show of order === 'before' ? [failure, notice] : [notice, failure]) {
      await show();
    }
    await found(() => alerts().length === 1);
    expect(await textOf(alerts()[0])).toBe(`${reason}<br>You will be taken there`);
  });

  it('give the answer to everyone who asked the same question', async () => {
    const answers = [dom.showConfirm('Sure?'), dom.showConfirm('Sure?')];
    const alert = await openAlert();
    expect(alerts().length).toBe(1);
    // The leading space is what joining an empty `cssClass` with the added class leaves.
    expect(alert.cssClass).toBe(' core-nohead');
    await press(alert, 'OK');
    await Promise.all(answers);
  });

  it('take a tap beside a question for a no', async () => {
    // The expectation is attached before the alert closes, so the rejection has a handler when it
    // happens. Any role but that of the OK button counts as a refusal, `backdrop` included.
    const refused = expect(dom.showDeleteConfirm()).rejects.toBeInstanceOf(CoreCanceledError);
    const alert = await openAlert();
    await found(() => alert.querySelector('ion-backdrop'));
    await alert.dismiss(undefined, 'backdrop');
    await refused;
  });

  it('hand over what was typed', async () => {
    const answer = dom.showPrompt('Password for this quiz');
    const alert = await openAlert();
    const input = await found(() => alert.querySelector('input'));
    expect([input?.type, input?.placeholder]).toEqual(['password', 'Password']);
    input!.value = 'sesame';
    // Setting `value` by script fires no event, and the alert takes over what was typed only on
    // `input`.
    input!.dispatchEvent(new Event('input'));
    await press(alert, 'OK');
    expect(await answer).toBe('sesame');
  });

  it('show markup of others without running or loading it', async () => {
    const ran = vi.fn();
    Object.assign(window, { ran });
    const escaped = '&lt;img src=x: onerror=ran()&gt; is <i>how</i>';
    const alert = await dom.showErrorModal(new CoreError(escaped));
    // The entities have turned into a real `img` tag on the way, which plain markup doesn't allow.
    // Had they stayed text, the tag would be readable here.
    expect(await textOf(alert)).toBe(' is <i>how</i>');
    expect(ran).not.toHaveBeenCalled();

    await dom.showToast('a <b>b</b>');
    const toast = await found(() => document.querySelector('ion-toast')?.shadowRoot?.querySelector('.toast-message'));
    // A toast shows its text literally: the tags are escaped and come out as characters.
    expect(toast?.textContent).toBe('a <b>b</b>');
  });

  it('stay closed for what the user cancelled or must not see', async () => {
    for (const error of [new CoreCanceledError(), new CoreSilentError('x'), 'CoreDontShowError']) {
      expect(await dom.showErrorModal(error)).toBeNull();
      expect(await dom.showErrorModalDefault(error, 'Default')).toBeNull();
    }
    expect(alerts()).toEqual([]);
  });

  // The last column is the text shown. An empty `message` gives way to `body`, and a 502 page is
  // of no use to the user, while the `error` field of a 403 answer is.
  it.each([
    ['nothing', undefined, 'Default'],
    ['an empty text', '', 'Default'],
    ['a text', 'Own', 'Own'],
    ['a record without a message', { code: 3 }, 'Default'],
    ['a record with a body', { message: '', body: 'Own' }, 'Own'],
    ['an error of the client', new CoreError('Own'), 'Own'],
    ['an error of the client without words', new CoreError(), 'Default'],
    ['a download that a server refused', new FileTransferError(0, '', '', 502, '<h1>Bad Gateway</h1>', ''), 'Default'],
    ['a download that the site refused', new FileTransferError(0, '', '', 403, { error: 'Own' }, ''), 'Own'],
    ['a fault of the program', new TypeError("can't read 'x' of undefined"), 'Default'],
  ])('explain %s in words for the user', async (_, error, shown) => {
    expect(await textOf(await dom.showErrorModalDefault(error, 'Default'))).toBe(shown);
  });

  it('tell a lost connection from other errors', async () => {
    const alert = await dom.showErrorModal('core.networkerrormsg', true);
    expect([alert?.cssClass, alert?.header]).toEqual(['core-alert-network-error', undefined]);
    expect((await dom.showErrorModal('Other'))?.header).toBe('Error');
  });

  it('never show a token', () => {
    // The last `abc123` has no parameter name beside it, so masking only what follows `token=`
    // wouldn't be enough.
    const message = 'Failed: https://a.example/x?token=abc123&p=1 {"privatetoken":"def456"} abc123';
    expect(dom.getErrorMessage(new CoreError(message))).not.toMatch(/abc123|def456/);
    expect(dom.getErrorMessage(message)).not.toMatch(/abc123|def456/);
  });

  it('carry the debugging texts of the site only on request', () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const error = new CoreWSError({ message: 'No', debuginfo: '<b>', backtrace: 'one\ntwo token=abc' });
    expect(dom.getErrorMessage(error)).toBe('No');
    dom.setDebugDisplay(true);
    // Debugging texts are escaped and their line breaks become `<br>`, so `<b>` is readable
    // instead of making the rest bold. The token is masked here too.
    expect(dom.getErrorMessage(error)).toBe('No<br><br>&lt;b&gt;<br><br>one<br>two token=secret');
    expect(dom.getErrorMessage({ code: 3, debuginfo: 'x' })).toBe('{"code":3,"debuginfo":"x"}');
  });

  it('let no second tap through to what works already', async () => {
    const button = document.body.appendChild(document.createElement('button'));
    button.style.cssText = 'position: fixed; inset: 0';
    onTestFinished(() => button.remove());
    // The button fills the window, so this point hits something else only while input is held or
    // an overlay lies on top.
    const reached = (): boolean => document.elementFromPoint(5, 5) === button;
    // `dispatchEvent` gives false once a listener has called `preventDefault`, which tells that
    // the key was held back.
    const enter = (): boolean => button.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));

    expect([reached(), enter()]).toEqual([true, true]);
    // Not awaited on purpose: input must be held from the call itself, before the overlay has been
    // created.
    const loading = dom.showModalLoading();
    expect([reached(), enter()]).toEqual([false, false]);
    await (await loading).dismiss();
    expect([reached(), enter()]).toEqual([true, true]);

    const question = dom.showConfirm('Delete it?');
    expect([reached(), enter()]).toEqual([false, false]);
    await press(await openAlert(), 'OK');
    await question;
    // The question is answered when the alert starts to close, and until it is gone it still
    // covers the button.
    await found(() => reached() && enter());
  });

  it('cover the screen only for work that takes a moment', async () => {
    const quick = await dom.showModalLoading();
    expect(await quick.dismiss()).toBe(true);
    // Time for a presentation that was already due to come up after all, which the dismissal must
    // have prevented.
    await new Promise((resolve) => setTimeout(resolve, 60));
    expect(quick.isPresented).toBe(false);
    // Creating the overlay puts its element into the document, so one that was never shown has to
    // be removed as well.
    expect(quick.loading?.isConnected).toBe(false);

    const slow = await dom.showModalLoading('core.loading', true);
    await found(() => slow.isPresented);
    expect(slow.loading?.message).toBe(Translate.instance.instant('core.loading'));
    expect(await slow.dismiss()).toBe(true);
  });
});
