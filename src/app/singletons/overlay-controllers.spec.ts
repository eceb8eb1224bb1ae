/*
 * Runs the overlay companions against the page's real DOM: an alert and a loading overlay that
 * close together must leave the page usable, and two quick `openModal` calls for one component
 * must end in one modal.
 */
import { Component } from '@angular/core';
import { setUpClient } from '@testing/client';
import { found } from '@testing/eventually';
import { openModal } from './modal';
import { AlertController, LoadingController, ModalController } from './platform';

@Component({ template: '' })
class FormComponent {}

describe('what lies over a page', () => {
  setUpClient();

  it('gives the page back when two close together', async () => {
    const page = document.createElement('ion-router-outlet');
    document.body.append(page);
    const alert = await AlertController.instance.create({ message: 'Saved' });
    const loading = await LoadingController.instance.create({ message: 'Loading' });
    await alert.present();
    await loading.present();
    expect(page.ariaHidden).toBe('true');

    // Both start closing before either is gone, the case for which `releasePage` clears the page's
    // `aria-hidden` and the body's class itself.
    await Promise.all([alert.dismiss(), loading.dismiss()]);
    expect(page.ariaHidden).toBe(null);
    expect(document.body.classList.contains('backdrop-no-scroll')).toBe(false);
    page.remove();
  });

  it('opens once when somebody taps again before it shows', async () => {
    const [first, second] = [1, 2].map(() => openModal<string>(FormComponent, {}, 'Form'));
    // The first call put the component in `opening` before its first `await`, so the second
    // returns without creating anything.
    expect(await second).toBe(undefined);
    const modal = await found(() => ModalController.instance.getTop());
    expect(document.querySelectorAll('ion-modal')).toHaveLength(1);
    await modal.dismiss('sent');
    expect(await first).toBe('sent');
  });
});
