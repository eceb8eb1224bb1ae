/*
 * Checks that the general settings go back to the truth when a change fails. Both tests render the
 * real page, make a change that is bound to be refused, dismiss the alert, and then look at what
 * the user or the rest of the client would see.
 */
import { TestBed } from '@angular/core/testing';
import { CoreConfig, CoreLang } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { setUpClient } from '@testing/client';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { CorePushSettingsRegistry } from '../../services/push-settings';
import { CoreSettingsGeneralPage } from './general';

describe('the general settings', () => {
  setUpClient();

  // Configuration and registry are shared by all tests in the run, so what the second test sets
  // must be undone.
  afterEach(() => {
    CoreConstants.CONFIG.enableanalytics = false;
    CorePushSettingsRegistry.current = undefined;
  });

  it('keep the language in everything when another one can not be loaded', async () => {
    const fixture = TestBed.createComponent(CoreSettingsGeneralPage);
    const select: HTMLIonSelectElement = fixture.nativeElement.querySelector('ion-select');
    const language = await CoreLang.instance.getCurrentLanguage();
    // The page loads its values asynchronously. Without this wait the change could come before
    // there is a previous language to return to.
    await eventually(() => expect(select.value).toBe(language));
    select.dispatchEvent(new CustomEvent('ionChange', { detail: { value: 'xx' } }));
    await answerAlert('OK');
    // The language in use and the stored one are checked separately, since a change may reach one
    // without the other.
    expect(await CoreLang.instance.getCurrentLanguage()).toBe(language);
    expect(await CoreConfig.instance.get('current_language')).toBe(language);
  });

  it('never show analytics as switched when that has failed', async () => {
    // Both this switch and the registry entry must be in place before the page is created: it
    // reads them once, in its field initialisers.
    CoreConstants.CONFIG.enableanalytics = true;
    CorePushSettingsRegistry.current = {
      getPushId: () => '',
      enableAnalytics: () => Promise.reject(new Error('No such plugin')),
    };
    const fixture = TestBed.createComponent(CoreSettingsGeneralPage);
    await fixture.whenStable();
    const toggles = fixture.nativeElement.querySelectorAll('ion-toggle') as NodeListOf<HTMLIonToggleElement>;
    const toggle = toggles[toggles.length - 1];
    expect(toggle.innerText).toMatch(/usage data/);

    toggle.click();
    await answerAlert('OK');
    await fixture.whenStable();

    expect(toggle.checked).toBe(false);
  });
});
