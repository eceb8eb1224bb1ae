import { AskedQuestion, Attempt } from '@demo-site/questions/asked';
import type { QuestionPlan } from '@demo-site/questions/plan';

const PICTURE = 'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="600" height="360"%3E%3C/svg%3E';

/** A question of the demo site without the site: its HTML, and what becomes of the answers. */
export function askQuestion(plan: QuestionPlan, behaviour = 'deferredfeedback', slot = 3): AskedQuestion {
  const attempt: Attempt = {
    id: 7,
    numberOf: () => slot,
    address: () => PICTURE,
    openDraft: () => 5,
    keepFiles: (_question, { attachments: _, ...response }) => response,
  };
  return new AskedQuestion(attempt, slot, plan, behaviour);
}

/** The site's record of it. */
export function recordOf(question: AskedQuestion) {
  const { slot, plan, state, status } = question;
  const html = question.html({ root: '', page: () => 0 });
  return { slot, type: plan.type, page: 0, state, status, html, responsefileareas: [] };
}
