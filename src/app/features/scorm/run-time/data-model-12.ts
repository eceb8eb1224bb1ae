/*
 * Holds the values of each SCO in memory, answers the SCO from there, and hands what has changed
 * to a store. Reads and writes are open between LMSInitialize and LMSFinish: a name is looked up
 * with n in place of each index, checked, and then read from or written to the map of the current
 * SCO. LMSCommit and LMSFinish both go through storeData, which collects the changes, saves them,
 * goes offline if an online save fails, and notes them as stored only after a success. Events tell
 * the player of new states and of wishes to move on.
 */
import {
  AddonModScormMode,
  AddonModScormScoData,
  AddonModScormTrack,
  AddonModScormUserData,
  GO_OFFLINE_EVENT,
  LAUNCH_NEXT_SCO_EVENT,
  LAUNCH_PREV_SCO_EVENT,
  MODE_BROWSE,
  MODE_NORMAL,
  UPDATE_TOC_EVENT,
} from './contract';
import { AddonModScormElement, CMI_INDEX, SCORE_CHILDREN, makeElements } from './elements';

type Value = string | number;

/** One SCO: its elements, and what they hold now. */
interface Sco {
  /**
   * Keyed by template, such as cmi.objectives.n.id. Once a member has been collected for saving,
   * it has an entry under its real name too.
   */
  elements: Map<string, AddonModScormElement>;
  /**
   * Keyed by the names a SCO uses, with dots around an index, not by those of the site.
   */
  values: Map<string, Value>;
}

/** Who hears of what happens. */
export interface AddonModScormEvents {
  trigger(name: string, payload: { scormId: number; scoId: number; attempt: number }, siteId: string): void;
}

/** Who stores. It answers within the call, as the standard wants it. */
export interface AddonModScormStore {
  /**
   * False means not stored. While online, that makes the model call again at once with offline
   * set.
   */
  saveTracksSync(
    scoId: number,
    attempt: number,
    tracks: AddonModScormTrack[],
    scorm: { id: number },
    offline: boolean,
    userData: ReadonlyMap<number, ReadonlyMap<string, Value>>,
  ): boolean;
}

/**
 * In milliseconds, counted from the first write after the last commit.
 */
const AUTO_COMMIT_TIME = 60_000;
const NO_TIME = '00:00:00';

/** SCOs get these texts as they stand. */
const ERROR_STRINGS = new Map([
  ['0', 'No error'],
  ['101', 'General exception'],
  ['201', 'Invalid argument error'],
  ['202', 'Element cannot have children'],
  ['203', 'Element not an array - cannot have count'],
  ['301', 'Not initialized'],
  ['401', 'Not implemented error'],
  ['402', 'Invalid set value, element is a keyword'],
  ['403', 'Element is read only'],
  ['404', 'Element is write only'],
  ['405', 'Incorrect data type'],
]);

/**
 * The run-time of SCORM 1.2: the object "API" with which a SCO reads and writes the learner's data. Its names and
 * answers are those of the standard.
 */
export class AddonModScormDataModel12 {
  /**
   * Whether a finish may lead to another SCO. Not when the player itself ends this one: it is on its way somewhere
   * already.
   */
  canNavigate = true;

