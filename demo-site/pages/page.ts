/*
 * Builds complete HTML replies for the browser pages. `form` turns its fields into inputs and
 * hands the result to `page`, which adds the document shell and the style. Titles, labels, values,
 * button texts and problems are escaped here, while `body` and `after` go in as they are, so
 * callers must escape any plain text in those.
 */
import { escapeHtml } from '../escape.ts';
import type { Reply } from '../http.ts';

const STYLE = `
body { font: 16px/1.5 system-ui, sans-serif; max-width: 34rem; margin: 2rem auto; padding: 0 1rem; color: #1c2b33 }
a { color: #0a5c55 }
label { display: block; margin: 0 0 1rem }
input, select { display: block; font: inherit; width: 100%; padding: .5rem; box-sizing: border-box }
button { font: inherit; background: #0a5c55; color: #fff; border: 0; border-radius: .4rem; padding: .7rem 1.3rem }
.problem { color: #a3281c }`;

export { escapeHtml };

/** A web page; `body` is HTML. */
export function page(title: string, body: string): Reply {
  const html = `<!doctype html>
<html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)}</title><style>${STYLE}</style>
<h1>${escapeHtml(title)}</h1>
${body}
</html>`;
  return { headers: { 'content-type': 'text/html; charset=utf-8' }, body: html };
}

interface Field {
  readonly name: string;
  readonly label: string;
  readonly type?: 'text' | 'password' | 'email' | 'hidden';
  readonly value?: string;
}

/** A form that posts to its own page. */
export function form(title: string, fields: readonly Field[], button: string, problem = '', after = ''): Reply {
  const inputs = fields.map(({ name, label, type = 'text', value = '' }) => {
    // Only `value` is escaped; `name` must be free of quotes.
    const input = `<input name="${name}" type="${type}" value="${escapeHtml(value)}">`;
    return type === 'hidden' ? input : `<label>${escapeHtml(label)} ${input}</label>`;
  });
  // An empty `problem` yields the empty string, so no alert appears.
  const notice = problem && `<p class="problem" role="alert">${escapeHtml(problem)}</p>`;
  return page(
    title,
    `${notice}<form method="post">${inputs.join('\n')}<button>${escapeHtml(button)}</button></form>${after}`,
  );
}
