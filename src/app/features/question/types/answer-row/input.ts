import { answerMarkOf } from '../../services/content';

/** The field for a typed answer. */
export interface CoreQuestionInput {
  name: string;
  /** What was answered already. */
  value: string;
  readOnly: boolean;
  /** It stands in the text of the question. */
  isInline: boolean;
  correctIcon: string;
  correctIconColor: string;
}

export function answerElementOf(content: Element): HTMLInputElement | null {
  return content.querySelector<HTMLInputElement>('.formulation input[type="text"][name$="_answer"]');
}

export function answerInputOf(content: Element): CoreQuestionInput | undefined {
  const field = answerElementOf(content);
  return field
    ? {
        name: field.name,
        value: field.value,
        readOnly: field.readOnly || field.disabled,
        isInline: !!field.closest('.qtext'),
        ...answerMarkOf(field, field.closest('.answer')),
      }
    : undefined;
}
