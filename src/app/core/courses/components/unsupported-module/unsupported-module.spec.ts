/*
 * Checks which reason the screen for unsupported modules gives, by signing in to a demo site with
 * certain features switched off and showing the component for a type of module.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { AddonModPageModule } from '@/features/page/page.module';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreCourseUnsupportedModuleComponent } from './unsupported-module';

describe('a module that the client cannot show', () => {
  // The page feature is loaded and no chat feature is, which is what separates a site that is too
  // old from an activity the app doesn't know.
  setUpClient(withFeatures(AddonModPageModule));

  const SWITCHED_OFF = 'Your site has switched off this activity in the app.';

  // The first two rows differ in whether the app knows the type, yet expect the same text: being
  // switched off goes before the other reasons.
  it.each([
    ['page', 'CoreCourseModuleDelegate_AddonModPage', SWITCHED_OFF],
    ['chat', 'CoreCourseModuleDelegate_AddonModChat', SWITCHED_OFF],
    ['chat', '', "Your site uses an activity that the app doesn't know yet."],
    ['page', '', 'Your site is too old to show this activity in the app.'],
  ])('says why: a %s where "%s" is switched off', async (modname, tool_mobile_disabledfeatures, reason) => {
    const demo = demoSite();
    await demo.control({ settings: { config: { tool_mobile_disabledfeatures } } });
    await signIn(demo);
    const fixture = TestBed.createComponent(CoreCourseUnsupportedModuleComponent);
    fixture.componentRef.setInput('module', { id: 7, modname, name: 'Harbour talk' });
    await expect.element(page.getByText(reason)).toBeVisible();
    await expect.element(page.getByText('Open in browser')).not.toBeInTheDocument();
  });
});
