/*
 * Scrolls a real `ion-content` element to check that the duration a caller asks for is ignored.
 */
import { defineCustomElement } from '@ionic/core/components/ion-content.js';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';

describe('fields of long forms', () => {
  setUpClient();

  it('come into sight at once, so that nobody who scrolls on is pulled back', async () => {
    defineCustomElement();
    document.body.insertAdjacentHTML('beforeend', '<ion-content><p style="height: 9999px">Form</p></ion-content>');
    const content = document.body.lastElementChild as HTMLIonContentElement;
    onTestFinished(() => content.remove());
    const area = await content.getScrollElement();
    // Asks for a scroll of one minute; the position is reached in time only if the duration is
    // replaced by 0.
    void content.scrollByPoint(0, 100, 60_000);
    await eventually(() => expect(area.scrollTop).toBe(100));
  });
});
