import { CoreTextUtils } from '@/singletons/companions';

const withoutMarks = 'textarea, select, svg, math';

/** Marks the places where a searched text stands, in any letter case. */
export function highlightMatches(container: Element, searched: string): void {
  const pattern = new RegExp(`(${CoreTextUtils.instance.escapeForRegex(searched)})`, 'gi');
  const document = container.ownerDocument;
  const walker = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) {
    texts.push(walker.currentNode as Text);
  }

  for (const text of texts) {
    // Split by a group: the pieces at odd places are the matches.
    const pieces = text.data.split(pattern);
    if (pieces.length < 2 || text.parentElement?.closest(withoutMarks)) {
      continue;
    }
    text.replaceWith(
      ...pieces.map((piece, index) => {
        if (index % 2 === 0) {
          return piece;
        }
        const mark = document.createElement('span');
        mark.className = 'matchtext';
        mark.textContent = piece;
        return mark;
      }),
    );
  }
}
