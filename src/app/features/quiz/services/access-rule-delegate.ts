import { Injectable, Type } from '@angular/core';
import { CoreDelegate, CoreDelegateHandler } from '@/classes/delegate';
import { makeSingleton } from '@/singletons/singleton';
import { accessRules } from '../rules/rules';
import type { AddonModQuizAttempt, AddonModQuizPreflightData, AddonModQuizQuiz } from './quiz-records';

/** What is going to happen with an attempt. */
export interface AddonModQuizPreflightSituation {
  quiz: AddonModQuizQuiz;
  /** Absent when a new one begins. */
  attempt?: AddonModQuizAttempt;
  /** Played without the site. */
  offline: boolean;
  /** Only to have it on the device. */
  prefetch: boolean;
}

/** A rule about who may attempt a quiz, and how. Its name is the site's. */
export interface AddonModQuizAccessRuleHandler extends CoreDelegateHandler {
  /** Shows what the user must confirm or enter, with the inputs `quiz` and `form`. Rules that ask nothing have none. */
  getPreflightComponent?(): Type<unknown> | Promise<Type<unknown>>;
  /** Whether the user is asked now. Always when absent and there is a component. */
  isPreflightCheckRequired?(situation: AddonModQuizPreflightSituation, known: AddonModQuizPreflightData): boolean;
  /** What the site wants to hear whatever the user says. */
  fixedPreflightData?: AddonModQuizPreflightData;
}

/** The registry of access rules. */
@Injectable({ providedIn: 'root' })
export class AddonModQuizAccessRuleDelegate extends CoreDelegate<AddonModQuizAccessRuleHandler> {
  protected override readonly featurePrefix = 'AddonModQuizAccessRuleDelegate_';

  constructor() {
    super('AddonModQuizAccessRuleDelegate');
    accessRules.forEach((rule) => this.registerHandler(rule));
  }

  /** Those that the app doesn't know: only the site itself can see to them. */
  async getUnsupportedRules(names: readonly string[]): Promise<string[]> {
    const handlers = await Promise.all(names.map((name) => this.findHandler(name)));
    return names.filter((_, index) => !handlers[index]);
  }

  /** Those that need the user now. */
  async getRulesToAsk(
    names: readonly string[],
    situation: AddonModQuizPreflightSituation,
    known: AddonModQuizPreflightData,
  ): Promise<string[]> {
    const handlers = await Promise.all(names.map((name) => this.findHandler(name)));
    return names.filter((_, index) => {
      const rule = handlers[index];
      return !!rule?.getPreflightComponent && (rule.isPreflightCheckRequired?.(situation, known) ?? true);
    });
  }

  async getPreflightComponent(name: string): Promise<Type<unknown> | undefined> {
    return this.getHandler(name, true)?.getPreflightComponent?.();
  }

  async getFixedPreflightData(names: readonly string[]): Promise<AddonModQuizPreflightData> {
    const handlers = await Promise.all(names.map((name) => this.findHandler(name)));
    return Object.assign({}, ...handlers.map((rule) => rule?.fixedPreflightData));
  }
}

export class AddonModQuizAccessRules extends makeSingleton(AddonModQuizAccessRuleDelegate) {}