  /**
   * Its value maps are the same objects as in the map below, so the store sees each write without
   * copying.
   */
  private readonly scoes = new Map<number, Sco>();
  /** The current values of all of them. */
  private readonly values = new Map<number, Sco['values']>();
  private initialized = false;
  /**
   * Reset at the start of each call that reads, writes or changes the session. The three calls
   * that ask about errors leave it alone.
   */
  private lastError = '0';
  /**
   * Undefined means that no commit is planned, which is what LMSSetValue checks before it plans
   * one.
   */
  private autoCommit?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly events: AddonModScormEvents,
    private readonly store: AddonModScormStore,
    private readonly siteId: string,
    private readonly scorm: { id: number; auto?: boolean | number; autocommit?: boolean | number },
    private scoId: number,
    private readonly attempt: number,
    userData: AddonModScormUserData,
    private readonly mode: AddonModScormMode = MODE_NORMAL,
    private offline = false,
  ) {
    // Comes first, as loadSco adds an empty SCO for an id it does not find.
    this.init(userData);
    this.loadSco(scoId);
  }

  get isInitialized(): boolean {
    return this.initialized;
  }

  // For the player

  /** All further calls are about this SCO. */
  loadSco(scoId: number): void {
    // The session state is not touched: whether calls are answered still depends on LMSInitialize
    // and LMSFinish.
    this.scoId = scoId;
    if (!this.scoes.has(scoId)) {
      this.addSco(scoId, { userdata: {}, defaultdata: {} });
    }
  }

  setOffline(offline: boolean): void {
    this.offline = offline;
  }

  /** Nobody plays any more: nothing is saved by itself later. */
  stop(): void {
    clearTimeout(this.autoCommit);
    // Without this the next write would take the cleared timer for a running one and plan no
    // commit.
    this.autoCommit = undefined;
  }

  // For the SCO

  LMSInitialize(param?: string): string {
    this.lastError = '0';
    if (param) {
      return this.refuse('201');
    }
    if (this.initialized) {
      return this.refuse('101');
    }
    this.initialized = true;
    return 'true';
  }

  LMSFinish(param?: string): string {
    this.lastError = '0';
    if (param || !this.initialized) {
      return this.refuse(param ? '201' : '301');
    }
    // Closed before storing. The private methods below do not check this flag, so the values can
    // still be read and saved.
    this.initialized = false;
    const isStored = this.storeData(true);

    // Read after storing and emptied at once, so that a wish does not count again at the next
    // finish. Its name does not begin with cmi, so it is not sent to the store.
    const wish = this.getEl('nav.event');
    this.setEl('nav.event', '');
    if (this.canNavigate && (wish || Number(this.scorm.auto) === 1)) {
      // With auto and no wish it goes on to the next SCO. A wish other than "continue" leads back.
      this.triggerEvent(wish && wish !== 'continue' ? LAUNCH_PREV_SCO_EVENT : LAUNCH_NEXT_SCO_EVENT);
    }
    this.lastError = isStored ? '0' : '101';
    this.triggerEvent(UPDATE_TOC_EVENT);
    return String(isStored);
  }

  LMSGetValue(element: string): Value {
    this.lastError = '0';
    if (!this.initialized || !element) {
      this.refuse(this.initialized ? '201' : '301');
      return '';
    }
    const name = String(element);
    const definition = this.find(name);
    if (!definition) {
      this.refuse(this.whyUnknown(name));
      return '';
    }
    // The element exists but may only be written. Its own read error goes before the general 404.
    if (definition.mod === 'w') {
      this.refuse(definition.readerror ?? '404');
      return '';
    }
    return this.getEl(name);
  }

  LMSSetValue(element: string, value: unknown): string {
    this.lastError = '0';
    if (!this.initialized || !element) {
      return this.refuse(this.initialized ? '201' : '301');
    }
    const name = String(element);
    const definition = this.find(name);
    if (!definition) {
      return this.refuse('201');
    }
    // Packages may pass numbers, and the format is tested on text: 85.5 becomes "85.5".
    const text = String(value);
    if (definition.mod === 'r' || (definition.format && !definition.format.test(text))) {
      return this.refuse(definition.writeerror);
    }
    // Only names with an index differ from their template. A member must exist already or be the
    // next one, so that arrays have no gaps.
    if (templateOf(name) !== name && !this.makeRoom(name)) {
      return this.refuse('201');
    }

    // A running timer is kept, so steady writing cannot put the commit off.
    if (this.scorm.autocommit && !this.autoCommit) {
      this.autoCommit = setTimeout(() => this.LMSCommit(''), AUTO_COMMIT_TIME);
    }
    if (!definition.range) {
      // Comments grow: "a" and then "b" are kept as "ab". Other elements are replaced.
      this.setEl(name, name === 'cmi.comments' ? this.getEl(name) + text : text);
      return 'true';
    }
    const [least, most] = definition.range;
    const number = Number(text);
    // Both limits are allowed. Put as a negation so that NaN, which fails every comparison, is
    // refused too.
    if (!(number >= least && number <= most)) {
      return this.refuse(definition.writeerror);
    }
    this.setEl(name, number);
    return 'true';
  }

  LMSCommit(param?: string): string {
    this.lastError = '0';
    // This commit takes the place of a planned one. The next write plans a new one.
    this.stop();
    if (param || !this.initialized) {
      return this.refuse(param ? '201' : '301');
    }
    // The final status and the total time are left to LMSFinish, as the session goes on.
    const isStored = this.storeData(false);
    this.triggerEvent(UPDATE_TOC_EVENT);
    this.lastError = isStored ? '0' : '101';
    return String(isStored);
  }

  LMSGetLastError(): string {
    return this.lastError;
  }

  LMSGetErrorString(code: string): string {
    return ERROR_STRINGS.get(String(code)) ?? '';
  }

  LMSGetDiagnostic(code: string): string {
    // Without a code it gives the last error as a number in text, not its description.
    return code ? String(code) : this.lastError;
  }

  // Its values

  private get sco(): Sco {
    // The constructor and loadSco see to it that the current id has an entry.
    return this.scoes.get(this.scoId)!;
  }

  private getEl(name: string): Value {
    return this.sco.values.get(name) ?? '';
  }

  private setEl(name: string, value: Value): void {
    this.sco.values.set(name, value);
  }

  private find(name: string): AddonModScormElement | undefined {
    return this.sco.elements.get(templateOf(name));
  }

  private refuse(error: string): 'false' {
    // The setters pass the result on, while LMSGetValue drops it and answers with an empty text.
    this.lastError = error;
    return 'false';
  }

  private whyUnknown(name: string): string {
    const [, parent, ending] = /^(.*)\.(_children|_count)$/.exec(name) ?? [];
    // An ending on a known element gets its own error: cmi.core.student_id._count gives 203. If
    // the part before it is unknown as well, the name is simply invalid.
    if (parent === undefined || !this.find(parent)) {
      return '201';
    }
    return ending === '_children' ? '202' : '203';
  }

  /** Counts a new member of an array. Gives whether its index follows the last one. */
  private makeRoom(name: string): boolean {
    const [, kind, index] = /^cmi\.(objectives|interactions)\.(\d+)\./.exec(name) ?? [];
    const member = `cmi.${kind}.${index}`;
    // Not over what an earlier session has stored.
    const start = (ending: string, value: Value): void => {
      if (!this.sco.values.has(member + ending)) {
        this.setEl(member + ending, value);
      }
    };
    if (kind === 'objectives') {
      start('.score._children', SCORE_CHILDREN);
      ['raw', 'min', 'max'].forEach((part) => start(`.score.${part}`, ''));
    } else if (kind === 'interactions') {
      start('.objectives._count', 0);
      start('.correct_responses._count', 0);
    }

    let fits = true;
    const parts = name.split('.');
    // Checks each index in the name, from the outside in. For cmi.interactions.0.objectives.2.id
    // these are 0 against cmi.interactions._count and 2 against
    // cmi.interactions.0.objectives._count.
    for (let place = 1; place < parts.length - 1; place++) {
      if (/^\d+$/.test(parts[place + 1])) {
        const counter = `${parts.slice(0, place + 1).join('.')}._count`;
        const count = Number(this.getEl(counter));
        const wanted = Number(parts[place + 1]);
        // With a count of 2, index 2 is new and makes it 3, index 1 is there already, and index 3
        // would leave a gap.
        if (wanted === count) {
          this.setEl(counter, count + 1);
        }
        fits &&= wanted <= count;
      }
    }
    return fits;
  }

  // The start

  private init(userData: AddonModScormUserData): void {
    for (const [scoId, data] of Object.entries(userData)) {
      this.addSco(Number(scoId), data);
    }
  }

  private addSco(scoId: number, data: AddonModScormScoData): void {
    const sco = this.makeSco(data);
    this.scoes.set(scoId, sco);
    this.values.set(scoId, sco.values);
  }

  private makeSco({ userdata, defaultdata }: AddonModScormScoData): Sco {
    // Names come from the site and from packages: as keys of an object, some would mean something else.
    const stored = new Map(Object.entries(userdata));
    const defaults = new Map(Object.entries(defaultdata));
    const elements = makeElements(defaults);
    const values = new Map<string, Value>();

    // Templates with n are left out, as they stand for members that may not exist.
    for (const [name, { defaultvalue }] of elements) {
      if (!name.includes('.n.') && defaultvalue !== undefined) {
        values.set(name, defaultvalue);
      }
    }
    for (const name of defaults.keys()) {
      if (!name.includes('.n.')) {
        // The default of the element goes first, then what was stored. Names without either are
        // kept as empty.
        values.set(name, elements.get(name)?.defaultvalue ?? stored.get(name) ?? '');
      }
    }
    for (const [name, value] of stored) {
      if (templateOf(name) !== name) {
        // From the name on the site to that of the SCO: cmi.objectives_1.id becomes
        // cmi.objectives.1.id.
        const member = name.replace(CMI_INDEX, '.$1.');
        values.set(member, value);
        countMember(values, member);
      }
    }

    // An empty status counts as none, hence the test for any falsy value.
    values.set('cmi.core.lesson_status', values.get('cmi.core.lesson_status') || 'not attempted');
    // Set last, so that the mode of this launch wins over what the site sent. The final status
    // depends on both.
    values.set('cmi.core.credit', this.mode === MODE_NORMAL ? 'credit' : 'no-credit');
    values.set('cmi.core.lesson_mode', this.mode);
    return { elements, values };
  }

  // Storing

  private storeData(isFinishing: boolean): boolean {
    if (isFinishing) {
      // Before collecting, so that the new status is among the changes.
      this.setEl('cmi.core.lesson_status', this.finalStatus());
    }
    const { tracks, remember } = this.collectData();
    // Only worked out here and kept after a success. Otherwise a finish that failed would add the
    // same session again the next time.
    const total = isFinishing ? this.totalTime() : undefined;
    if (total) {
      tracks.push(total);
    }

    let isStored = this.save(tracks);
    if (!isStored && !this.offline) {
      // Stays so for later saves too, so the event is not sent again unless the player sets the
      // model back online.
      this.offline = true;
      this.triggerEvent(GO_OFFLINE_EVENT);
      isStored = this.save(tracks);
    }
    if (isStored) {
      // Only now: what could not be stored must be sent again.
      remember();
      if (total) {
        this.setEl('cmi.core.total_time', total.value);
        this.setEl('cmi.core.session_time', NO_TIME);
      }
    }
    return isStored;
  }

  private save(tracks: AddonModScormTrack[]): boolean {
    return this.store.saveTracksSync(this.scoId, this.attempt, tracks, this.scorm, this.offline, this.values);
  }

  private finalStatus(): Value {
    const mastery = this.getEl('cmi.student_data.mastery_score');
    const score = this.getEl('cmi.core.score.raw');
    // 0 is a score too.
    if (this.getEl('cmi.core.credit') === 'credit' && this.mode === MODE_NORMAL && mastery !== '' && score !== '') {
      // Compared as numbers, so 100 beats 80. This replaces any status the SCO has set itself.
      return Number(score) >= Number(mastery) ? 'passed' : 'failed';
    }
    const status = this.getEl('cmi.core.lesson_status');
    // Without a score to judge by, a status from the SCO or an earlier session stands.
    if (status !== 'not attempted') {
      return status;
    }
    return this.mode === MODE_BROWSE ? 'browsed' : 'completed';
  }

  /** What has changed since it was stored last. `remember` notes that this was stored. */
  private collectData(): { tracks: AddonModScormTrack[]; remember: () => void } {
    const { elements, values } = this.sco;
    const changed: { definition: AddonModScormElement; value: Value }[] = [];
    const tracks: AddonModScormTrack[] = [];
    for (const [name, value] of values) {
      // The time of this session is sent as a part of the total.
      if (!name.startsWith('cmi') || name === 'cmi.core.session_time') {
        continue;
      }
      let definition = elements.get(name);
      const template = definition ? undefined : this.find(name);
      if (template) {
        // Each member of an array remembers its own last value.
        definition = { ...template };
        // Kept under the real name, so the next collection finds what was stored last for this
        // member.
        elements.set(name, definition);
      }
      // The default value doubles as the last stored one. The comparison is strict, so the number
      // 80 differs from the text "80" and is sent.
      if (definition && definition.mod !== 'r' && definition.defaultvalue !== value) {
        tracks.push({ element: name.replace(CMI_INDEX, '_$1.'), value });
        changed.push({ definition, value });
      }
    }
    return {
      tracks,
      // Notes the values as they were collected, which are the ones that were saved.
      remember: () => changed.forEach(({ definition, value }) => (definition.defaultvalue = value)),
    };
  }

  private totalTime(): AddonModScormTrack {
    const value = addTime(this.getEl('cmi.core.total_time'), this.getEl('cmi.core.session_time'));
    return { element: 'cmi.core.total_time', value };
  }

  private triggerEvent(name: string): void {
    const payload = { scormId: this.scorm.id, scoId: this.scoId, attempt: this.attempt };
    this.events.trigger(name, payload, this.siteId);
  }
}

