import { Pipe, PipeTransform } from '@angular/core';

/** Takes the tags out of a text. */
@Pipe({ name: 'coreNoTags' })
export class CoreNoTagsPipe implements PipeTransform {
  transform(text: string): string {
    return typeof text === 'string' ? text.replace(/<[^>]+>/g, '') : text;
  }
}
