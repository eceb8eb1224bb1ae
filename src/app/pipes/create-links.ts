import { Pipe, PipeTransform } from '@angular/core';

/** Makes links of the bare addresses in an HTML text. */
@Pipe({ name: 'coreCreateLinks' })
export class CoreCreateLinksPipe implements PipeTransform {
  // An address inside a tag or in the text of an anchor stays as it is.
  protected static readonly replacePattern =
    /\b((?:https?|ftp):\/\/[-A-Z0-9+&@#/%?=~_|!:,.;]*[-A-Z0-9+&@#/%=~_|])(?![^<]*>|[^<>]*<\/)/gi;

  transform(text: string): string {
    return typeof text === 'string' ? text.replace(CoreCreateLinksPipe.replacePattern, '<a href="$1">$1</a>') : text;
  }
}
