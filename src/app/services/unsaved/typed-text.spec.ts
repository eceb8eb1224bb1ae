/*
 * Types into one CoreTypedText and reads back through a new one of the same name, which stands for
 * the app after a restart. The two meet in what the device keeps: the visibility event makes the
 * first one write, and restore lets the second one read.
 */
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreTypedText } from './typed-text';

describe('what is typed and not sent', () => {
  setUpClient();

  it('is there after the app was closed, also what was typed while the words before were on their way', async () => {
    await signIn(demoSite());
    const open = (): CoreTypedText => TestBed.runInInjectionContext(() => new CoreTypedText(() => 'Talk'));
    const left = async (): Promise<string> => {
      document.dispatchEvent(new Event('visibilitychange'));
      const again = open();
      await again.restore();
      return again.text();
    };

    const typed = open();
    const release = typed.hold('On its way');
    expect(await left()).toBe('On its way');
    typed.text.set('And more');
    expect(await left()).toBe('On its way\nAnd more');
    release();
    // Letting go starts a write that nobody waits for, so an early read may still find both lines.
    await eventually(async () => expect(await left()).toBe('And more'));

    typed.hold('Refused');
    typed.giveBack('Refused');
    expect(await left()).toBe('Refused\nAnd more');
  });
});
