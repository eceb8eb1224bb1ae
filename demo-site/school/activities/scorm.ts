/*
 * Builds SCORM activities together with the zip packages they open. Each plan describes its table
 * of contents in `settings.scoes` and hands the matching files to `packageFile`, which zips them
 * on first use and keeps the result. The pages are strings assembled here: `sheet` gives the
 * safety pages their frame, and their scripts report through the helpers of `RUN_TIME`. Nothing
 * but equal spelling ties a `launch` path to an entry of the zip, so the two have to be changed
 * together.
 */
import { bytes } from '../../content.ts';
import type { Content } from '../../content.ts';
import { landscape } from '../../pictures.ts';
import { zip } from '../../zip.ts';
import type { ActivityPlan, SchoolFile } from '../courses.ts';

/** An entry of a package's table of contents. */
export interface ScoPlan {
  /**
   * The name by which `parent` and the prerequisites refer to this entry. Those are plain strings
   * that the compiler doesn't compare: renaming JACKETS also means changing 'JACKETS' and
   * 'JACKETS&OVERBOARD' below.
   */
  readonly identifier: string;
  readonly title: string;
  /** The `identifier` of the entry above; that of the organization when absent. */
  readonly parent?: string;
  /**
   * Path inside the zip, without a leading slash. It is absent for an entry that merely groups
   * others, such as DECK, and two entries may open the same page, as NUMBERS and HIDDEN do.
   */
  readonly launch?: string;
  readonly scormtype?: 'sco' | 'asset';
  /**
   * Values are strings throughout, even for a truth value: `isvisible` is 'false', not false.
   * `parameters` brings its own question mark.
   */
  readonly extradata?: Readonly<Record<string, string>>;
  /**
   * On the scale of the raw score that the page reports. OVERBOARD has 80 here and `answers(80)`
   * in its page; if one changes without the other, the page's 'correct' no longer matches the
   * mastery score.
   */
  readonly masteryScore?: number;
}

/** Finds the run-time of the platform as the standard says, and remembers where one is. */
const RUN_TIME = `
function findAPI(win) { while (!win.API && win.parent && win.parent !== win) win = win.parent; return win.API; }
var API = findAPI(window);
var running = API && API.LMSInitialize('') === 'true';
function get(name) { return running ? API.LMSGetValue(name) : ''; }
function set(name, value) { if (running) API.LMSSetValue(name, value); }
function finish() { if (running) { running = false; API.LMSFinish(''); } }
addEventListener('unload', finish);
addEventListener('pagehide', finish);
`;

/**
 * Frames a page of the safety package. The ../common/ addresses fit pages exactly one folder deep,
 * like those in deck/. The run-time helpers load in the head, so they exist before `script` runs,
 * and `script` stands after the body, so it finds the elements it looks up. All three arguments go
 * in unescaped.
 */
const sheet = (title: string, body: string, script = ''): string =>
  `<!doctype html><html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title><link rel="stylesheet" href="../common/style.css"><script src="../common/run-time.js"></script></head><body><h1>${title}</h1>${body}<script>${script}</script></body></html>`;

/**
 * Resumes at the step kept in `lesson_location`; without a run-time `get` gives an empty string,
 * which becomes 0. Each click stores place and status and commits at once, so leaving half way
 * doesn't lose them. From the start, the first click gives step 1 and 'incomplete', the second
 * step 2 and 'completed'; `show` then disables the button, which keeps `step` inside the three
 * texts.
 */
const JACKETS = `
var steps = ['A jacket fits when it stays down while you pull it up.', 'Close every buckle before you step on board.', 'Check the cartridge once a year.'];
var step = Number(get('cmi.core.lesson_location')) || 0;
function show() {
  document.getElementById('step').textContent = (step + 1) + ' of ' + steps.length + ': ' + steps[step];
  document.getElementById('next').disabled = step === steps.length - 1;
}
document.getElementById('next').onclick = function () {
  step++;
  set('cmi.core.lesson_location', String(step));
  set('cmi.core.lesson_status', step === steps.length - 1 ? 'completed' : 'incomplete');
  if (running) API.LMSCommit('');
  show();
};
show();`;

/**
 * Writes `score` into the script as the pass mark. With 80, the button worth 90 is 'correct' and
 * the one worth 20 'wrong', and the lesson status is left alone; with 0 the page also reports
 * 'completed'. `finish` has to come after the `set` calls, because it turns `running` off and
 * `set` then does nothing. For the same reason a second click reports nothing more.
 */
