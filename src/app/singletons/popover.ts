import type { Type } from '@angular/core';
import { showOnce } from './hold-input';
import { PopoverController } from './platform';

/** Opens a component at the place of a tap. Gives what it closes with, once it is gone; nothing after a tap beside it. */
export async function openPopover<Result = void>(
  load: () => Promise<Type<unknown>>,
  componentProps: Record<string, unknown>,
  event: Event,
): Promise<Result | undefined> {
  const popover = await showOnce(async () =>
    PopoverController.instance.create({ component: await load(), componentProps, event }),
  );
  return (await popover.onDidDismiss<Result>()).data;
}
