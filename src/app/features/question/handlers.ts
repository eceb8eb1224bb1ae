import type { Type } from '@angular/core';
import type { CoreQuestionBehaviourHandler } from './services/behaviour-delegate';
import type { CoreQuestionHandler } from './services/question-delegate';

// There from the start of every session. What they do arrives when it is first asked for.

const shortanswer = async (): Promise<Type<unknown>> =>
  (await import('./types/shortanswer/shortanswer')).AddonQtypeShortanswerComponent;

/** Which component shows a type. Several types of a site have the same HTML. */
const TYPES: Readonly<Record<string, CoreQuestionHandler['getComponent']>> = {
  shortanswer,
};

export const questionTypes: CoreQuestionHandler[] = Object.entries(TYPES).map(([type, getComponent]) => ({
  name: nameOf('AddonQtype', type),
  type,
  isEnabled: () => true,
  getComponent,
}));

const BEHAVIOURS: Readonly<Record<string, CoreQuestionBehaviourHandler['getComponents']>> = {
  adaptive: undefined,
  adaptivenopenalty: undefined,
  deferredfeedback: undefined,
  immediatefeedback: undefined,
  interactive: undefined,
  interactivecountback: undefined,
  manualgraded: undefined,
};

export const questionBehaviours: CoreQuestionBehaviourHandler[] = Object.entries(BEHAVIOURS).map(
  ([behaviour, getComponents]) => ({
    name: nameOf('AddonQbehaviour', behaviour),
    behaviour,
    isEnabled: () => true,
    getComponents,
  }),
);

function nameOf(prefix: string, type: string): string {
  return prefix + type[0].toUpperCase() + type.slice(1);
}
