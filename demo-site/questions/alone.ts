import { AskedQuestion } from './asked.ts';
import type { Attempt } from './asked.ts';
import type { QuestionPicture, QuestionPlan } from './plan.ts';

const USAGE = 7;

/** A question without the site around it, for browsers: its HTML, and what becomes of the answers. */
export function askAlone(plan: QuestionPlan, behaviour = 'deferredfeedback', slot = 3): AskedQuestion {
  const attempt: Attempt = {
    id: USAGE,
    numberOf: () => slot,
    address: drawn,
    openDraft: () => 5,
    keepFiles: (_question, { attachments: _, ...response }) => response,
  };
  return new AskedQuestion(attempt, slot, plan, behaviour);
}

/** The record that a site would send of it. */
export function recordAlone(question: AskedQuestion) {
  const { slot, plan, state, status } = question;
  const html = question.html({ root: '', page: () => 0 });
  return { slot, type: plan.type, page: 0, state, status, html, responsefileareas: [] };
}

function drawn({ width, height, seed }: QuestionPicture): string {
  const colour = (light: number) => `hsl(${seed * 47} 45% ${light}%)`;
  const ground = `<path d="M0 ${height * 0.6}h${width}v${height}H0z" fill="${colour(55)}"/>`;
  const sky = `<rect width="100%" height="100%" fill="${colour(75)}"/>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${sky}${ground}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
