/*
 * Serves SCORM packages: their listing, their SCOs, and what each person has stored in each
 * attempt. The SCOs are computed from the activity's settings on every call, so their ids depend
 * on the order of the plans there. All progress sits in one map, whose text keys join activity,
 * person, attempt and SCO; the attempt count, the start values and the grade are derived from it.
 * Only the insert function writes to that map, and it works out the grade again after each change.
 */
import { createHash } from 'node:crypto';
import { activitiesFor, areaOf, commonFields, defineView, noteChange } from '../activities.ts';
import { missingRecord, SiteError } from '../errors.ts';
import { contentOf, fileUrl } from '../files.ts';
import { giveGrade } from '../gradebook.ts';
import { define } from '../registry.ts';
import type { Call } from '../registry.ts';
import type { ScoPlan } from '../school/activities/scorm.ts';
import { int, list, optional, record, text } from '../schema.ts';
import type { Activity } from '../school/courses.ts';
import { fullName } from '../school/people.ts';
import type { Person } from '../school/people.ts';
import { activitiesIn } from '../school/school.ts';
import { memory } from '../world.ts';
import type { World } from '../world.ts';

interface Sco {
  readonly id: number;
  readonly organization: string;
  readonly parent: string;
  readonly identifier: string;
  readonly title: string;
  readonly launch: string;
  readonly scormtype: string;
  readonly extradata: Readonly<Record<string, string>>;
  /**
   * Reaches the client only as the start value `cmi.student_data.mastery_score`; the list of SCOs
   * leaves it out.
   */
  readonly masteryScore?: number;
}

/**
 * Element names such as `cmi.core.exit` with their values, which stay text even when they are
 * numbers.
 */
type Values = Map<string, string>;

/** What everybody has stored, by activity, person, attempt and SCO. */
const tracks = memory(() => new Map<string, Values>());

const ORGANIZATION = 'ORG';

/** The organization itself comes first. */
function scoesOf({ id, settings }: Activity): Sco[] {
  const plans = (settings.scoes ?? []) as readonly ScoPlan[];
  // Defaults are spread first, then the plan, and the id last so that nothing replaces it. In
  // activity 20 the organization becomes 200 and the first plan 201; each activity has ten ids to
  // itself, which leaves room for nine plans.
  return [
    { identifier: ORGANIZATION, title: String(settings.organization ?? ''), organization: '', parent: '/' },
    ...plans.map((plan) => ({ parent: ORGANIZATION, organization: ORGANIZATION, ...plan })),
  ].map((sco, index) => ({ launch: '', scormtype: '', extradata: {}, ...sco, id: id * 10 + index }));
}

/**
 * Gives undefined where this SCO has stored nothing in this attempt. The key has to be built
 * exactly as the insert function builds it, or stored values are not found.
 */
function valuesOf(world: World, person: Person, activity: Activity, attempt: number, sco: Sco): Values | undefined {
  return tracks(world).get(`${activity.id} ${person.id} ${attempt} ${sco.id}`);
}

/** The attempts that somebody has begun. */
function attemptsOf(world: World, person: Person, activity: Activity): number {
  // The space at the end keeps person 3 apart from person 31.
  const own = `${activity.id} ${person.id} `;
  // Of the key `20 3 2 201`, the part after `20 3 ` is `2 201`, and its first word is attempt 2.
  const numbers = [...tracks(world).keys()].flatMap((key) =>
    key.startsWith(own) ? Number(key.slice(own.length).split(' ')[0]) : [],
  );
  // Attempts can only be begun in order, so the highest number is also how many there are. The 0
  // covers somebody without any, for whom `Math.max` would otherwise give -Infinity.
  return Math.max(0, ...numbers);
}

const elements = (values: Iterable<readonly [string, string]>) =>
  [...values].map(([element, value]) => ({ element, value }));

