import { Translate } from '@/singletons/platform';
import { answerMarkOf } from '../services/content';

/** Makes the fields in a text of the site fit for answers. They stay the site's own fields. */
export function prepareFields(text: HTMLElement): void {
  text.querySelectorAll<HTMLInputElement>('input:not([type]), input[type="text"]').forEach((field) => {
    // A corrected answer would be the device's.
    field.autocomplete = 'off';
    field.autocapitalize = 'off';
    field.spellcheck = false;
    field.setAttribute('autocorrect', 'off');
  });
  text.querySelectorAll<HTMLInputElement>('input[type="checkbox"][name]').forEach(sendUnticked);
  text.querySelectorAll('input:not([type="hidden"]), select').forEach(showMark);
  text.querySelectorAll<HTMLElement>('.feedbackspan').forEach(offerFeedback);
}

/** Without a "0" a site would keep the tick that was taken away. */
function sendUnticked(box: HTMLInputElement): void {
  const fields = box.closest('core-question')?.querySelectorAll<HTMLInputElement>('input[type="hidden"]') ?? [];
  if (!Array.from(fields).some(({ name }) => name === box.name)) {
    const unticked = document.createElement('input');
    unticked.type = 'hidden';
    unticked.name = box.name;
    unticked.value = '0';
    unticked.disabled = box.disabled;
    box.before(unticked);
  }
}

/** Colours alone don't tell everybody. */
function showMark(field: Element): void {
  const { correctIcon, correctIconColor } = answerMarkOf(field);
  if (correctIcon && !field.nextElementSibling?.matches('.core-correct-icon')) {
    const icon = document.createElement('ion-icon');
    icon.setAttribute('name', correctIcon);
    icon.setAttribute('aria-hidden', 'true');
    icon.className = `core-correct-icon ion-color ion-color-${correctIconColor}`;
    field.after(icon);
  }
}

/** Pages of the site show it when the pointer is over the field. */
function offerFeedback(feedback: HTMLElement): void {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'core-question-feedback-button';
  button.setAttribute('aria-expanded', 'false');
  button.setAttribute('aria-label', Translate.instance.instant('core.question.feedback'));
  const icon = document.createElement('ion-icon');
  icon.setAttribute('name', 'information-circle-outline');
  icon.setAttribute('aria-hidden', 'true');
  button.append(icon);
  feedback.before(button);
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    const isHidden = feedback.classList.toggle('accesshide');
    button.setAttribute('aria-expanded', String(!isHidden));
  });
}
