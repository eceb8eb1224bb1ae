/*
 * Drives the message bar in a real browser: text goes in through native events on its textarea,
 * and what is sent comes out of `onSubmit` into an array. `open` builds one bar for each test and
 * returns the helpers that work on it. Typing has to settle before a key is pressed, while a key
 * press is handled at once.
 */
import { TestBed } from '@angular/core/testing';
import { userEvent } from 'vitest/browser';
import { CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreSendMessageFormComponent } from './send-message-form';

describe('the bar in which messages are written', () => {
  setUpClient();

  // The element has to be in the document, or it could neither take the focus nor have a height to
  // observe.
  async function open() {
    const fixture = TestBed.createComponent(CoreSendMessageFormComponent);
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    const field: HTMLTextAreaElement = fixture.nativeElement.querySelector('textarea');
    const sent: string[] = [];
    fixture.componentInstance.onSubmit.subscribe((text) => sent.push(text));
    // Setting `value` from a script fires no event, so the input event is sent by hand.
    const type = async (text: string) => {
      field.value = text;
      field.dispatchEvent(new Event('input'));
      await fixture.whenStable();
    };
    // Gives false when the bar has taken the key with `preventDefault`, true when the browser may
    // begin a new line. Without `cancelable` it would be true in both cases.
    const enter = (options: KeyboardEventInit = {}) =>
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true, ...options }));
    return { fixture, field, sent, type, enter };
  }

  it('sends with Enter, is empty then, and gives back a text that could not be sent', async () => {
    const { fixture, field, sent, type, enter } = await open();
    enter();
    await type(' Low tide at six \n');
    enter({ shiftKey: true });
    enter({ isComposing: true });
    expect(sent).toEqual([]);
    enter();
    await fixture.whenStable();
    expect([sent, field.value]).toEqual([['Low tide at six'], '']);

    fixture.componentRef.setInput('message', sent[0]);
    await fixture.whenStable();
    expect(field.value).toBe('Low tide at six');
    // No waiting is needed here: `canSend` is computed from the input and is false as soon as that
    // is set.
    fixture.componentRef.setInput('sendDisabled', true);
    enter();
    expect(sent).toHaveLength(1);
  });

  it('goes on in its field when a message was sent with the button', async () => {
    const { fixture, field, sent, type } = await open();
    await type('Low tide at six');
    const button: HTMLIonButtonElement = fixture.nativeElement.querySelector('ion-button');
    await eventually(() => expect(button.shadowRoot?.querySelector('button')?.disabled).toBe(false));
    button.shadowRoot?.querySelector('button')?.focus();
    await userEvent.keyboard('{Enter}');
    await eventually(() => expect(sent).toEqual(['Low tide at six']));
    // Sending empties the text and so disables the button, which would drop the focus if `submit`
    // had not moved it.
    expect(document.activeElement).toBe(field);
  });

  it('begins a new line with Enter where the user wants that, and grows with its lines', async () => {
    // Stored before the bar is made, because its constructor reads the setting.
    await CoreConfig.instance.set(CoreConstants.SETTINGS_SEND_ON_ENTER, 0);
    const { fixture, sent, type, enter } = await open();
    // The setting has been read when the key has its own effect.
    await eventually(() => expect(enter()).toBe(true));
    const resized = vi.fn();
    fixture.componentInstance.onResize.subscribe(resized);
    await type('one\ntwo\nthree');
    // Three lines arrive as one change of height. The first height ever measured is only
    // remembered and not reported.
    await eventually(() => expect(resized).toHaveBeenCalledTimes(1));
    enter();
    expect(sent).toEqual([]);
    enter({ ctrlKey: true });
    expect(sent).toEqual(['one\ntwo\nthree']);
  });
});
