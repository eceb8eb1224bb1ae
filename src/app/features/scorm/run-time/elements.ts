// The elements of the SCORM 1.2 data model: what each of them starts with, and who may do what with it.

export interface AddonModScormElement {
  /** With what it starts. Later the value that was stored last. */
  defaultvalue?: string | number;
  /**
   * The type asks for nothing but test, so a regular expression and the object that textUpTo makes
   * both fit. Elements made by keyword and readOnly have no format, as nothing may be written to
   * them.
   */
  format?: Pick<RegExp, 'test'>;
  /** The least and the most that may be written. */
  range?: readonly [least: number, most: number];
  /**
   * "r" comes from keyword and readOnly, "w" from writeOnly and "rw" from writable, and each of
   * them sets the error codes that go with it.
   */
  mod: 'r' | 'w' | 'rw';
  /**
   * Only writeOnly sets this; elements of the other modes can be read.
   */
  readerror?: string;
  writeerror: string;
}

/** An index in the name of an array member, as SCOs ("objectives.0.id") or sites ("objectives_0.id") write it. */
export const CMI_INDEX = /[._](\d+)./g;

/** Long texts are saved again and again: a pattern would go through each letter. */
const textUpTo = (length: number): Pick<RegExp, 'test'> => ({ test: (text) => text.length <= length });

/**
 * The limit is inclusive: 255 characters pass, 256 do not. An empty text passes too.
 */
const CMI_STRING_256 = textUpTo(255);
const CMI_STRING_4096 = textUpTo(4096);
const CMI_TIME = /^([0-2]{1}[0-9]{1}):([0-5]{1}[0-9]{1}):([0-5]{1}[0-9]{1})(.[0-9]{1,2})?$/;
/**
 * Hours take two to four digits, so "00:10:00" and "0100:00:00" both fit, while "1:00:00" does
 * not.
 */
const CMI_TIMESPAN = /^([0-9]{2,4}):([0-9]{2}):([0-9]{2})(.[0-9]{1,2})?$/;
/**
 * At least one digit is needed, so an empty text fails. The pattern sets no limit to the number;
 * the range beside it in the element does.
 */
const CMI_SINTEGER = /^-?([0-9]+)$/;
/**
 * Both parts are optional, so an empty text passes, which lets a SCO clear a score.
 */
const CMI_DECIMAL = /^-?([0-9]{0,3})(.[0-9]*)?$/;
/**
 * From "!" to "~" are the printable ASCII characters without the space, so "part 1" fails and
 * "part_1" passes. Empty is accepted.
 */
const CMI_IDENTIFIER = /^[!-~]{0,255}$/;
const CMI_FEEDBACK = CMI_STRING_256;
const CMI_STATUS = /^passed$|^completed$|^failed$|^incomplete$|^browsed$/;
/**
 * Objectives may also be set to "not attempted"; for the lesson status of the SCO itself
 * CMI_STATUS leaves that word out.
 */
const CMI_STATUS_2 = /^passed$|^completed$|^failed$|^incomplete$|^browsed$|^not attempted$/;
/**
 * The last alternative accepts the empty text, which is a valid way to leave and not a lack of a
 * value.
 */
const CMI_EXIT = /^time-out$|^suspend$|^logout$|^$/;
const CMI_TYPE = /^true-false$|^choice$|^fill-in$|^matching$|^performance$|^sequencing$|^likert$|^numeric$/;
const CMI_RESULT = /^correct$|^wrong$|^unanticipated$|^neutral$|^([0-9]{0,3})?(.[0-9]*)?$/;
/**
 * The empty text that nav.event starts with does not match: a SCO can write one of the two words,
 * but cannot write the start value back.
 */
const NAV_EVENT = /^previous$|^continue$/;

/**
 * These lists are the values of the "_children" elements, names joined by commas without spaces.
 * An element added to makeElements belongs in the list of its parent as well, or a SCO that asks
 * for the children will not learn of it.
 */
const CMI_CHILDREN = 'core,suspend_data,launch_data,comments,objectives,student_data,student_preference,interactions';
const CORE_CHILDREN =
  'student_id,student_name,lesson_location,credit,lesson_status,entry,score,total_time,lesson_mode,exit,session_time';
