import { Injectable } from '@angular/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreReadOptions, getReadingStrategyPreSets } from '@/services/sites/reading-strategy';
import { CoreSites, CoreUrlUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';

/** What stands around a piece of content: a bar, and the buttons in it. */
export interface CoreH5PDisplayOptions {
  frame: boolean;
  export: boolean;
  embed: boolean;
  copyright: boolean;
}

/** Packages of H5P content, wherever they stand. */
@Injectable({ providedIn: 'root' })
export class CoreH5PProvider {
  /** Whether the current site lets packages be downloaded. */
  canDownload(): boolean {
    const site = CoreSites.instance.getCurrentSite();
    return (
      !!site?.wsAvailable('core_h5p_get_trusted_h5p_file') &&
      site.canDownloadFiles() &&
      !site.isFeatureDisabled('NoDelegate_H5POffline')
    );
  }

  /** The file to download for a package: with all that it needs to run. Nothing when the site gives none. */
  async getPackageFile(
    url: string,
    options: CoreH5PDisplayOptions,
    { component, componentId, readingStrategy, siteId }: CoreReadOptions & { component?: string; componentId?: number },
  ): Promise<CoreWSFileRecord | undefined> {
    const site = await CoreSites.instance.getSite(siteId);
    const address = this.plainAddress(url, site.getURL());
    const { files } = await site.read<{ files: CoreWSFileRecord[] }>(
      'core_h5p_get_trusted_h5p_file',
      { url: address, ...options },
      {
        component,
        componentId,
        ...getReadingStrategyPreSets(readingStrategy),
      },
    );
    return files[0];
  }

  /** The page of the site that plays a package. With a component, it also reports the attempt. */
  getOnlinePlayerUrl(siteUrl: string, url: string, options: CoreH5PDisplayOptions, trackComponent?: string): string {
    const parameters = new URLSearchParams({ url: this.plainAddress(url, siteUrl) });
    for (const name of ['frame', 'export', 'embed', 'copyright'] as const) {
      parameters.set(name, options[name] ? '1' : '0');
    }
    if (trackComponent) {
      parameters.set('component', trackComponent);
    }
    return `${siteUrl}/h5p/embed.php?${parameters}`;
  }

  /** @param switchedOff Bits of what isn't shown; the site's numbers. */
  readDisplayOptions(switchedOff = 0): CoreH5PDisplayOptions {
    const shows = (bit: number): boolean => !(switchedOff & bit);
    return { frame: shows(1), export: shows(2), embed: shows(4), copyright: shows(8) };
  }

  /** As the site itself names a file: without what the client needs to fetch it. */
  private plainAddress(url: string, siteUrl: string): string {
    return CoreUrlUtils.instance.removeUrlParams(CoreUrlUtils.instance.unfixPluginfileURL(url, siteUrl));
  }
}

export class CoreH5P extends makeSingleton(CoreH5PProvider) {}