function templateOf(name: string): string {
  // cmi.objectives.2.id becomes cmi.objectives.n.id. A name without an index comes back unchanged,
  // by which callers recognize members of arrays.
  return name.replace(CMI_INDEX, '.n.');
}

/** Counts a member that was stored earlier, in whatever order they come. */
function countMember(values: Map<string, Value>, name: string): void {
  // The inner arrays of an interaction are tried first, so cmi.interactions.0.objectives.1.id
  // raises the count of its objectives.
  const [, counter, index] =
    /^(cmi\.interactions\.\d+\.(?:objectives|correct_responses))\.(\d+)\./.exec(name) ??
    /^(cmi\.(?:evaluation\.comments|objectives|interactions))\.(\d+)\./.exec(name) ??
    [];
  if (counter) {
    const count = Number(values.get(`${counter}._count`) ?? 0);
    // Index 3 makes the count 4, and a later index 1 leaves it at that.
    values.set(`${counter}._count`, Math.max(count, Number(index) + 1));
  }
}

/** Adds two times such as "0012:30:05.5". What is no time counts as none. */
export function addTime(first: Value, second: Value): string {
  // Whole hundredths avoid the rounding errors of fractions of seconds.
  const hundredths = hundredthsOf(first) + hundredthsOf(second);
  const seconds = Math.floor(hundredths / 100);
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  const rest = hundredths % 100;
  // The fraction is left out when it is zero, and hours above 99 just take more digits.
  return parts.map(twoDigits).join(':') + (rest ? `.${twoDigits(rest)}` : '');
}

function hundredthsOf(time: Value): number {
  // Takes up to two digits of the fraction. A ".5" is padded to 50 hundredths, so 00:01:00.5 gives
  // 6050.
  const [, hours, minutes, seconds, fraction = ''] = /^(\d+):(\d+):(\d+)(?:\.(\d{1,2}))?/.exec(String(time)) ?? [];
  return hours === undefined
    ? 0
    : ((Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds)) * 100 + Number(fraction.padEnd(2, '0'));
}

function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}
