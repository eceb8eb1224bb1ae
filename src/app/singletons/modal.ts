import type { Type } from '@angular/core';
import type { ModalOptions } from '@ionic/angular';
import type { OverlayEventDetail } from '@ionic/core';
import { ModalController } from './platform';

/** What is about to show. */
const opening = new Set<Type<unknown>>();

/**
 * Opens a component over the page. Completes when it closes; for a second tap, which comes on a slow phone before there
 * is something to see, at once and without an outcome.
 *
 * @param label What a screen reader says when it opens.
 */
export async function openModalForOutcome<Result>(
  component: Type<unknown>,
  componentProps: Record<string, unknown>,
  label: string,
  options?: Omit<ModalOptions, 'component'>,
): Promise<OverlayEventDetail<Result> | undefined> {
  if (opening.has(component)) {
    return undefined;
  }
  opening.add(component);
  let closed: Promise<OverlayEventDetail<Result>>;
  try {
    const modal = await ModalController.instance.create({
      ...options,
      component,
      componentProps,
      htmlAttributes: { 'aria-label': label },
    });
    // Whoever is quick closes it while it still comes up.
    closed = modal.onWillDismiss<Result>();
    await modal.present();
  } finally {
    opening.delete(component);
  }
  return closed;
}

/** Opens a component over the page. Gives what it closes with; nothing after a tap beside it, Back, or a second tap. */
export async function openModal<Result = void>(
  ...modal: Parameters<typeof openModalForOutcome>
): Promise<Result | undefined> {
  return (await openModalForOutcome<Result>(...modal))?.data;
}

/**
 * Closes the modal around an element when its work is done. Who has left it meanwhile, or had to sign in again, may have
 * another one open by now: that stays.
 */
export async function closeOwnModal(element: HTMLElement, data?: unknown): Promise<void> {
  await element.closest('ion-modal')?.dismiss(data);
}
