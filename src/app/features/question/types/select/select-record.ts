import { textOf } from '../../services/content';

/** A list to choose from, as a field of the site has it. */
export interface CoreQuestionSelect {
  id: string;
  name: string;
  options: { value: string; label: string }[];
  selected: string;
  disabled: boolean;
  /** For those who don't see what stands beside it. */
  accessibilityLabel: string;
}

export function selectOf(list: HTMLSelectElement): CoreQuestionSelect {
  const scope = list.closest('.formulation');
  return {
    id: list.id,
    name: list.name,
    options: Array.from(list.options, (option) => ({ value: option.value, label: textOf(option) })),
    selected: list.value,
    disabled: list.disabled,
    accessibilityLabel: list.id ? textOf(scope?.querySelector(`label[for="${CSS.escape(list.id)}"]`)) : '',
  };
}
