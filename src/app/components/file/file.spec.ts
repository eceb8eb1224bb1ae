/*
 * Runs the row of a site file for a user signed in to a demo site. Each test calls show() to
 * create the row, and those that press a button wait for it with button(), whose label tells which
 * state the row has worked out. The outcome is then read where it matters: in the pool, the
 * requests to the site, the calls of window.open, the alert or the output.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { CoreFilepool } from '@/services/filepool';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { SiteFolder, siteFile } from '@testing/site-files';
import { CoreApp } from '@/singletons/companions';
import { CoreFileComponent } from './file';

describe('the row of a site file', () => {
  setUpClient();

  let demo: DemoSite;
  let siteId: string;
  let fixture: ComponentFixture<CoreFileComponent>;

  beforeEach(async () => {
    demo = demoSite();
    siteId = (await signIn(demo)).getId();
  });

  // Given inputs are spread last and so replace the defaults. All are set before the row is first
  // checked, because ngOnInit gives up for good when it finds no file.
  async function show(inputs: Record<string, unknown> = {}): Promise<void> {
    fixture = TestBed.createComponent(CoreFileComponent);
    const file = { ...siteFile(demo, SiteFolder.SMALL_FILES, 'small 001.bin'), filesize: 500 };
    Object.entries({ file, component: 'folder', componentId: 1, ...inputs }).forEach(([name, value]) =>
      fixture.componentRef.setInput(name, value),
    );
    await fixture.whenStable();
  }

  // The match is exact, as 'Download' would otherwise also find 'Downloaded'.
  const button = async (name: string): Promise<HTMLElement> => {
    const found = page.getByLabelText(name, { exact: true });
    await expect.element(found, { timeout: 10_000 }).toBeInTheDocument();
    return found.element() as HTMLElement;
  };

  it('keeps the file on the device when its button is pressed, and says so', async () => {
    await show();
    (await button('Download')).click();
    await button('Downloaded');

    const { fileurl = '' } = fixture.componentInstance.file() ?? {};
    expect(await CoreFilepool.instance.getFileStateByUrl(siteId, fileurl, 1)).toBe('downloaded');
  });

  it('offers a refresh for a copy that may be old, and fetches the file again', async () => {
    // With alwaysDownload, canTrustDownload is false, so the state 'downloaded' is shown as a
    // refresh.
    await show({ alwaysDownload: true });
    (await button('Download')).click();
    const refresh = await button('Refresh');
    // Forgets the first download, so that a request found below comes from the refresh.
    await demo.control({ clearRequests: true });
    refresh.click();
    await vi.waitUntil(async () => (await demo.requests()).some(({ path }) => path.includes('small')), {
      timeout: 10_000,
    });
    // What it fetches must be stored before the next client starts.
    await button('Refresh');
  });

  it('opens the file once, however often it is tapped', async () => {
    const open = vi.spyOn(window, 'open').mockReturnValue({ location: {} } as Window);
    await show();
    await button('Download');
    // The second call comes while the first is still at work, and gets the promise kept in
    // `opening`.
    await Promise.all([fixture.componentInstance.open(), fixture.componentInstance.open()]);
    expect(open).toHaveBeenCalledOnce();
  });

  it('says that there is no network, instead of waiting for it', async () => {
    await show();
    const download = await button('Download');
    // The state is known by now, so download() gets past its check for files that cannot be
    // downloaded and stops at the one for the network.
    CoreApp.instance.setForceOffline(true);
    download.click();
    const alert = await vi.waitUntil(() => document.querySelector('ion-alert'), { timeout: 10_000 });
    await eventually(() => expect(alert.textContent).toMatch(/connect|network/i));
    // Its size was asked for before.
    const fetched = (await demo.requests()).filter(({ method, path }) => method === 'GET' && path.includes('small'));
    expect(fetched).toEqual([]);
  });

  it('leaves deleting to its screen', async () => {
    // Without canDelete, delete() would emit nothing.
    await show({ canDelete: true });
    const deleted = vi.fn();
    fixture.componentInstance.onDelete.subscribe(deleted);
    (await button('Delete')).click();
    expect(deleted).toHaveBeenCalledOnce();
  });
});
