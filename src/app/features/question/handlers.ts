/*
 * Turns two tables, question types and behaviours by name, into the handler lists that are
 * registered at startup. A table entry is a function around a dynamic import, so building the
 * lists loads no component; its module is fetched when that function is called. Handlers of both
 * lists get their names from one helper.
 */
import type { Type } from '@angular/core';
import type { CoreQuestionBehaviourHandler } from './services/behaviour-delegate';
import type { CoreQuestionHandler } from './services/question-delegate';

// There from the start of every session. What they do arrives when it is first asked for.

type Component = () => Promise<Type<unknown>>;

/**
 * Three type names lead to this one function, so it stands apart from the table.
 */
const calculated: Component = async () => (await import('./types/calculated/calculated')).AddonQtypeCalculatedComponent;
const match: Component = async () => (await import('./types/match/match')).AddonQtypeMatchComponent;
const multichoice: Component = async () =>
  (await import('./types/multichoice/multichoice')).AddonQtypeMultichoiceComponent;

/** What shows a type. Several types of a site have the same HTML. */
const TYPES: Readonly<Record<string, Component>> = {
  calculated,
  calculatedmulti: multichoice,
  calculatedsimple: calculated,
  ddimageortext: async () => (await import('./types/ddimageortext/ddimageortext')).AddonQtypeDdimageortextComponent,
  ddmarker: async () => (await import('./types/ddmarker/ddmarker')).AddonQtypeDdmarkerComponent,
  ddwtos: async () => (await import('./types/ddwtos/ddwtos')).AddonQtypeDdwtosComponent,
  description: async () => (await import('./types/description/description')).AddonQtypeDescriptionComponent,
  essay: async () => (await import('./types/essay/essay')).AddonQtypeEssayComponent,
  gapselect: async () => (await import('./types/gapselect/gapselect')).AddonQtypeGapselectComponent,
  match,
  multianswer: async () => (await import('./types/multianswer/multianswer')).AddonQtypeMultianswerComponent,
  multichoice,
  numerical: calculated,
  randomsamatch: match,
  shortanswer: async () => (await import('./types/shortanswer/shortanswer')).AddonQtypeShortanswerComponent,
  truefalse: multichoice,
};

/**
 * Merged into the essay handler alone. Both methods import the same module, which the module
 * system evaluates only once, however often they are called.
 */
const withFiles: Pick<CoreQuestionHandler, 'prepareAnswers' | 'clearTmpData'> = {
  prepareAnswers: async (...args) => (await import('./types/essay/files')).prepareEssay(...args),
  clearTmpData: async (question) => (await import('./types/essay/files')).clearEssay(question),
};

/**
 * For a type other than essay the spread gets false, which adds no keys: its handler lacks
 * prepareAnswers and clearTmpData altogether, instead of having ones that do nothing.
 */
export const questionTypes: CoreQuestionHandler[] = Object.entries(TYPES).map(([type, getComponent]) => ({
  name: nameOf('AddonQtype', type),
  type,
  isEnabled: () => true,
  getComponent,
  ...(type === 'essay' && withFiles),
}));

const certainty = async (): Promise<Type<unknown>[]> => [
  (await import('./behaviours/certainty/certainty')).AddonQbehaviourDeferredcbmComponent,
];

/** What is added below a question. All others have nothing but their buttons. */
const BEHAVIOURS: Readonly<Record<string, CoreQuestionBehaviourHandler['getComponents']>> = {
  adaptive: undefined,
  adaptivenopenalty: undefined,
  deferredcbm: certainty,
  deferredfeedback: undefined,
  immediatecbm: certainty,
  immediatefeedback: undefined,
  informationitem: async () => [(await import('./behaviours/seen/seen')).AddonQbehaviourInformationitemComponent],
  interactive: undefined,
  interactivecountback: undefined,
  manualgraded: undefined,
};

/**
 * A behaviour without components still gets a handler, with getComponents undefined, so that it is
 * registered like the others.
 */
export const questionBehaviours: CoreQuestionBehaviourHandler[] = Object.entries(BEHAVIOURS).map(
  ([behaviour, getComponents]) => ({
    name: nameOf('AddonQbehaviour', behaviour),
    behaviour,
    isEnabled: () => true,
    getComponents,
  }),
);

/**
 * Raises the first letter of the type: AddonQtype and ddwtos give AddonQtypeDdwtos. The type must
 * not be empty, since the call would throw without a first letter.
 */
function nameOf(prefix: string, type: string): string {
  return prefix + type[0].toUpperCase() + type.slice(1);
}