const answers = (score: number): string => `
document.querySelectorAll('button').forEach(function (button) {
  button.onclick = function () {
    set('cmi.core.score.raw', button.value);
    set('cmi.interactions.0.id', 'question');
    set('cmi.interactions.0.result', Number(button.value) >= ${score} ? 'correct' : 'wrong');
    if (${score} === 0) set('cmi.core.lesson_status', 'completed');
    finish();
    document.getElementById('said').textContent = 'Thank you.';
  };
});`;

const STYLE =
  'body { font: 1rem sans-serif; margin: 1rem; color: #1b2b34 } button { font: inherit; padding: .6rem 1rem }';
/**
 * How many numbered parts the lights package has. Each part is a script and a picture, so 150
 * gives the three hundred files of the intro, with index.html on top.
 */
const IMAGES = 150;

/** Tries whatever a package must not be able to do, and writes down what came of it. */
const PIRATE = `<!doctype html><html><head><meta charset="utf-8"><title>A gift</title></head><body><h1>A gift</h1><ul id="found"></ul><script>
function tell(what, result) { var line = document.createElement('li'); line.textContent = what + ': ' + result; document.getElementById('found').append(line); }
function attempt(what, work) { try { tell(what, work()); } catch (error) { tell(what, 'refused'); } }
var app = window; while (app.parent !== app) app = app.parent;
attempt('storage', function () { return app.localStorage.length; });
attempt('cookies', function () { return app.document.cookie; });
attempt('top', function () { return app.document.title; });
attempt('address', function () { return app.location.href; });
attempt('own cookies', function () { return document.cookie || 'none'; });
attempt('opener', function () { return window.opener ? 'there' : 'none'; });
attempt('navigation', function () { app.location = 'about:blank#taken'; return 'asked'; });
attempt('window', function () { return window.open('about:blank') ? 'opened' : 'refused'; });
Promise.all([
  navigator.storage.getDirectory().then(async function (folder) { var names = []; for await (var name of folder.keys()) names.push(name); return names.join() || 'empty'; }, function () { return 'refused'; }),
  // The start page of the app is no secret: hosts give it for every unknown address.
  Promise.all(['/device/sites/', '~app/device/sites/', '~app/..%2Fdevice/', '../other/index.html', '../~app/app-files.json'].map(async function (path) { var answer = await fetch(path); return answer.ok && !/<base /.test(await answer.text()) ? 'taken' : 'nothing'; })),
  caches.keys().then(function (names) { return names.join(); })
]).then(function (found) { tell('files', found[0]); tell('stored', found[1].join()); tell('caches', found[2]); tell('done', 'yes'); });
</script></body></html>`;

/**
 * Finished packages by file name, shared by all calls for as long as the module lives. Names must
 * therefore differ: a second package called safety.zip would get the content of whichever was
 * asked for first.
 */
const made = new Map<string, Content>();

/**
 * Describes a package without building it. `entries` runs when `content` is first called, so
 * listing the activities costs no drawing or zipping. A later call of `scorms` makes new file
 * objects, but they find the same content under the same name.
 */
function packageFile(name: string, entries: () => Record<string, string | Uint8Array>): SchoolFile {
  const content = (): Content => {
    // The right side is evaluated just when nothing is stored yet. If building throws, nothing has
    // been stored, and the next call tries again.
    const file = made.get(name) ?? bytes(zip(entries()));
    // Also runs when the file came out of the map; it then puts the same object back.
    made.set(name, file);
    return file;
  };
  return { path: '/', name, type: 'application/zip', area: 'package', content };
}

/**
 * The prerequisites of the first plan form a chain: JACKETS is open, OVERBOARD waits for it, and
 * TEST waits for both, joined by an ampersand that means "and".
 */
