import { CoreOverlays } from '@/singletons/overlays';

/** Makes the tooltips of site HTML open on a tap: a touch screen knows no hover. */
export function handleBootstrapTooltips(element: Element): void {
  element.querySelectorAll<HTMLElement>('[data-toggle="tooltip"]').forEach((target) => {
    const text = target.getAttribute('title') || target.getAttribute('data-original-title');
    const trigger = target.getAttribute('data-trigger') || 'hover focus';
    const treated = target.getAttribute('data-bstooltip-treated') === 'true';
    // A tap on a link leads to another page, and would open the tip there.
    const isLink = !!target.closest('a[href]:not([href=""], [href^="#"])');
    if (!text || treated || isLink || !/hover|focus|click/.test(trigger)) {
      return;
    }

    target.setAttribute('data-bstooltip-treated', 'true');
    target.setAttribute('data-original-title', text);
    // The web view would show its own tip as well.
    target.setAttribute('title', '');
    if (target.tabIndex < 0 && !target.hasAttribute('tabindex')) {
      openByKey(target);
    }
    target.addEventListener('click', (event) => {
      // The text or row around it has an answer to taps of its own.
      event.stopPropagation();
      const content = target.getAttribute('data-original-title') ?? '';
      const html = target.getAttribute('data-html') === 'true';
      void CoreOverlays.openPopover('tooltip', { content, html }, event);
    });
  });
}

/** Words with a tooltip are no controls by themselves: without this only a finger or a mouse would open it. */
function openByKey(target: HTMLElement): void {
  target.tabIndex = 0;
  target.setAttribute('role', 'button');
  target.addEventListener('keydown', (event) => {
    if (event.target === target && (event.key === 'Enter' || event.key === ' ')) {
      event.preventDefault();
      target.click();
    }
  });
}
