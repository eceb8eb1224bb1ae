import { Injectable } from '@angular/core';
import type { CoreUserRole } from '@/core/user/services/user-records';
import { getCountryName } from '@/services/utils/utils/countries';
import { Translate } from '@/singletons/platform';
import { makeSingleton } from '@/singletons/singleton';

/** Puts what a site tells about people into words. */
@Injectable({ providedIn: 'root' })
export class CoreUserHelperProvider {
  /** An address on one line. Without a street there is none: city and country stand for themselves then. */
  getAddressText(address?: string, city?: string, country?: string): string {
    return address ? joinWords([address, city, country && getCountryName(country)]) : '';
  }

  getRoleListText(roles: readonly CoreUserRole[] = []): string {
    return joinWords(roles.map(({ name, shortname }) => name || nameOfRole(shortname)));
  }
}

export class CoreUserHelper extends makeSingleton(CoreUserHelperProvider) {}

function joinWords(words: readonly (string | undefined)[]): string {
  return words.filter((word) => word).join(`${Translate.instance.instant('core.listsep')} `);
}

/** Sites leave the names of their usual roles to us; of others the short name must do. */
function nameOfRole(shortname: string): string {
  const key = `core.user.${shortname}`;
  const name = Translate.instance.instant(key);
  return name === key ? shortname : name;
}
