import { Injectable } from '@angular/core';
import { replaceNewLines } from '@/services/utils/text/html';
import { escapeHTML } from '@/singletons/escape';
import { makeSingleton } from '@/singletons/singleton';

interface Texts {
  component?: string;
  eventtype?: string;
  /** Plain text. */
  mobiletext?: string;
  /** HTML */
  fullmessagehtml?: string;
}

/** An address in plain text. A sign that ends a sentence, or a bracket around it, isn't part of it. */
const ADDRESS = /\b((?:https?|ftp):\/\/[^\s<>"']*[^\s<>"'.,;:!?)\]}])/i;

/** How notifications are read. */
@Injectable({ providedIn: 'root' })
export class AddonNotificationsHelperProvider {
  /** The HTML to show. The short text is plain: whatever somebody wrote into it stands there as it was written. */
  formatText(texts: Texts): { displayfullhtml: boolean; mobiletext: string } {
    const displayfullhtml = this.shouldDisplayFullHtml(texts);
    if (displayfullhtml) {
      return { displayfullhtml, mobiletext: texts.fullmessagehtml ?? '' };
    }
    // Lines made of hyphens take the place of borders in e-mails.
    const text = (texts.mobiletext ?? '').replace(/-{4,}/g, '');
    const html = text
      .split(ADDRESS)
      .map((part, index) => (index % 2 ? `<a href="${escapeHTML(part)}">${escapeHTML(part)}</a>` : escapeHTML(part)))
      .join('');
    return { displayfullhtml, mobiletext: replaceNewLines(html, '<br>') };
  }

  /** A digest of a forum is worth reading as it was made. */
  shouldDisplayFullHtml({ component, eventtype }: Texts): boolean {
    return component === 'mod_forum' && eventtype === 'digests';
  }
}

export class AddonNotificationsHelper extends makeSingleton(AddonNotificationsHelperProvider) {}
