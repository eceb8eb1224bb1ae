import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { AddonModResource } from './resource';

const COURSE = 20;
const PACKING_LIST = 2020;

describe('a file in a frame', () => {
  setUpClient();

  it('loads anew when the site has a new version, and only then', async () => {
    const demo = demoSite();
    await signIn(demo);
    const addressAfterRefresh = async (): Promise<string> => {
      await AddonModResource.instance.invalidateResource(COURSE, PACKING_LIST);
      const [file] = await AddonModResource.instance.getFiles(COURSE, PACKING_LIST);
      return AddonModResource.instance.getStoredUrl(file, PACKING_LIST);
    };
    const address = await addressAfterRefresh();
    expect(await addressAfterRefresh()).toBe(address);

    await demo.control({ advance: 60, changeFile: `/${20000 + PACKING_LIST}/mod_resource/content/0/Packing list.pdf` });
    expect(await addressAfterRefresh()).not.toBe(address);
  });
});
