import type { Reply, SiteRequest } from '../http.ts';
import { escapeHtml } from '../texts.ts';
import type { World } from '../world.ts';

const STYLE =
  'body{font:16px/1.5 system-ui,sans-serif;max-width:34rem;margin:3rem auto;padding:0 1rem;color:#1c2b33}a,button{color:#0b6}input{display:block;font:inherit;width:100%;margin:0 0 1rem;padding:.5rem;box-sizing:border-box}button{font:inherit;background:#0a5c55;color:#fff;border:0;border-radius:.4rem;padding:.6rem 1.2rem}';

export function page(title: string, body: string): Reply {
  const html = `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${escapeHtml(title)}</title><style>${STYLE}</style><h1>${escapeHtml(title)}</h1>${body}</html>`;
  return { headers: { 'content-type': 'text/html; charset=utf-8' }, body: html };
}

/** The pages that people see in a browser. */
export function answerPage(world: World, request: SiteRequest): Reply | undefined {
  if (request.path === '/') return page(world.settings.siteName, '<p>Learning by the sea since 1911.</p>');
  return undefined;
}