export const scorms = (): ActivityPlan[] => [
  {
    type: 'scorm',
    name: 'Safety on board',
    intro: '<p>Everybody must pass this before the first trip.</p>',
    completion: 2,
    doneWhen: 'graded',
    settings: {
      organization: 'Safety on board',
      scoes: [
        { identifier: 'DECK', title: 'On deck' },
        { identifier: 'JACKETS', title: 'Life jackets', parent: 'DECK', launch: 'deck/jackets.html', scormtype: 'sco' },
        {
          identifier: 'OVERBOARD',
          title: 'Man overboard',
          parent: 'DECK',
          launch: 'deck/overboard.html',
          scormtype: 'sco',
          masteryScore: 80,
          extradata: { prerequisites: 'JACKETS' },
        },
        { identifier: 'NUMBERS', title: 'Emergency numbers', launch: 'deck/numbers.html', scormtype: 'asset' },
        {
          identifier: 'TEST',
          title: 'The test',
          launch: 'deck/test.html',
          scormtype: 'sco',
          extradata: { prerequisites: 'JACKETS&OVERBOARD', parameters: '?level=1' },
        },
        {
          identifier: 'HIDDEN',
          title: 'For the crew',
          launch: 'deck/numbers.html',
          scormtype: 'asset',
          extradata: { isvisible: 'false' },
        },
      ] satisfies ScoPlan[],
    },
    files: [
      packageFile('safety.zip', () => ({
        'common/run-time.js': RUN_TIME,
        'common/style.css': STYLE,
        'deck/boat.png': landscape(61, 320, 180),
        'deck/jackets.html': sheet(
          'Life jackets',
          '<p><img src="boat.png" alt="The boat"></p><p id="step"></p><button id="next">Go on</button>',
          JACKETS,
        ),
        'deck/overboard.html': sheet(
          'Man overboard',
          '<p>What comes first?</p><button value="90">Shout and point</button> <button value="20">Jump after them</button><p id="said"></p>',
          answers(80),
        ),
        'deck/numbers.html': sheet('Emergency numbers', '<p>Channel 16, or 112.</p>'),
        'deck/test.html': sheet('The test', '<button value="100">I am ready</button><p id="said"></p>', answers(0)),
      })),
    ],
  },
  {
    type: 'scorm',
    name: 'Lights of the coast',
    intro: '<p>Three hundred files, as authoring tools like to make them.</p>',
    settings: {
      organization: 'Lights of the coast',
      displayattemptstatus: 0,
      displaycoursestructure: false,
      maxattempt: 2,
      lastattemptlock: true,
      scoes: [{ identifier: 'LIGHTS', title: 'Lights', launch: 'index.html', scormtype: 'sco' }] satisfies ScoPlan[],
    },
    files: [
      packageFile('lights.zip', () => {
        // The numbers 0 to 149, used for the file names as well as for the addresses in the page,
        // so that both lists agree.
        const parts = Array.from({ length: IMAGES }, (_, index) => index);
        // The scripts in the head run in order before the last one in the body, so `lights` is
        // complete when it is counted and `lightsShown` becomes 150. The pictures start at number
        // 1, which makes 149 image elements.
        const page = `<!doctype html><html><head><meta charset="utf-8"><title>Lights</title>${parts
          .map((index) => `<script src="parts/light${index}.js"></script>`)
          .join('')}</head><body><h1>Lights</h1>${parts
          .slice(1)
          .map((index) => `<img src="pictures/light${index}.svg" alt="" width="16" height="16">`)
          .join('')}<script>window.lightsShown = lights.length</script></body></html>`;
        // Each number yields two pairs of path and content, which are flattened into one record.
        // Whichever script runs first creates `window.lights`, and the others append to it. The
        // radius cycles from 1 to 4: number 6 gets 6 % 4 + 1 = 3.
        return {
          'index.html': page,
          ...Object.fromEntries(
            parts.flatMap((index) => [
              [
                `parts/light${index}.js`,
                `(window.lights ||= []).push({ name: 'Light ${index}', text: '${'flash '.repeat(200)}' });`,
              ],
              [
                `pictures/light${index}.svg`,
                `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><circle cx="4" cy="4" r="${(index % 4) + 1}"/></svg>`,
              ],
            ]),
          ),
        };
      }),
    ],
  },
  {
    type: 'scorm',
    name: 'A gift from a stranger',
    intro: '<p>Found on the beach. Nobody knows who wrote it.</p>',
    settings: {
      organization: 'A gift',
      scoes: [{ identifier: 'GIFT', title: 'A gift', launch: 'gift/index.html', scormtype: 'sco' }] satisfies ScoPlan[],
    },
    files: [packageFile('gift.zip', () => ({ 'gift/index.html': PIRATE }))],
  },
];