/** The values with which a SCO starts: what it has stored before, else those of the standard. */
function startValues(person: Person, sco: Sco, stored: Values): Values {
  const status = stored.get('cmi.core.lesson_status') ?? '';
  // Falls back only when the element was never stored; a stored empty text is kept.
  const own = (name: string, otherwise = ''): [string, string] => [name, stored.get(name) ?? otherwise];
  // Elements listed without `own` ignore whatever was stored under their names. The entry is
  // `resume` after an exit with `suspend`, empty if there is a status but no such exit, and
  // `ab-initio` if there is neither.
  return new Map<string, string>([
    ['cmi.core.student_id', person.username],
    ['cmi.core.student_name', `${person.lastname}, ${person.firstname}`],
    own('cmi.core.lesson_location'),
    ['cmi.core.credit', 'credit'],
    own('cmi.core.lesson_status'),
    ['cmi.core.entry', stored.get('cmi.core.exit') === 'suspend' ? 'resume' : status ? '' : 'ab-initio'],
    own('cmi.core.score.raw'),
    own('cmi.core.score.max'),
    own('cmi.core.score.min'),
    own('cmi.core.total_time', '00:00:00'),
    ['cmi.core.lesson_mode', 'normal'],
    own('cmi.core.exit'),
    own('cmi.suspend_data'),
    ['cmi.launch_data', ''],
    own('cmi.comments'),
    ['cmi.student_data.mastery_score', String(sco.masteryScore ?? '')],
    ['cmi.student_data.max_time_allowed', ''],
    ['cmi.student_data.time_limit_action', ''],
    own('cmi.student_preference.audio', '0'),
    own('cmi.student_preference.language'),
    own('cmi.student_preference.speed', '0'),
    own('cmi.student_preference.text', '0'),
  ]);
}

function packageOf({ world, root }: Pick<Call, 'world' | 'root'>, activity: Activity) {
  const [file] = world.files.list(areaOf(activity, 'package', 0));
  if (!file) return { packagesize: 0, sha1hash: '' };
  const content = contentOf(root, file);
  const hash = createHash('sha1');
  // Hashing part by part covers the whole content without joining it in memory first.
  for (const part of content.read(0, content.size)) hash.update(part);
  const url = fileUrl(root, file);
  return {
    // Some sites name the package here alone.
    ...(activity.settings.onlyReference ? { reference: url } : { packageurl: url, reference: file.name }),
    packagesize: content.size,
    sha1hash: hash.digest('hex'),
  };
}

define('mod_scorm_get_scorms_by_courses', { courseids: optional(list(int), []) }, ({ courseids }, call) => {
  const { activities, warnings } = activitiesFor(call, 'scorm', courseids);
  const scorms = activities.map((activity) => {
    const { settings } = activity;
    // The SCO to launch is the first with a launch address. The organization has none, so it is
    // passed over, and a package without any such SCO gets 0.
    return {
      ...commonFields(call, activity),
      version: settings.version ?? 'SCORM_1.2',
      ...packageOf(call, activity),
      protectpackagedownloads: settings.protectpackagedownloads ?? false,
      launch: scoesOf(activity).find(({ launch }) => launch)?.id ?? 0,
      popup: false,
      width: 100,
      height: 500,
      auto: settings.auto ?? false,
      autocommit: settings.autocommit ?? false,
      hidetoc: settings.hidetoc ?? 0,
      hidebrowse: settings.hidebrowse ?? false,
      displayattemptstatus: settings.displayattemptstatus ?? 1,
      displaycoursestructure: settings.displaycoursestructure ?? true,
      maxattempt: settings.maxattempt ?? 0,
      lastattemptlock: settings.lastattemptlock ?? false,
      forcenewattempt: settings.forcenewattempt ?? 0,
      maxgrade: activity.maxGrade,
      grademethod: settings.grademethod ?? 1,
      whatgrade: settings.whatgrade ?? 0,
    };
  });
  return { scorms, warnings };
});

define('mod_scorm_get_scorm_access_information', { scormid: int }, ({ scormid }, call) => {
  call.world.school.openInstance(call.person, 'scorm', scormid);
  return { canviewscores: true, warnings: [] };
});

define('mod_scorm_get_scorm_attempt_count', { scormid: int, userid: int }, ({ scormid, userid }, call) => {
  const activity = call.world.school.openInstance(call.person, 'scorm', scormid);
  if (userid !== call.person.id) {
    throw new SiteError('nopermissions', `${fullName(call.person)} may not see the attempts of others.`);
  }
  return { attemptscount: attemptsOf(call.world, call.person, activity), warnings: [] };
});

define('mod_scorm_get_scorm_scoes', { scormid: int }, ({ scormid }, call) => {
  const activity = call.world.school.openInstance(call.person, 'scorm', scormid);
  // An empty `extradata` is left out altogether: its length 0 is spread, which adds nothing.
  const scoes = scoesOf(activity).map(({ extradata, masteryScore: _, ...sco }) => ({
    ...sco,
    scorm: scormid,
    ...(Object.keys(extradata).length && { extradata: elements(Object.entries(extradata)) }),
  }));
  return { scoes, warnings: [] };
});

