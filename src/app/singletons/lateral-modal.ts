import type { Type } from '@angular/core';
import { type Animation, createAnimation } from '@ionic/core/components';
import { openModal } from './modal';

/**
 * Opens a component as a panel that slides in from the end of the line, over the page. Gives what it closes with;
 * nothing after a tap beside it, or Back.
 *
 * @param label What a screen reader says when it opens.
 */
export function openLateralModal<Result>(
  component: Type<unknown>,
  componentProps: Record<string, unknown>,
  label: string,
): Promise<Result | undefined> {
  return openModal<Result>(component, componentProps, label, {
    cssClass: 'core-modal-lateral',
    enterAnimation: slide,
    leaveAnimation: (element: HTMLElement) => slide(element).direction('reverse'),
  });
}

function slide(element: HTMLElement): Animation {
  const find = (selector: string) => element.shadowRoot?.querySelector(selector) ?? element;
  const outside = document.documentElement.dir === 'rtl' ? '-100%' : '100%';
  const backdrop = createAnimation()
    .addElement(find('ion-backdrop'))
    .fromTo('opacity', '0.01', 'var(--backdrop-opacity)');
  const panel = createAnimation()
    .addElement(find('.modal-wrapper'))
    .beforeStyles({ opacity: 1 })
    .fromTo('transform', `translateX(${outside})`, 'translateX(0)');
  return createAnimation().addElement(element).easing('ease-out').duration(300).addAnimation([backdrop, panel]);
}
