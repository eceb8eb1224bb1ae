import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { AddonModResource } from './resource';

const COURSE = 20;
const PACKING_LIST = 2020;

describe('a file of a course', () => {
  setUpClient();

  it.each([
    ['Gulls.mp3', 'audio/mpeg', 0, 'embedded'],
    ['bay.png', 'image/png', 5, 'embedded'],
    ['bay.png', 'image/png', 4, 'external'],
    ['index.html', 'text/html', 0, 'page'],
    ['Report.docx', undefined, 1, 'external'],
  ])('%s (%s) is shown where that can be done (%s): %s', (filename, mimetype, display, mode) => {
    expect(AddonModResource.instance.getMode({ display }, { type: 'file', filename, mimetype })).toBe(mode);
  });

  it('loads anew in its frame when the site has a new version, and only then', async () => {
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
