/*
 * Checks which way of showing a file is picked from its type and display setting, and how the
 * address of its stored copy behaves when the site gets a new version or the network is gone. Each
 * test signs in to a demo site first, because the service works on the current site.
 */
import { CoreApp, CoreSites } from '@/singletons/companions';
import { setUpClient, withFeatures } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { AddonModResourceModule } from '../resource.module';
import { AddonModResource } from './resource';

const COURSE = 20;
const PACKING_LIST = 2020;

describe('a file of a course', () => {
  setUpClient(withFeatures(AddonModResourceModule));

  it.each([
    ['Gulls.mp3', 'audio/mpeg', 0, 'embedded'],
    ['bay.png', 'image/png', 5, 'embedded'],
    ['bay.png', 'image/png', 4, 'external'],
    ['index.html', 'text/html', 0, 'page'],
    ['Report.docx', undefined, 1, 'external'],
  ])('%s (%s) is shown where that can be done (%s): %s', async (filename, mimetype, display, mode) => {
    // Without a signed-in site that allows downloads, getMode would answer 'onsite' for each of
    // these rows.
    await signIn(demoSite());
    expect(AddonModResource.instance.getMode({ display }, { type: 'file', filename, mimetype })).toBe(mode);
  });

  it('loads anew in its frame when the site has a new version, and only then', async () => {
    const demo = demoSite();
    await signIn(demo);
    // The cache is dropped first, so that getFiles can learn of a new modification time, which
    // getStoredUrl puts behind the question mark.
    const addressAfterRefresh = async (): Promise<string> => {
      await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
      const [file] = await AddonModResource.instance.getFiles(COURSE, PACKING_LIST);
      return AddonModResource.instance.getStoredUrl(file, PACKING_LIST);
    };
    const address = await addressAfterRefresh();
    expect(await addressAfterRefresh()).toBe(address);

    // The module id is part of the path: 20000 + 2020 gives /22020/.
    await demo.control({ advance: 60, changeFile: `/${20000 + PACKING_LIST}/mod_resource/content/0/Packing list.pdf` });
    expect(await addressAfterRefresh()).not.toBe(address);
  });

  it('is there in its old version without a network, until the new one can be fetched', async () => {
    const demo = demoSite();
    await signIn(demo);
    const [old] = await AddonModResource.instance.getFiles(COURSE, PACKING_LIST);
    await AddonModResource.instance.getStoredUrl(old, PACKING_LIST);
    await demo.control({ advance: 60, changeFile: `/${20000 + PACKING_LIST}/mod_resource/content/0/Packing list.pdf` });
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    const [file] = await AddonModResource.instance.getFiles(COURSE, PACKING_LIST);
    // Makes sure that the newer record is in hand; with the old one the offline request below
    // would prove nothing.
    expect(file.fileurl).not.toBe(old.fileurl);

    CoreApp.instance.setForceOffline(true);
    expect(await AddonModResource.instance.getStoredUrl(file, PACKING_LIST)).toContain('filepool');
  });
});
