/*
 * Checks how getView chooses between frame, media and link from the display setting and the
 * address. The table needs no signed-in user; only the last test signs in, since the site's own
 * pages are recognised through the current site.
 */
import { setUpClient } from '@testing/client';
import { CoreConstants } from '@/singletons/constants';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { AddonModUrl } from './url';

const { RESOURCELIB_DISPLAY_AUTO: auto, RESOURCELIB_DISPLAY_EMBED: embed } = CoreConstants;
const { RESOURCELIB_DISPLAY_FRAME: frame, RESOURCELIB_DISPLAY_OPEN: open } = CoreConstants;

describe('the target of an address', () => {
  setUpClient();

  // Each row holds address, display setting and expected view. Only the path decides the type:
  // map.png?size=2 is an image, but view.html?show=map.png is a page and gets a frame. The same
  // plain page is a frame when embedded and a link when automatic.
  it.each([
    ['https://a.example/map.png?size=2', auto, 'image'],
    ['https://a.example/song.mp3', embed, 'audio'],
    ['https://a.example/page', embed, 'frame'],
    ['https://a.example/view.html?show=map.png', embed, 'frame'],
    ['https://a.example/page', frame, 'frame'],
    ['https://a.example/page', auto, 'link'],
    ['https://a.example/map.png', open, 'link'],
    // A page of the app's own host could reach into the app; a script would run in it.
    [`${location.origin}/page`, frame, 'link'],
    ['javascript:alert(1)', frame, 'link'],
  ])('%s is shown as the teacher wants it (%s): %s', (address, display, view) => {
    expect(AddonModUrl.instance.getView({ display }, address)).toBe(view);
  });

  it('is never a page of the site in a frame, where the user would have to sign in again', async () => {
    const site = await signIn(demoSite());
    expect(AddonModUrl.instance.getView({ display: frame }, `${site.getURL()}/course/view.php?id=2`)).toBe('link');
  });
});
