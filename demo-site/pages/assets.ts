/*
 * Answers requests for which nobody needs to sign in: icons, portraits, pictures, the site policy
 * and small pages to be embedded. `answerFree` is the way in: it tries prefixes and patterns of
 * the path first, then the exact paths in FREE, and gives undefined for a path that is not among
 * them. Icons and pictures are chosen from parts of the path.
 */
import { readFileSync } from 'node:fs';
import type { Reply } from '../http.ts';
import { landscape, pdf, portrait } from '../pictures.ts';
import { escapeHtml, page } from './page.ts';
import type { PageVisit } from './visit.ts';

/**
 * Both the HTML page and the PDF are made from these lines. The page inserts them unescaped, so
 * they must not contain signs that mean something in HTML.
 */
const POLICY = [
  'Treat others as you want to be treated.',
  'What you write here belongs to you; the school keeps it until you leave.',
  'Boats, boots and binoculars are returned clean.',
];

const policyPage = () => page('Site policy', POLICY.map((line) => `<p>${line}</p>`).join(''));

function svg(colour: string, shape: string): Reply {
  // Colour and shape go in as they are, so a caller has to escape what comes from a request, as
  // `themeImage` does with its letter.
  const body = `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24"><g fill="${colour}">${shape}</g></svg>`;
  return { headers: { 'content-type': 'image/svg+xml', 'cache-control': 'public, max-age=3600' }, body };
}

/**
 * From activity types to file names of Font Awesome's solid icons. `symbol` reads the file by this
 * name and throws if there is none.
 */
const SYMBOLS: Readonly<Record<string, string>> = {
  assign: 'file-upload',
  book: 'book',
  chat: 'comment-dots',
  choice: 'poll',
  data: 'database',
  feedback: 'bullhorn',
  folder: 'folder',
  forum: 'comments',
  glossary: 'language',
  h5pactivity: 'gamepad',
  imscp: 'archive',
  lesson: 'map-signs',
  lti: 'puzzle-piece',
  page: 'file-alt',
  quiz: 'tasks',
  resource: 'file-alt',
  scorm: 'cube',
  survey: 'clipboard-list',
  url: 'link',
  wiki: 'sitemap',
  workshop: 'users-cog',
};

function symbol(name: string, colour: string): string {
  // Resolved from this module, not from the working directory, so it doesn't matter where the
  // server is started.
  const file = new URL(`../../node_modules/@fortawesome/fontawesome-free/svgs/solid/${name}.svg`, import.meta.url);
  return readFileSync(file, 'utf8').replace('<svg ', `<svg fill="${colour}" `);
}

/** Icons of the site's theme: /theme/image.php/<theme>/<component>/<revision>/<name> */
function themeImage({ request }: PageVisit): Reply {
  // The leading slash makes the first part empty. /theme/image.php/x/mod_quiz/1/u/f2 gives the
  // component mod_quiz and the name parts u and f2, which are joined again because a name may
  // contain slashes.
  const [, , , , component = '', , ...name] = request.path.split('/');
  const icon = name.join('/');
  if (/^u\/f[123]$/.test(icon)) {
    return { headers: { 'content-type': 'image/png' }, body: portrait(0, icon === 'u/f2' ? 35 : 100) };
  }
  const type = component.replace(/^mod_/, '');
  // The colour hangs on the component's name alone, so it stays the same between requests. "ab"
  // gives (97 + 98) * 7 = 1365, and 1365 % 360 is hue 285.
  const hue = [...component].reduce((sum, sign) => sum + sign.charCodeAt(0) * 7, 0) % 360;
  const colour = `hsl(${hue} 45% 38%)`;
  // Own keys only: the type comes from the path, and a name such as "constructor" would otherwise
  // be found on the prototype.
  if (Object.hasOwn(SYMBOLS, type)) {
    return { headers: { 'content-type': 'image/svg+xml' }, body: symbol(SYMBOLS[type], colour) };
  }
  // Other components show their first letter, and an empty one shows X.
  const letter = escapeHtml((type[0] ?? 'x').toUpperCase());
  const text = `<text x="12" y="17" font-size="13" text-anchor="middle" fill="#fff" font-family="sans-serif">${letter}</text>`;
  return svg(colour, `<rect x="1" y="1" width="22" height="22" rx="6"/>${text}`);
}

