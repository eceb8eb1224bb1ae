import type { CoreWSFileRecord } from '@/classes/ws-file';
import { escapeForRegex } from '@/services/utils/text/format';
import { convertToElement } from '@/services/utils/text/html';
import { CoreDomUtils, CoreFile, CorePluginFile, CoreUrlUtils } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import { maskSecrets } from '@/singletons/mask';
import { FilepoolDownloads } from './downloads';
import { FilepoolFiles } from './files';

type MediaElement =
  HTMLAnchorElement | HTMLImageElement | HTMLAudioElement | HTMLVideoElement | HTMLSourceElement | HTMLTrackElement;

/** The addresses of the site files that a text of the site shows or links to. */
export function extractDownloadableFilesFromHtml(html: string): string[] {
  const container = convertToElement(html);
  const urls = new Set<string>();
  // An anchor inside a drawing has no text for its address.
  const add = (url: unknown): void => {
    if (typeof url === 'string' && url && CoreUrlUtils.instance.isDownloadableUrl(url)) {
      urls.add(url);
    }
  };

  for (const element of container.querySelectorAll<MediaElement>('a, img, audio, video, source, track')) {
    add('href' in element ? element.href : element.src);
    if (element.tagName === 'VIDEO') {
      add(element.getAttribute('poster'));
    }
  }
  return [...urls, ...CorePluginFile.instance.getDownloadableFilesFromHTML(container)];
}

/** The same as file records, which hold nothing but the address. */
export function extractDownloadableFilesFromHtmlAsFakeFileObjects(html: string): CoreWSFileRecord[] {
  return extractDownloadableFilesFromHtml(html).map((fileurl) => ({ fileurl }));
}

/** Makes style sheets work without a network. */
export class FilepoolStyleSheets {
  constructor(
    protected readonly files: FilepoolFiles,
    protected readonly downloads: FilepoolDownloads,
    protected readonly logger: CoreLogger,
  ) {}

  /** Fetches the files that a style sheet refers to. Gives the text with their local addresses, and stores it so. */
  async treatCSSCode(
    siteId: string,
    fileUrl: string,
    cssCode: string,
    component?: string,
    componentId?: string | number,
    revision?: number,
  ): Promise<string> {
    const filePath = await this.files.getFilePathByUrl(siteId, fileUrl);
    const urls = CoreDomUtils.instance.extractUrlsFromCSS(cssCode);
    const localUrls = new Map<string, string>();

    await Promise.all(
      urls.map(async (url) => {
        if (CoreUrlUtils.instance.isLocalFileUrl(url)) {
          return;
        }
        try {
          const localUrl = await this.downloads.downloadUrl(
            siteId,
            url,
            false,
            component,
            componentId,
            0,
            undefined,
            undefined,
            {},
            revision,
          );
          if (localUrl !== url) {
            localUrls.set(url, localUrl);
          }
        } catch (error) {
          this.logger.warn(`Error treating file ${maskSecrets(url)}`, error);
        }
      }),
    );
    if (!localUrls.size) {
      return cssCode;
    }

    // In one pass and the longest first: one address can begin another, also one that stays as it is.
    urls.sort((first, second) => second.length - first.length);
    const treated = cssCode.replace(
      new RegExp(urls.map(escapeForRegex).join('|'), 'g'),
      (url) => localUrls.get(url) ?? url,
    );
    await CoreFile.instance.writeFile(filePath, treated);
    return treated;
  }
}
