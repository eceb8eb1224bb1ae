/*
 * Builds the HTML of a lesson page in two forms: the page with its form, and the rows that a
 * report shows of an attempt. In both, the earlier answer comes in as the string that `mark` in
 * marking.ts kept, and undefined means that there is none. The separators must therefore agree
 * with those used there: commas between ids, line breaks between the words of a matching question.
 * The page's kind picks the controls, and `mark` later looks for their field names in what was
 * sent.
 */
import { escapeHtml } from '../escape.ts';
import type { Book, Page } from './book.ts';
import { isRight } from './marking.ts';

const hidden = (name: string, value: string | number) => `<input type="hidden" name="${name}" value="${value}">`;

/** What somebody wrote in a question before: it is shown and can't be changed. */
type Written = string | undefined;

function choices(page: Page, kind: 'radio' | 'checkbox', written: Written): string {
  const chosen = written?.split(',');
  // An earlier answer ticks its own ids and disables the whole group: "4,7" gives id 4 both "
  // checked" and " disabled", but id 5 only " disabled".
  const state = (id: number) => `${chosen?.includes(String(id)) ? ' checked' : ''}${chosen ? ' disabled' : ''}`;
  return page.answers
    .map(({ id, answer }) => {
      // Radio buttons share one name, so a single answerid is sent. Checkboxes carry their id in
      // the name, and `ids` in marking.ts reads it from there.
      const field = kind === 'radio' ? `name="answerid" value="${id}"` : `name="answer[${id}]" value="1"`;
      return `<div class="answeroption"><label><input type="${kind}" id="id_answer_${id}" ${field}${state(id)}> ${answer}</label></div>`;
    })
    .join('');
}

function pairs(page: Page, written: Written): string {
  // The first two answers are no pairs: `mark` takes them as the outcomes for "all right" and "not
  // all right".
  const rows = page.answers.slice(2);
  // Unsorted, the words would stand in the order of their rows and show the solution.
  const words = rows.map(({ response = '' }) => response).sort();
  const chosen = written?.split('\n');
  return rows
    .map(({ id, answer }, row) => {
      const options = words.map(
        (word) =>
          `<option value="${escapeHtml(word)}"${chosen?.[row] === word ? ' selected' : ''}>${escapeHtml(word)}</option>`,
      );
      // The empty option is what an untouched row sends, and a single such row makes `mark` treat
      // the question as unanswered.
      return `<div class="answeroption"><label for="id_response_${id}">${answer}</label>
        <select id="id_response_${id}" name="response[${id}]"${chosen ? ' disabled' : ''}><option value="">Choose...</option>${options.join('')}</select></div>`;
    })
    .join('');
}

function controls(page: Page, written: Written): string {
  const value = written === undefined ? '' : ` value="${escapeHtml(written)}" readonly`;
  switch (page.kind) {
    case 'short':
    case 'pattern':
      return `<input type="text" id="id_answer" name="answer" maxlength="200"${value}>`;
    case 'number':
      return `<input type="text" inputmode="decimal" id="id_answer" name="answer"${value}>`;
    case 'truefalse':
    case 'choice':
      return choices(page, 'radio', written);
    case 'choices':
      return choices(page, 'checkbox', written);
    case 'matching':
      return pairs(page, written);
    case 'essay':
      return written === undefined
        ? `<textarea id="id_answer" name="answer[text]" rows="10"></textarea>${hidden('answer[format]', 1)}`
        : `<div class="reviewessay">${written}</div>`;
    default:
      return '';
  }
}

/** A page with its text and its form, as it stands on the site's own web page. */
export function pageHtml(book: Book, page: Page, cmId: number, written: Written): string {
  // Repeated in each form of the page, because a browser sends only the fields of the form that
  // was submitted.
  const common = hidden('id', cmId) + hidden('pageid', page.id);
  if (page.isQuestion) {
    return `<div class="box contents">${page.plan.contents}</div><form method="post">${common}${controls(page, written)}
      <input type="submit" name="submitbutton" value="${written === undefined ? 'Submit' : 'Next'}"></form>`;
  }
  const forms = page.answers.map(
    ({ id, answer, jump }) =>
      `<form method="post">${common}${hidden('jumpto', book.code(jump))}<button type="submit" id="button_${id}">${answer || 'Continue'}</button></form>`,
  );
  if (!page.isShown) return `<p>${page.typeName}: ${page.plan.title}</p>${forms.join('')}`;
  return `<div class="box contents">${page.plan.contents}</div>${forms.join('')}`;
}

/** What the report shows of a page: its answers, with those of the student marked. */
export function reportAnswers(book: Book, page: Page, written: Written, pressed: boolean): string[][] {
  if (!page.isQuestion) {
    // `pressed` tells that some button was used but not which one, so a row is marked only where
    // the page has a single button.
    return page.answers.map(({ id, answer, jump }) => [
      `<input type="button" class="btn" name="${id}" value="${escapeHtml(answer || 'Continue')}" disabled> ${
        jump === 'end' ? 'End of the lesson' : `Jump: ${jump}`
      }`,
      pressed && page.answers.length === 1 ? 'Chosen' : '',
    ]);
  }
  if (written === undefined) return [];
  const chosen = written.split(page.kind === 'matching' ? '\n' : ',');
  switch (page.kind) {
    case 'short':
    case 'pattern':
    case 'number':
      return [[`<input type="text" size="50" value="${escapeHtml(written)}" disabled readonly>`, '100% entered this']];
    case 'matching':
      return page.answers
        .slice(2)
        .map(({ answer }, row) => [
          `<label>${answer}</label><select disabled><option selected>${escapeHtml(chosen[row])}</option></select>`,
          '',
        ]);
    case 'essay':
      return [[written, 'Not graded yet']];
    default:
      // Right answers are highlighted whether they were ticked or not; the second cell tells what
      // the student chose.
      return page.answers.map((one) => {
        const isChosen = chosen.includes(String(one.id));
        const box = `<input type="checkbox" name="answer[${one.id}]"${isChosen ? ' checked' : ''} disabled> ${one.answer}`;
        return [isRight(book, page, one) ? `<div class="highlight">${box}</div>` : box, isChosen ? 'Chosen' : ''];
      });
  }
}
