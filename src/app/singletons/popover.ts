import type { Type } from '@angular/core';
import { showOnce } from './hold-input';
import { PopoverController } from './platform';

/** Opens a component at the place of a tap. Gives what it closes with, once it is gone; nothing after a tap beside it. */
export async function openPopover<Result = void>(
  load: () => Promise<Type<unknown>>,
  componentProps: Record<string, unknown>,
  event: Event,
): Promise<Result | undefined> {
  // A screen reader says what opened: it has the name of its button.
  const button = event.composedPath().find((element) => element instanceof HTMLButtonElement);
  const htmlAttributes = { role: 'dialog', 'aria-label': button?.ariaLabel ?? button?.textContent.trim() ?? '' };
  const popover = await showOnce(async () =>
    PopoverController.instance.create({ component: await load(), componentProps, event, htmlAttributes }),
  );
  return (await popover.onDidDismiss<Result>()).data;
}
