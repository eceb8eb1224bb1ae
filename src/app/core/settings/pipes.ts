import { Pipe, PipeTransform } from '@angular/core';
import { CoreTextUtils } from '@/singletons/companions';

/** The name of a stored site as plain text: sites may put markup into it. */
@Pipe({ name: 'siteName' })
export class SiteNamePipe implements PipeTransform {
  transform(name?: string): string {
    return CoreTextUtils.instance.cleanTags(name ?? '', true);
  }
}
