/*
 * Opens the prompt through CoreDomUtils and follows one text through a refused dismissal, a
 * refused answer and an accepted one. The modal has to survive the first two with its text intact.
 */
import { page } from 'vitest/browser';
import { CoreDomUtils } from '@/singletons/companions';
import { CoreOverlays } from '@/singletons/overlays';
import { ModalController } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { answerAlert } from '@testing/dialogs';
import { CoreViewerTextAreaPage } from './textarea';

describe('the question for a longer text', () => {
  setUpClient();

  it('gives what was typed to its buttons, and keeps it until one of them accepts it', async () => {
    CoreOverlays.register('textarea', async () => CoreViewerTextAreaPage);
    const sent: string[] = [];
    // push() returns the new length: the first click gives 1 > 1, false, and the prompt stays; the
    // second gives 2 > 1 and closes it.
    const handler = (text: string): boolean => sent.push(text) > 1;
    await CoreDomUtils.instance.showTextareaPrompt('Feedback', 'Why?', [
      'Cancel',
      { text: 'Send', role: 'sent', handler },
    ]);
    const modal = await ModalController.instance.getTop();
    const closed = modal?.onDidDismiss();
    await page.getByRole('textbox').fill('Too cold');

    // Not awaited yet, because the dismissal waits for the alert answered next.
    const closing = ModalController.instance.dismiss(undefined, 'backdrop');
    await answerAlert('Cancel');
    expect(await closing).toBe(false);
    const send = page.getByRole('button', { name: 'Send' });
    await send.click();
    expect([sent, modal?.isConnected]).toEqual([['Too cold'], true]);
    await send.click();
    expect((await closed)?.role).toBe('sent');
  });
});
