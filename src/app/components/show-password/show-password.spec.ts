/*
 * Checks the button that shows and hides a password, once around a plain input and once around an
 * `ion-input`. Each way of pressing is imitated by the events a browser sends for it, and each has
 * to switch the type of the native input exactly once. The three ways run one after the other on
 * the same button, so each starts from the state the last one left.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonInput } from '@ionic/angular/ion-input';
import { setUpClient } from '@testing/client';
import { found } from '@testing/eventually';
import { CoreShowPasswordComponent } from './show-password';

@Component({
  selector: 'app-host',
  imports: [CoreShowPasswordComponent, IonInput],
  template: `
    <core-show-password name="plain"><input name="plain" type="password" autocorrect="on" /></core-show-password>
    <core-show-password name="framework"><ion-input name="framework" type="password" label="x" /></core-show-password>
  `,
})
class Host {}

describe('a password', () => {
  setUpClient();

  it.each(['plain', 'framework'])(
    'can be seen and hidden again with mouse, finger and keys (%s input)',
    async (name) => {
      const fixture = TestBed.createComponent(Host);
      document.body.append(fixture.nativeElement);
      onTestFinished(() => fixture.destroy());
      await fixture.whenStable();
      // The framework's input creates its native one later, so both kinds are waited for.
      const input = await found(() => document.querySelector<HTMLInputElement>(`input[name="${name}"]`));
      const button = input?.closest('core-show-password')?.querySelector('ion-button') as HTMLElement;
      await found(() => button.shadowRoot?.querySelector('button'));
      // What the browser sends for each of them.
      const press = {
        mouse: ['mousedown', 'mouseup', 'click'],
        finger: ['touchstart', 'touchend'],
        keys: ['click'],
      };
      const label = (): string | null => button.getAttribute('aria-label');

      let type = 'password';
      // The type goes from password to text, back to password and to text again. A way that
      // switched twice, say on `mouseup` and on `click`, would end where it began and fail.
      for (const [way, events] of Object.entries(press)) {
        expect([input?.type, label()]).toEqual([type, type === 'password' ? 'Show' : 'Hide']);
        for (const event of events) {
          // A click made with a key has a `detail` of 0, one made with a pointer counts from 1.
          const detail = way === 'keys' ? 0 : 1;
          button.dispatchEvent(new MouseEvent(event, { bubbles: true, cancelable: true, detail }));
        }
        type = type === 'password' ? 'text' : 'password';
        await fixture.whenStable();
        expect(input?.type).toBe(type);
      }
    },
  );
});
