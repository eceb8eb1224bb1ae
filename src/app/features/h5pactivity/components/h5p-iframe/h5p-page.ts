import { openArchive } from '@/services/archive';
import { CoreContentHost, CoreContentPublication } from '@/services/content-host';
import { CoreUrlUtils } from '@/singletons/companions';
import type { CoreH5PDisplayOptions } from '../../services/h5p';

/** No file of a package has this name. */
const PAGE = '~player.html';

/** What a package tells the app. All of it is its own word. */
export interface H5PMessage {
  height?: unknown;
  statements?: unknown;
  failed?: unknown;
}

/** Makes a stored package available for `core-iframe`, with the kit around it. Gives it with the address to show. */
export async function publishPackage(
  storedUrl: string,
  fileUrl: string,
  onlinePlayerUrl: string,
  options: CoreH5PDisplayOptions,
  listen: (message: H5PMessage) => void,
): Promise<{ publication: CoreContentPublication; address: string }> {
  const archive = await openArchive(storedUrl);
  const name = decodeURIComponent(CoreUrlUtils.instance.getLastFileWithoutParams(fileUrl));
  // Its title stands in reports, its licence behind "Rights of use".
  const metadata = JSON.parse((await (await archive.getFile('h5p.json'))?.text()) ?? '') as { title?: string };
  const page = makePage({
    ...options,
    title: metadata.title,
    metadata,
    downloadUrl: `./${encodeURIComponent(name)}`,
    embedCode: makeEmbedCode(onlinePlayerUrl),
    fullScreen: document.fullscreenEnabled,
  });
  const publication = CoreContentHost.instance.publish({
    getFile: async (path) => {
      if (path === PAGE) {
        return new Blob([page], { type: 'text/html; charset=utf-8' });
      }
      // For the button that gives the package to others.
      return path === name ? CoreContentHost.instance.readStored(storedUrl) : archive.getFile(path);
    },
    connected: (port) => (port.onmessage = ({ data }) => listen((data ?? {}) as H5PMessage)),
  });
  return { publication, address: publication.addressOf(PAGE) };
}

function makePage(options: object): string {
  return `<!doctype html>
<html lang="${document.documentElement.lang}">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width" />
    <title>H5P</title>
    <style>body { margin: 0 }</style>
    <script type="application/json" id="options">${JSON.stringify(options).replaceAll('<', '\\u003c')}</script>
  </head>
  <body>
    <div id="content"></div>
    <script src="~app/assets/h5p/kit/main.bundle.js"></script>
    <script src="~app/assets/h5p/player.js"></script>
  </body>
</html>`;
}

/** What others can put into their pages. */
function makeEmbedCode(url: string): string {
  const frame = document.createElement('iframe');
  frame.src = url;
  frame.width = ':w';
  frame.height = ':h';
  frame.allowFullscreen = true;
  return frame.outerHTML;
}
