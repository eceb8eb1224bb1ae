/*
 * Runs the pipe on one text per row: bare addresses become anchors without the full stop behind
 * them, while those inside a tag, before a closing tag or glued to a letter stay as they are.
 */
import { CoreCreateLinksPipe } from './create-links';

const link = (url: string): string => `<a href="${url}">${url}</a>`;
const url = 'http://a.example/b?c=1';

describe('links made of bare addresses', () => {
  it.each([
    [`See ${url}.`, `See ${link(url)}.`],
    [`${url}<br>next`, `${link(url)}<br>next`],
    ['HTTPS://A.example', link('HTTPS://A.example')],
    [`<a href="${url}">${url}</a>`, `<a href="${url}">${url}</a>`],
    [`<p>${url} and more</p>`, `<p>${url} and more</p>`],
    [`x${url}`, `x${url}`],
  ])('turn %s into %s', (text, expected) => {
    expect(new CoreCreateLinksPipe().transform(text)).toBe(expected);
  });
});
