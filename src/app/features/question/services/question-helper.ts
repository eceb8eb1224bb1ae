import { Injectable, inject } from '@angular/core';
import { CoreDomUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { CoreQuestionDelegate } from './question-delegate';
import type { CoreQuestionAnswers, CoreQuestionRecord } from './records';

/** The way of the answers from the form to the site. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionHelperProvider {
  private readonly types = inject(CoreQuestionDelegate);

  /** What the fields hold now. An unchanged form gives equal answers. */
  getAnswersFromForm(form: HTMLFormElement | null | undefined): CoreQuestionAnswers {
    return CoreDomUtils.instance.readForm(form);
  }

  /** Whether something was answered since. A field that is gone, as those of a page that was left, isn't a change. */
  haveAnswersChanged(before: CoreQuestionAnswers, now: CoreQuestionAnswers): boolean {
    return Object.entries(now).some(([name, value]) => !Object.hasOwn(before, name) || before[name] !== value);
  }

  /**
   * The answers to send. Picked files are uploaded, or kept with the answers of the device.
   *
   * @param questions The records that the questions on screen were given.
   */
  async prepareAnswers(
    questions: readonly CoreQuestionRecord[],
    answers: CoreQuestionAnswers,
    offline: boolean,
    component: string,
    componentId: string | number,
  ): Promise<CoreQuestionAnswers> {
    const prepared = { ...answers };
    for (const question of questions) {
      await this.types.prepareAnswersOf(question, prepared, { offline, component, componentId });
    }
    return prepared;
  }

  /** Drops what was only needed to send the answers. Never fails: they have arrived. */
  async clearTmpData(
    questions: readonly CoreQuestionRecord[],
    component: string,
    componentId: string | number,
  ): Promise<void> {
    await Promise.allSettled(
      questions.map((question) => this.types.clearTmpDataOf(question, { component, componentId })),
    );
  }
}

export class CoreQuestionHelper extends makeSingleton(CoreQuestionHelperProvider) {}
