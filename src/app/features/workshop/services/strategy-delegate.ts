import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import { strategyHandlers } from '../handlers/strategies';

/** Shows and edits one way to assess. */
export interface AddonWorkshopAssessmentStrategyHandler extends CoreDelegateHandler {
  /** As the site names it: "rubric". */
  strategyName: string;
  /** The component with the questions. It takes what `AddonModWorkshopStrategyForm` has. */
  getComponent(): Promise<Type<unknown>>;
  /** The parts of each answer; the first one must be given. Plugins of a site know their own. */
  parts?: readonly string[];
}

/** The registry of the ways to assess. */
@Injectable({ providedIn: 'root' })
export class AddonWorkshopAssessmentStrategyDelegate extends CoreDelegate<AddonWorkshopAssessmentStrategyHandler> {
  protected override readonly handlerNameProperty = 'strategyName';
  protected override readonly featurePrefix = 'AddonModWorkshopAssessmentStrategyDelegate_';

  constructor() {
    super('AddonModWorkshopAssessmentStrategyDelegate');
    strategyHandlers.forEach((handler) => this.registerHandler(handler));
  }
}