/** Calls the client when the "challenge" is solved; a click takes the place of the puzzle. */
function challenge({ value }: PageVisit): Reply {
  // The client may have put a function of that name on the window; where it hasn't, the result
  // goes to the surrounding page as a message.
  const script = `
    const tell = (action, value, name) => {
      if (window[name]) window[name](value);
      else parent.postMessage({ environment: 'radudiduz', context: 'recaptcha', action, value }, '*');
    };`;
  const buttons = `
    <p><button onclick="tell('callback', 'a-person', 'recaptchacallback')">I am a person</button></p>
    <p><button onclick="tell('expired', undefined, 'recaptchaexpiredcallback')">Let it expire</button></p>`;
  return page(
    'Security question',
    `<p lang="en">Language: ${escapeHtml(value('lang'))}</p>${buttons}<script>${script}</script>`,
  );
}

function framed({ root }: PageVisit): Reply {
  const links = ['_self', '_blank', '_parent', '_top'].map(
    (target) => `<li><a href="${root}/course/view.php?id=2" target="${target}">The course, in ${target}</a></li>`,
  );
  // The relative addresses resolve within /frames/. The inner page links back to the outer one, so
  // the frames can be nested ever deeper.
  return page(
    'A page in a frame',
    `<ul>${links.join('')}<li><a href="https://tides.example/" target="_blank">Another site</a></li></ul>
    <p><button onclick="window.open('/mod/page/view.php?id=201')">Open a window</button>
    <button onclick="window.open('inner.html')">Open a window beside this page</button></p>
    <iframe src="inner.html" title="A frame in the frame" width="100%" height="200"></iframe>`,
  );
}

/** A tool of somebody else: it shows who was sent to it. */
function microscope({ posted, value }: PageVisit): Reply {
  if (!posted || !value('oauth_nonce')) return page('Microscope', '<p>Please come from your course.</p>');
  const who = `${value('lis_person_name_full')} (${value('roles')})`;
  return page('Microscope', `<p id="who">Welcome, ${escapeHtml(who)}.</p><p>Focus with the left wheel.</p>`);
}

const FREE: Readonly<Record<string, (visit: PageVisit) => Reply>> = {
  '/policy/policy.html': policyPage,
  '/policy/policy.php': policyPage,
  '/policy/rules': policyPage,
  '/policy/policy.pdf': () => ({ headers: { 'content-type': 'application/pdf' }, body: pdf('Site policy', POLICY) }),
  '/webservice/recaptcha.php': challenge,
  '/tools/microscope': microscope,
  '/frames/outer.html': framed,
  '/frames/inner.html': () => page('The inner frame', '<p><a href="outer.html">Around and around</a></p>'),
  '/media/player/vimeo/wsplayer.php': ({ value }) =>
    page(`Film ${value('video')}`, '<div style="background:#123;color:#fff;padding:4rem;text-align:center">▶</div>'),
};

/** Pictures and pages for which nobody needs to sign in. */
export function answerFree(visit: PageVisit): Reply | undefined {
  const { path } = visit.request;
  if (path.startsWith('/theme/image.php/')) return themeImage(visit);
  if (/^\/avatar\/[0-9a-f]{32}$/.test(path)) {
    // "/avatar/" has 8 signs, so this takes the first four hex digits: 00ff gives 255, and the
    // highest number is 65535.
    return { headers: { 'content-type': 'image/png' }, body: portrait(Number.parseInt(path.slice(8, 12), 16)) };
  }
  if (path.startsWith('/docs/')) {
    // Decoded first and escaped afterwards; the other way round, percent-encoded signs would end
    // up as markup.
    return page('Help', `<p>About “${escapeHtml(decodeURIComponent(path.slice(6)))}”.</p>`);
  }
  if (path.startsWith('/embed/')) return page('Video', `<p>${escapeHtml(path.slice(7))}</p>`);
  if (/^\/pictures\/\d+\.png$/.test(path)) {
    // "/pictures/" has 10 signs, and parseInt stops at the dot: "12.png" gives 12.
    return { headers: { 'content-type': 'image/png' }, body: landscape(Number.parseInt(path.slice(10), 10)) };
  }
  return Object.hasOwn(FREE, path) ? FREE[path](visit) : undefined;
}
