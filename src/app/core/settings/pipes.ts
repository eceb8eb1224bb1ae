import { Pipe, PipeTransform } from '@angular/core';
import { keepLanguage } from '@/services/utils/text/multilang';
import { CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';

/** The name of a stored site as plain text in the user's language: sites may put markup and several languages into it. */
export function plainSiteName(name = ''): string {
  return CoreTextUtils.instance.cleanTags(keepLanguage(name, Translate.instance.getCurrentLang() ?? ''), true);
}

@Pipe({ name: 'siteName' })
export class SiteNamePipe implements PipeTransform {
  transform(name?: string): string {
    return plainSiteName(name);
  }
}
