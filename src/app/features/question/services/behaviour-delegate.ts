import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CoreQuestionRecord } from './records';

/** A way in which questions are attempted: how often, and when the user hears how it went. */
export interface CoreQuestionBehaviourHandler extends CoreDelegateHandler {
  /** As the site names it. */
  behaviour: string;
  /** What it adds below the question, with the inputs of `CoreQuestionPartComponent`. Its buttons are shown anyway. */
  getComponents?(question: CoreQuestionRecord): Type<unknown>[] | Promise<Type<unknown>[]>;
}

/** The registry of question behaviours. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionBehaviourDelegate extends CoreDelegate<CoreQuestionBehaviourHandler> {
  protected override readonly handlerNameProperty = 'behaviour';
  protected override readonly featurePrefix = 'CoreQuestionBehaviourDelegate_';

  constructor() {
    super('CoreQuestionBehaviourDelegate', true);
  }

  async isSupported(behaviour: string): Promise<boolean> {
    return !!(await this.findHandler(behaviour));
  }

  async getComponentsFor(question: CoreQuestionRecord): Promise<Type<unknown>[]> {
    return (await (await this.findHandler(question.behaviour ?? ''))?.getComponents?.(question)) ?? [];
  }
}
