/*
 * Plans two H5P activities and makes the packages that they offer. `packageFile` puts a title and
 * a `ZonesContent` together with one small library, whose script and style are kept here as
 * strings, and zips them when the file is first read. The same content object also goes into the
 * settings of the activity, so that the site and the package agree on the questions. Inside the
 * package the script receives that content as `params`, shows a form and reports the results as
 * xAPI statements.
 */
import { bytes } from '../../content.ts';
import type { Content } from '../../content.ts';
import { landscape } from '../../pictures.ts';
import { zip } from '../../zip.ts';
import type { ActivityPlan, SchoolFile } from '../courses.ts';

/** What the content of a sample package holds. */
export interface ZonesContent {
  /**
   * Shown above the form, and also the description of the statement for the whole attempt.
   */
  readonly question: string;
  /**
   * The order gives the numbers: an answer is the place of a zone as a string. For zones 0, 1 and
   * 2, the choices 0, 1 and 1 score 2 of 3.
   */
  readonly zones: readonly string[];
  /** The place of the right zone. */
  readonly animals: readonly { readonly name: string; readonly zone: number }[];
}

/** The library of the sample packages, written for the interface that all H5P libraries use. */
export const ZONES_LIBRARY = `
var H5P = window.H5P = window.H5P || {};
H5P.ShoreZones = function (params) {
  H5P.EventDispatcher.call(this);
  var self = this;
  var started = Date.now();
  var answers = [];

  function answered(definition, score, max, response) {
    var event = self.createXAPIEventTemplate('answered');
    event.setScoredResult(score, max, self, true, score === max);
    var statement = event.data.statement;
    Object.assign(statement.object.definition, definition);
    statement.result.duration = 'PT' + Math.round((Date.now() - started) / 1000) + 'S';
    if (response !== undefined) statement.result.response = response;
    return event;
  }
  function points() {
    return params.animals.filter(function (animal, index) { return answers[index] === String(animal.zone); }).length;
  }
  function whole() {
    return answered({ interactionType: 'compound', description: { 'en-US': params.question } }, points(), params.animals.length);
  }

  self.getXAPIData = function () {
    return {
      statement: whole().data.statement,
      children: params.animals.map(function (animal, index) {
        var right = answers[index] === String(animal.zone);
        return {
          statement: answered({
            interactionType: 'choice',
            description: { 'en-US': animal.name },
            choices: params.zones.map(function (zone, id) { return { id: String(id), description: { 'en-US': zone } }; }),
            correctResponsesPattern: [String(animal.zone)],
            extensions: { 'http://h5p.org/x-api/h5p-subContentId': 'animal-' + index }
          }, Number(right), 1, answers[index]).data.statement
        };
      })
    };
  };

  self.attach = function ($container) {
    var form = document.createElement('form');
    form.className = 'shore-zones';
    var question = document.createElement('p');
    question.textContent = params.question;
    form.append(question);
    params.animals.forEach(function (animal) {
      var label = document.createElement('label');
      var select = document.createElement('select');
      select.required = true;
      [''].concat(params.zones).forEach(function (zone, place) { select.add(new Option(zone, place ? String(place - 1) : '')); });
      label.append(animal.name, select);
      form.append(label);
    });
    var button = document.createElement('button');
    button.textContent = 'Check';
    var said = document.createElement('p');
    said.setAttribute('role', 'status');
    form.append(button, said);
    form.onsubmit = function (event) {
      event.preventDefault();
      answers = Array.from(form.querySelectorAll('select'), function (select) { return select.value; });
      said.textContent = points() + ' of ' + params.animals.length + ' live there.';
      self.trigger(whole());
      self.trigger('resize');
    };
    $container[0].append(form);
  };
};
H5P.ShoreZones.prototype = Object.create(H5P.EventDispatcher.prototype);
H5P.ShoreZones.prototype.constructor = H5P.ShoreZones;
`;

/**
 * The address of the picture is relative to the directory of the library in the package, so it
 * goes up one step before it enters `content`. `padding-bottom` has to come after `padding`, which
 * would reset it; its 5rem leave room for the picture, which is 4rem high.
 */
