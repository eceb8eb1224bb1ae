/*
 * Runs the files page in a browser against a demo site and checks what it lists first, what is
 * left without private files, and what a failed listing looks like. The tests share open(), which
 * applies a test's changes to the site before signing in and opening the page, so that its first
 * reading already meets them.
 */
import { page } from 'vitest/browser';
import { setUpClient, withFeatures } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { openPages, providePages } from '@testing/pages';
import { signIn } from '@testing/signed-in';
import { AddonFilesModule } from './files.module';
import { AddonFilesListPage } from './pages/list/list';

describe('the files of the user and of the site', () => {
  setUpClient(withFeatures(AddonFilesModule), ...providePages([{ path: 'home/files', component: AddonFilesListPage }]));

  async function open(prepare: (demo: DemoSite) => Promise<void> = async () => undefined): Promise<DemoSite> {
    const demo = demoSite();
    await prepare(demo);
    await signIn(demo);
    await openPages('/home/files');
    return demo;
  }
  const upload = () => page.getByRole('button', { name: 'Add a file' });
  const places = () => page.getByRole('button', { name: /^Files, / });

  it('begin with those of the user, and a folder opens over them', async () => {
    await open();
    await expect.element(upload()).toBeVisible();
    await expect.element(places()).toBeInTheDocument();
    await page.getByText('School', { exact: true }).click();
    await expect.element(page.getByText('Report.pdf')).toBeVisible();
  });

  it('are only those of the site where the user may have none, and then nothing can be added', async () => {
    // Without private files the page starts at the root 'site'. That alone hides the upload
    // button, and with one root left there is nothing to choose between.
    await open((demo) =>
      demo.control({ settings: { config: { tool_mobile_disabledfeatures: 'AddonFilesPrivateFiles' } } }),
    );
    await expect.element(page.getByRole('button', { name: /^Folder / }).first()).toBeVisible();
    await expect.element(upload()).not.toBeInTheDocument();
    await expect.element(places()).not.toBeInTheDocument();
  });

  it('are not called missing when they only could not be listed', async () => {
    const demo = await open((site) =>
      site.control({ faults: [{ kind: 'refuse', function: 'core_files_get_files', times: 0 }] }),
    );
    // Waiting for this button first proves that the listing has failed. A page that is still
    // loading would pass the next check too.
    await expect.element(page.getByRole('button', { name: 'Try again' })).toBeVisible();
    await expect.element(page.getByText('There are no files here.')).not.toBeInTheDocument();
    await demo.control({ clearFaults: true });
    // An open alert lies over the page and would take the click meant for the button.
    document.querySelectorAll('ion-alert').forEach((alert) => alert.remove());
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect.element(page.getByText('School', { exact: true })).toBeVisible();
  });
});
