import { Pipe, PipeTransform } from '@angular/core';
import { keepLanguage } from '@/services/utils/text/multilang';
import { CoreTextUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';

/**
 * A name of a site, a course ... as plain text in the user's language, for where markup can't be shown: sites may put
 * markup and several languages into it.
 */
export function plainName(name = ''): string {
  return CoreTextUtils.instance.cleanTags(keepLanguage(name, Translate.instance.getCurrentLang() ?? ''), true);
}

/** Several people may have an account on the same site: "Harbour School (Maya Okafor)". */
export function accountName({ siteName, fullName }: { siteName?: string; fullName?: string }): string {
  return fullName ? `${plainName(siteName)} (${fullName})` : plainName(siteName);
}

@Pipe({ name: 'corePlainName', pure: false })
export class CorePlainNamePipe implements PipeTransform {
  transform(name?: string): string {
    return plainName(name);
  }
}