export const ZONES_STYLE = `
.shore-zones { padding: 1rem; font: 1rem/1.5 system-ui, sans-serif; color: #1b2b34; background: #fff url(../content/images/shore.png) bottom / 100% 4rem no-repeat; padding-bottom: 5rem }
.shore-zones label { display: flex; justify-content: space-between; align-items: center; margin: .75rem 0 }
.shore-zones select, .shore-zones button { font: inherit; padding: .5rem .75rem; border-radius: .4rem; border: 1px solid #5f7480; background: #fff; color: inherit }
.shore-zones button { background: #0a5c55; border-color: #0a5c55; color: #fff }
`;

/**
 * The same name and version also stand in the directory 'H5P.ShoreZones-1.0' inside the package,
 * and the name in the constructor of the script. Those are written out by hand, so a change here
 * has to be made there too.
 */
const library = { machineName: 'H5P.ShoreZones', majorVersion: 1, minorVersion: 0 };

/**
 * Only the name, the title and the content differ between packages. 'h5p.json' names the library
 * as main library and as dependency, and its own 'library.json' lists the script and the style by
 * the names under which they are zipped.
 */
function packageFile(name: string, title: string, content: ZonesContent): SchoolFile {
  // Kept by the closure of this one file. Another call of `h5pActivities` makes new files, which
  // build their packages again.
  let made: Content | undefined;
  return {
    path: '/',
    name,
    area: 'package',
    // Draws the picture and zips on the first call, so that planning the course costs nothing.
    // Later calls return the same object, which callers therefore must not change. If building
    // throws, nothing is stored and the next call tries again.
    content: () =>
      (made ??= bytes(
        zip({
          'h5p.json': JSON.stringify({
            title,
            language: 'en',
            mainLibrary: library.machineName,
            embedTypes: ['iframe'],
            license: 'CC BY',
            licenseVersion: '4.0',
            authors: [{ name: 'The field station', role: 'Author' }],
            preloadedDependencies: [library],
          }),
          'content/content.json': JSON.stringify(content),
          'content/images/shore.png': landscape(80, 640, 160),
          'H5P.ShoreZones-1.0/library.json': JSON.stringify({
            ...library,
            title: 'Zones of the shore',
            patchVersion: 1,
            runnable: 1,
            preloadedJs: [{ path: 'zones.js' }],
            preloadedCss: [{ path: 'zones.css' }],
          }),
          'H5P.ShoreZones-1.0/zones.js': ZONES_LIBRARY,
          'H5P.ShoreZones-1.0/zones.css': ZONES_STYLE,
        }),
      )),
  };
}

/**
 * Shared by both contents, which refer to the zones by place. A new zone belongs at the end, or
 * the numbers below have to move with it.
 */
const ZONES = ['Splash zone', 'Between the tides', 'Always under water'];

/**
 * One animal for each zone, so three right answers make the full score.
 */
const animals: ZonesContent = {
  question: 'Find the zone of each animal.',
  zones: ZONES,
  animals: [
    { name: 'Barnacle', zone: 0 },
    { name: 'Shore crab', zone: 1 },
    { name: 'Lobster', zone: 2 },
  ],
};

/**
 * Plants too stand under `animals`, because that is the key the script reads. None of them belongs
 * to zone 0, which stays a wrong choice.
 */
const plants: ZonesContent = {
  question: 'And where do the plants grow?',
  zones: ZONES,
  animals: [
    { name: 'Bladder wrack', zone: 1 },
    { name: 'Kelp', zone: 2 },
  ],
};

/**
 * Each content is passed twice, to the settings and to `packageFile`; give both the same object,
 * or the site would describe other questions than the package asks.
 */
export const h5pActivities = (): ActivityPlan[] => [
  {
    type: 'h5pactivity',
    name: 'Who lives where?',
    intro: '<p>Find the zone of each animal.</p>',
    completion: 2,
    doneWhen: 'submitted',
    settings: { content: animals },
    files: [packageFile('who-lives-where.h5p', 'Who lives where?', animals)],
  },
  {
    type: 'h5pactivity',
    name: 'What grows where?',
    intro: '<p>To try out: nobody counts these attempts.</p>',
    settings: { content: plants, enabletracking: false, displayoptions: 0 },
    files: [packageFile('what-grows-where.h5p', 'What grows where?', plants)],
  },
];
