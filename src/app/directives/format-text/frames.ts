import type { CoreSite } from '@/classes/site';
import { CoreIframeUtils } from '@/services/utils/iframe';
import { EXTERNAL_SERVICES } from '@/services/utils/url/settings';
import { CoreSites } from '@/singletons/companions';
import { concatenatePaths } from '@/singletons/paths';

/**
 * Holds the address that the text gives. The one that takes its place can hold a token or a key: whoever copies the
 * frame into a text of his own must not pass these on.
 */
const ORIGINAL_ADDRESS = 'data-original-src';

/** Gives a frame its final address: signed in for the current site, and with the site's own player for videos. */
export async function treatFrame(frame: HTMLIFrameElement, site: CoreSite | undefined): Promise<void> {
  // With its scheme: texts often leave it out.
  const address = frame.src;
  const currentSite = CoreSites.instance.getCurrentSite();
  if (currentSite?.containsUrl(address)) {
    frame.setAttribute(ORIGINAL_ADDRESS, address);
    // Held back until then: the page would load twice, first with a sign-in form.
    frame.removeAttribute('src');
    frame.setAttribute('src', await currentSite.getAutoLoginUrl(address, false));
  } else if (site?.isVersionGreaterEqualThan(['3.3.4', '3.4'])) {
    useSitePlayer(frame, address, site);
  }
  CoreIframeUtils.instance.treatFrame(frame);
}

/** Videos that their owner allows only on the site are played by a page of the site. */
function useSitePlayer(frame: HTMLIFrameElement, address: string, site: CoreSite): void {
  const url = URL.parse(address);
  const video = /^\/video\/(\d+)/.exec(url?.pathname ?? '')?.[1];
  if (url?.hostname !== EXTERNAL_SERVICES.sitePlayerHost || !video) {
    return;
  }

  const width = frame.getAttribute('width') || String(window.innerWidth);
  const height = frame.getAttribute('height') || width;
  const player = concatenatePaths(site.getURL(), `/media/player/vimeo/wsplayer.php?video=${video}`);
  const size = site.isVersionGreaterEqualThan('3.7') ? '' : `&width=${width}&height=${height}`;
  frame.setAttribute(ORIGINAL_ADDRESS, address);
  frame.setAttribute('src', `${player}&token=${site.getToken()}${size}`);
  frame.setAttribute('width', width);
  frame.setAttribute('height', height);

  if (frame.parentElement?.classList.contains('embed-responsive')) {
    frame.addEventListener('load', () => {
      const { document } = CoreIframeUtils.instance.getContentWindowAndDocument(frame);
      const style = document?.createElement('style');
      if (document && style) {
        style.textContent = 'iframe { width: 100%; height: 100%; }';
        document.head.append(style);
      }
    });
  }
}
