import { CoreTextUtils } from '@/singletons/companions';

/**
 * What a page of the site would hand to the script of a question type after the id of the question and whether it is
 * closed. The script itself is never run.
 */
export function scriptDataOf(content: Element, type: string): unknown {
  for (const { textContent } of content.querySelectorAll('script')) {
    const call = textContent?.includes(`${type}/question`) && /\.init\(([^]*)\)\s*;?\s*\}\s*\)/.exec(textContent);
    const args = call && CoreTextUtils.instance.parseJSON<unknown>(`[${call[1]}]`, null);
    if (Array.isArray(args)) {
      return args[2];
    }
  }
  return undefined;
}
