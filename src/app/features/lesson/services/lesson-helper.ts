import { Injectable } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { makeSingleton } from '@/singletons/singleton';
import type { AddonModLessonFormData, AddonModLessonPageData, AddonModLessonUserRetake } from './lesson-records';
import {
  AddonModLessonPageButton,
  AddonModLessonQuestion,
  getPageButtons,
  getPageContents,
  getQuestion,
  prepareQuestionData,
} from './question';
import { AddonModLessonShownRetake, prepareRetake } from './retake-report';

/** Turns what a site sends as web pages into what the screens show, and back. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonHelperProvider {
  /** HTML, without the controls. */
  getPageContents(data: AddonModLessonPageData): string {
    return getPageContents(data);
  }

  /** The buttons of a page without a question. */
  getPageButtons(data: AddonModLessonPageData): AddonModLessonPageButton[] {
    return getPageButtons(data);
  }

  getQuestion(data: AddonModLessonPageData): { question: AddonModLessonQuestion; form: FormGroup } {
    return getQuestion(data);
  }

  /** What the site gets for a question, from all values of its form. */
  prepareQuestionData(
    question: AddonModLessonQuestion,
    formValues: Readonly<Record<string, unknown>>,
  ): AddonModLessonFormData {
    return prepareQuestionData(question, formValues);
  }

  prepareRetake(retake: AddonModLessonUserRetake): AddonModLessonShownRetake {
    return prepareRetake(retake);
  }
}

export class AddonModLessonHelper extends makeSingleton(AddonModLessonHelperProvider) {}
