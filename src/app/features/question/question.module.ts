/*
 * Has the table schema and the handlers of question types and behaviours registered as soon as
 * Angular creates the module.
 */
import { NgModule, inject } from '@angular/core';
import { registerSiteSchema } from '@/services/sites/schemas';
import { questionBehaviours, questionTypes } from './handlers';
import { CoreQuestionBehaviourDelegate } from './services/behaviour-delegate';
import { CoreQuestionDelegate } from './services/question-delegate';
import { QUESTION_SCHEMA } from './services/question-tables';

/** Questions of all types, for whoever asks them. */
@NgModule()
export class CoreQuestionModule {
  constructor() {
    registerSiteSchema(QUESTION_SCHEMA);
    // Delegates are injected here because inject works only in an injection context, such as a
    // running constructor.
    const types = inject(CoreQuestionDelegate);
    questionTypes.forEach((handler) => types.registerHandler(handler));
    const behaviours = inject(CoreQuestionBehaviourDelegate);
    questionBehaviours.forEach((handler) => behaviours.registerHandler(handler));
  }
}
