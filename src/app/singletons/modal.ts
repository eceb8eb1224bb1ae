import type { Type } from '@angular/core';
import { ModalController } from './platform';

/**
 * Opens a component over the page. Gives what it closes with; nothing after a tap beside it, or Back.
 *
 * @param label What a screen reader says when it opens.
 */
export async function openModal<Result = void>(
  component: Type<unknown>,
  componentProps: Record<string, unknown>,
  label: string,
): Promise<Result | undefined> {
  const modal = await ModalController.instance.create({
    component,
    componentProps,
    htmlAttributes: { 'aria-label': label },
  });
  await modal.present();
  return (await modal.onWillDismiss<Result>()).data;
}