export const SCORE_CHILDREN = 'raw,min,max';
const COMMENTS_CHILDREN = 'content,location,time';
const OBJECTIVES_CHILDREN = 'id,score,status';
const STUDENT_DATA_CHILDREN = 'mastery_score,max_time_allowed,time_limit_action';
const STUDENT_PREFERENCE_CHILDREN = 'audio,language,speed,text';
const INTERACTIONS_CHILDREN = 'id,objectives,time,type,correct_responses,weighting,student_response,result,latency';

/**
 * The const assertion keeps this a pair of fixed length; a plain array of numbers would not fit
 * the type of range.
 */
const SCORE_RANGE = [0, 100] as const;
const AUDIO_RANGE = [-1, 100] as const;
const SPEED_RANGE = [-100, 100] as const;
const WEIGHTING_RANGE = [-100, 100] as const;
const TEXT_RANGE = [-1, 1] as const;

/**
 * What differs between elements that can be written. Mode and error codes are left out, so a rule
 * cannot override what the makers below set.
 */
type Rule = Pick<AddonModScormElement, 'format' | 'range'>;

/**
 * Fixed words of the data model differ from read-only values just in the code that a write gets:
 * 402 here, 403 for readOnly.
 */
const keyword = (defaultvalue?: string): AddonModScormElement => ({ defaultvalue, mod: 'r', writeerror: '402' });
const readOnly = (defaultvalue?: string | number): AddonModScormElement => ({
  defaultvalue,
  mod: 'r',
  writeerror: '403',
});
/**
 * The mode allows writing, so 405 stands for a value that does not fit the rule, not for a ban on
 * writing.
 */
const writable = (defaultvalue: string | number | undefined, rule: Rule): AddonModScormElement => ({
  defaultvalue,
  ...rule,
  mod: 'rw',
  writeerror: '405',
});
/**
 * The one maker that sets a code for reading: asking for such an element gives 404.
 */
const writeOnly = (defaultvalue: string | number | undefined, rule: Rule): AddonModScormElement => ({
  defaultvalue,
  ...rule,
  mod: 'w',
  readerror: '404',
  writeerror: '405',
});

