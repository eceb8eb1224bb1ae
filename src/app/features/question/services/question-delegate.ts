import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import type { CoreQuestionAnswers, CoreQuestionRecord } from './records';

/** Where the answers of a page are going. */
export interface CoreQuestionSending {
  /** Into the device's storage, not to the site. */
  offline: boolean;
  /** What the files of the answers belong to. */
  component: string;
  componentId: string | number;
}

/** Shows one type of question, and takes care of its answers. */
export interface CoreQuestionHandler extends CoreDelegateHandler {
  /** As the site names it. */
  type: string;
  /** Has the inputs of `CoreQuestionPartComponent`. */
  getComponent(question: CoreQuestionRecord): Type<unknown> | Promise<Type<unknown>>;
  /** For answers that need more than their fields: puts what is to be sent into `answers`. */
  prepareAnswers?(
    question: CoreQuestionRecord,
    answers: CoreQuestionAnswers,
    sending: CoreQuestionSending,
  ): Promise<void>;
  /** The answers have arrived: what was only kept to send them can go. */
  clearTmpData?(question: CoreQuestionRecord, sending: Omit<CoreQuestionSending, 'offline'>): Promise<void>;
}

/** The registry of question types. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionDelegate extends CoreDelegate<CoreQuestionHandler> {
  protected override readonly handlerNameProperty = 'type';
  protected override readonly featurePrefix = 'CoreQuestionDelegate_';

  constructor() {
    super('CoreQuestionDelegate', true);
  }

  /** Those that the app can't show. */
  async getUnsupportedTypes(types: readonly string[]): Promise<string[]> {
    const handlers = await Promise.all(types.map((type) => this.findHandler(type)));
    return types.filter((_, index) => !handlers[index]);
  }

  /** Nothing when the app can't show the type. */
  async getComponentFor(question: CoreQuestionRecord): Promise<Type<unknown> | undefined> {
    return (await this.findHandler(question.type))?.getComponent(question);
  }

  async prepareAnswersOf(
    question: CoreQuestionRecord,
    answers: CoreQuestionAnswers,
    sending: CoreQuestionSending,
  ): Promise<void> {
    await this.executeFunctionOnEnabled(question.type, 'prepareAnswers', [question, answers, sending]);
  }

  async clearTmpDataOf(question: CoreQuestionRecord, sending: Omit<CoreQuestionSending, 'offline'>): Promise<void> {
    await this.executeFunctionOnEnabled(question.type, 'clearTmpData', [question, sending]);
  }
}
