import { CoreUtils } from '@/singletons/companions';

/** Opens the links of a dialog in the system browser: followed as usual, they would replace the app's page. */
export function treatAnchors(container: Element | null | undefined): void {
  container?.querySelectorAll('a').forEach((anchor) => {
    anchor.addEventListener('click', (event) => {
      const href = anchor.getAttribute('href');
      if (!event.defaultPrevented && href) {
        event.preventDefault();
        event.stopPropagation();
        CoreUtils.instance.openInBrowser(href);
      }
    });
  });
}