/** The elements of one SCO, by their names; ".n." stands for an index. */
export function makeElements(defaults: ReadonlyMap<string, string | number>): Map<string, AddonModScormElement> {
  // Gives undefined for a name that the defaults lack; the element is still made, just without a
  // start value.
  const own = (name: string): string | number | undefined => defaults.get(name);
  // One rule serves the raw, least and greatest score, of the SCO and of its objectives. The
  // makers spread it into a new object, so the elements do not share more than the pattern and the
  // range.
  const score: Rule = { format: CMI_DECIMAL, range: SCORE_RANGE };
  const elements: Record<string, AddonModScormElement> = {
    'cmi._children': keyword(CMI_CHILDREN),
    'cmi._version': keyword('3.4'),
    'cmi.core._children': keyword(CORE_CHILDREN),
    'cmi.core.student_id': readOnly(own('cmi.core.student_id')),
    'cmi.core.student_name': readOnly(own('cmi.core.student_name')),
    'cmi.core.lesson_location': writable(own('cmi.core.lesson_location'), { format: CMI_STRING_256 }),
    'cmi.core.credit': readOnly(own('cmi.core.credit')),
    'cmi.core.lesson_status': writable(own('cmi.core.lesson_status'), { format: CMI_STATUS }),
    'cmi.core.entry': readOnly(own('cmi.core.entry')),
    'cmi.core.score._children': keyword(SCORE_CHILDREN),
    'cmi.core.score.raw': writable(own('cmi.core.score.raw'), score),
    'cmi.core.score.max': writable(own('cmi.core.score.max'), score),
    'cmi.core.score.min': writable(own('cmi.core.score.min'), score),
    'cmi.core.total_time': readOnly(own('cmi.core.total_time')),
    'cmi.core.lesson_mode': readOnly(own('cmi.core.lesson_mode')),
    'cmi.core.exit': writeOnly(own('cmi.core.exit'), { format: CMI_EXIT }),
    'cmi.core.session_time': writeOnly('00:00:00', { format: CMI_TIMESPAN }),
    'cmi.suspend_data': writable(own('cmi.suspend_data'), { format: CMI_STRING_4096 }),
    'cmi.launch_data': readOnly(own('cmi.launch_data')),
    'cmi.comments': writable(own('cmi.comments'), { format: CMI_STRING_4096 }),
    'cmi.evaluation.comments._count': keyword('0'),
    'cmi.evaluation.comments._children': keyword(COMMENTS_CHILDREN),
    'cmi.evaluation.comments.n.content': writable('', { format: CMI_STRING_256 }),
    'cmi.evaluation.comments.n.location': writable('', { format: CMI_STRING_256 }),
    'cmi.evaluation.comments.n.time': writable('', { format: CMI_TIME }),
    'cmi.comments_from_lms': readOnly(),
    'cmi.objectives._children': keyword(OBJECTIVES_CHILDREN),
    'cmi.objectives._count': keyword('0'),
    'cmi.objectives.n.id': writable(undefined, { format: CMI_IDENTIFIER }),
    'cmi.objectives.n.score._children': keyword(),
    'cmi.objectives.n.score.raw': writable('', score),
    'cmi.objectives.n.score.min': writable('', score),
    'cmi.objectives.n.score.max': writable('', score),
    'cmi.objectives.n.status': writable(undefined, { format: CMI_STATUS_2 }),
    'cmi.student_data._children': keyword(STUDENT_DATA_CHILDREN),
    'cmi.student_data.mastery_score': readOnly(own('cmi.student_data.mastery_score')),
    'cmi.student_data.max_time_allowed': readOnly(own('cmi.student_data.max_time_allowed')),
    'cmi.student_data.time_limit_action': readOnly(own('cmi.student_data.time_limit_action')),
    'cmi.student_preference._children': keyword(STUDENT_PREFERENCE_CHILDREN),
    'cmi.student_preference.audio': writable(own('cmi.student_preference.audio'), {
      format: CMI_SINTEGER,
      range: AUDIO_RANGE,
    }),
    'cmi.student_preference.language': writable(own('cmi.student_preference.language'), { format: CMI_STRING_256 }),
    'cmi.student_preference.speed': writable(own('cmi.student_preference.speed'), {
      format: CMI_SINTEGER,
      range: SPEED_RANGE,
    }),
    'cmi.student_preference.text': writable(own('cmi.student_preference.text'), {
      format: CMI_SINTEGER,
      range: TEXT_RANGE,
    }),
    'cmi.interactions._children': keyword(INTERACTIONS_CHILDREN),
    'cmi.interactions._count': keyword('0'),
    'cmi.interactions.n.id': writeOnly(undefined, { format: CMI_IDENTIFIER }),
    'cmi.interactions.n.objectives._count': keyword('0'),
    'cmi.interactions.n.objectives.n.id': writeOnly(undefined, { format: CMI_IDENTIFIER }),
    'cmi.interactions.n.time': writeOnly(undefined, { format: CMI_TIME }),
    'cmi.interactions.n.type': writeOnly(undefined, { format: CMI_TYPE }),
    'cmi.interactions.n.correct_responses._count': keyword('0'),
    'cmi.interactions.n.correct_responses.n.pattern': writeOnly(undefined, { format: CMI_FEEDBACK }),
    'cmi.interactions.n.weighting': writeOnly(undefined, { format: CMI_DECIMAL, range: WEIGHTING_RANGE }),
    'cmi.interactions.n.student_response': writeOnly(undefined, { format: CMI_FEEDBACK }),
    'cmi.interactions.n.result': writeOnly(undefined, { format: CMI_RESULT }),
    'cmi.interactions.n.latency': writeOnly(undefined, { format: CMI_TIMESPAN }),
    'nav.event': writeOnly('', { format: NAV_EVENT }),
  };
  // Each call builds new elements. That matters because defaultvalue is overwritten with what was
  // stored last: shared elements would carry the values of one SCO into the next.
  return new Map(Object.entries(elements));
}