define('mod_scorm_get_scorm_user_data', { scormid: int, attempt: int }, ({ scormid, attempt }, call) => {
  const { world, person } = call;
  const activity = world.school.openInstance(person, 'scorm', scormid);
  const data = scoesOf(activity).map((sco) => {
    // An attempt that has not begun is no error here. It gives empty user data and the standard
    // start values, which is what a client needs to begin it.
    const stored = valuesOf(world, person, activity, attempt, sco) ?? new Map<string, string>();
    // The two short names repeat values that are also listed under their full ones. What was
    // stored is spread last, so an element stored as `status` would win.
    const userdata = new Map([
      ['status', stored.get('cmi.core.lesson_status') ?? ''],
      ['score_raw', stored.get('cmi.core.score.raw') ?? ''],
      ...stored,
    ]);
    return {
      scoid: sco.id,
      userdata: elements(stored.size ? userdata : []),
      defaultdata: elements(startValues(person, sco, stored)),
    };
  });
  return { data, warnings: [] };
});

define(
  'mod_scorm_insert_scorm_tracks',
  { scoid: int, attempt: int, tracks: list(record({ element: text, value: text })) },
  ({ scoid, attempt, tracks: sent }, call) => {
    const { world, person } = call;
    // The request names a SCO but no activity, so the SCOs of all courses are worked out until one
    // has this id.
    const found = world.school.courses
      .flatMap(activitiesIn)
      .flatMap((activity) => (activity.type === 'scorm' ? scoesOf(activity).map((sco) => ({ activity, sco })) : []))
      .find(({ sco }) => sco.id === scoid);
    if (!found) throw missingRecord('data record in database table scorm_scoes.');
    // The search above took no account of the caller, so the activity is opened for this person
    // before anything is stored.
    const activity = world.school.openInstance(person, 'scorm', found.activity.instance);
    const most = Number(activity.settings.maxattempt ?? 0);
    // A maximum of 0 means no limit. With two attempts begun, 1 to 3 are accepted, for earlier
    // attempts may still be added to; with a maximum of 2, attempt 3 is refused as well.
    if (attempt < 1 || attempt > attemptsOf(world, person, activity) + 1 || (most && attempt > most)) {
      throw new SiteError('invalidattempt', 'There is no such attempt.');
    }
    const key = `${activity.id} ${person.id} ${attempt} ${scoid}`;
    const values = tracks(world).get(key) ?? new Map<string, string>();
    tracks(world).set(key, values);
    // New values join those already there, and if an element is sent twice the later one stays.
    for (const { element, value } of sent) values.set(element, value);
    noteChange(world, activity, 'tracks', person);
    // Has to follow the storing, because the scores are read back from the same map.
    gradeAttempts(world, person, activity);
    return { trackids: sent.map((_, index) => scoid * 1000 + index), warnings: [] };
  },
);

/** The highest score of all SCOs and attempts. */
function gradeAttempts(world: World, person: Person, activity: Activity): void {
  // The prefix stops before the attempt, so every attempt and SCO of this person counts. Missing
  // and empty scores are skipped, but the text `0` is a score; raw scores of 40 and 75 give 75,
  // and with no score at all no grade is given.
  const own = `${activity.id} ${person.id} `;
  const scores = [...tracks(world)].flatMap(([key, values]) =>
    key.startsWith(own) && values.get('cmi.core.score.raw') ? Number(values.get('cmi.core.score.raw')) : [],
  );
  if (scores.length) giveGrade(world, person, activity, Math.max(...scores));
}

define('mod_scorm_launch_sco', { scormid: int, scoid: optional(int, 0) }, ({ scormid, scoid }, call) => {
  const activity = call.world.school.openInstance(call.person, 'scorm', scormid);
  // An id of 0, also the default when none is sent, stands for no particular SCO and passes
  // unchecked.
  if (scoid && !scoesOf(activity).some(({ id }) => id === scoid)) {
    throw missingRecord('data record in database table scorm_scoes.');
  }
  return { status: true, warnings: [] };
});

defineView('mod_scorm_view_scorm', 'scorm', 'scormid');
