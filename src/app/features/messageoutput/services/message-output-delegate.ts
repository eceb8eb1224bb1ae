import { Injectable } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CoreNotificationProcessor } from '@/core/settings/services/notification-processors';
import type { CorePageParams } from '@/services/navigator';

/** The settings that a way of sending notifications has of its own. */
export interface AddonMessageOutputHandler extends CoreDelegateHandler {
  /** As the site calls it, such as "airnotifier". */
  processorName: string;
  getDisplayData(processor: CoreNotificationProcessor): AddonMessageOutputHandlerData;
}

export interface AddonMessageOutputHandlerData {
  /** The key of a text. */
  label: string;
  icon: string;
  /** Higher comes first. */
  priority: number;
  /** The name of the page that it opens. */
  page: string;
  pageParams?: CorePageParams;
}

/** The ways of sending notifications that have settings in the app. */
@Injectable({ providedIn: 'root' })
export class AddonMessageOutputDelegate extends CoreDelegate<AddonMessageOutputHandler> {
  protected override readonly featurePrefix = 'AddonMessageOutputDelegate_';
  protected override readonly handlerNameProperty = 'processorName';

  constructor() {
    super('AddonMessageOutputDelegate', true);
  }

  getDisplayData(processor: CoreNotificationProcessor): AddonMessageOutputHandlerData | undefined {
    return this.getHandler(processor.name, true)?.getDisplayData(processor);
  }
}
