import { convertToElement } from '@/services/utils/text/html';
import { parseJSON } from '@/services/utils/text/json';
import type { AddonModLessonActivityLink, AddonModLessonEolData, AddonModLessonEolEntry } from './lesson-records';

/** What the site says at the end of a lesson, by name. */
export function readEolData(lines: readonly { name: string; value: string; message: string }[]): AddonModLessonEolData {
  return Object.fromEntries(
    lines.map(({ name, value, message }): [string, AddonModLessonEolEntry] => {
      if (name === 'activitylink') {
        return [name, { value: readActivityLink(value), message }];
      }
      if (name === 'reviewlesson') {
        return [name, { value, message, pageid: Number(/[?&]pageid=(\d+)/.exec(value)?.[1] ?? 0) }];
      }
      return [name, { value: parseJSON(value, value), message }];
    }),
  );
}

/** A site sends a whole link. If there is nothing else in it, it can be shown as a button. */
function readActivityLink(html: string): AddonModLessonActivityLink | undefined {
  const element = convertToElement(html);
  const links = element.querySelectorAll('a');
  const isOnlyLink = links.length === 1 && element.textContent?.trim() === links[0].textContent?.trim();
  if (isOnlyLink) {
    return { formatted: true, href: links[0].getAttribute('href') ?? '', label: links[0].innerHTML };
  }
  return html ? { formatted: false, href: '', label: html } : undefined;
}
