import { setUpClient } from '@testing/client';
import { AlertController, LoadingController } from './platform';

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

    await Promise.all([alert.dismiss(), loading.dismiss()]);
    expect(page.ariaHidden).toBe(null);
    expect(document.body.classList.contains('backdrop-no-scroll')).toBe(false);
    page.remove();
  });
});
