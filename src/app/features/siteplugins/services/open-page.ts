import { Md5 } from 'ts-md5';
import type { CorePageParams } from '@/services/navigator';
import { CoreNavigator } from '@/singletons/companions';

interface PluginPage extends CorePageParams {
  component: string;
  method?: string;
  title: string;
  args: Readonly<Record<string, unknown>>;
}

/** Opens what a method of a plugin says about the given arguments. */
export function openPluginPage(page: PluginPage): void {
  // Addresses tell pages apart, and the arguments aren't part of them: "Next" would lead to the page that is open.
  const about = Md5.hashStr(JSON.stringify(page.args)).slice(0, 8);
  void CoreNavigator.instance.push('CoreSitePluginsPluginPage', { ...page, about });
}
