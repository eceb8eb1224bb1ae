import { CoreContentLinksHelper } from '@/core/content-links/services/helper';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';

/** Opens a page of the site inside the app, or in the browser when the app doesn't have it. */
export async function openAddress(url: string): Promise<void> {
  const loading = await CoreDomUtils.instance.showModalLoading();
  try {
    if (!(await CoreContentLinksHelper.instance.handleLink(url))) {
      await CoreSites.instance.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(url);
    }
  } catch (error) {
    await CoreDomUtils.instance.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
  } finally {
    void loading.dismiss();
  }
}
