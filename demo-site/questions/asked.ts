/*
 * Carries one question of an attempt from the first view to its mark. Posted fields come in
 * through `save`, which only sets them aside, or `process`, which makes them the answer and may
 * submit it; `finish` settles the state and the fraction, and `html` draws whatever the object
 * then holds. What depends on the type of question is left to its `Kind`, and files, drafts and
 * numbering to the `Attempt` around it. Once `isFinished` holds, `save`, `process` and `finish`
 * change nothing.
 */
import { SiteError } from '../errors.ts';
import { gapselect, match, multianswer, multichoice } from './chosen.ts';
import { ddimageortext, ddmarker, ddwtos } from './dragged.ts';
import type { Kind } from './kind.ts';
import { tag } from './page.ts';
import type { Response, Showing } from './page.ts';
import type { QuestionPicture, QuestionPlan } from './plan.ts';
import { boat, calculated, description, essay, shortanswer, soundwave } from './written.ts';

/**
 * Types that work alike share one kind, such as `truefalse` and `multichoice`. The cast hides
 * which plan each kind expects, so a wrong entry here would not be caught by the compiler.
 */
const kinds = {
  boat,
  calculated,
  calculatedmulti: multichoice,
  calculatedsimple: calculated,
  ddimageortext,
  ddmarker,
  ddwtos,
  description,
  essay,
  gapselect,
  match,
  multianswer,
  multichoice,
  numerical: calculated,
  randomsamatch: match,
  shortanswer,
  soundwave,
  truefalse: multichoice,
} as Readonly<Record<QuestionPlan['type'], Kind<QuestionPlan>>>;

/** What may be seen of finished questions. */
export interface ReviewOptions {
  readonly marks: boolean;
  /**
   * Also decides whether the kinds may mark parts as right or wrong, since `html` works it into
   * `graded`.
   */
  readonly feedback: boolean;
}

export interface Recording {
  /** The address of the site. */
  readonly root: string;
  /** The page of the attempt on which a slot stands. */
  page(slot: number): number;
  /** After the attempt; everything by default. */
  readonly review?: ReviewOptions;
}

/** The attempt around a question. It takes care of files. */
export interface Attempt {
  /**
   * Goes into each field name, so it must be the same when a form is drawn and when it comes back.
   */
  readonly id: number;
  /** Items that only inform have none. */
  numberOf(slot: number): number | undefined;
  address(picture: QuestionPicture, root: string): string;
  /** A draft with the files that the answer has, for the form that changes them. */
  openDraft(question: AskedQuestion, area: 'attachments' | 'answer'): number;
  /** The answer with what lies in its draft in place of the draft's number. */
  keepFiles(question: AskedQuestion, response: Response, step: 'saved' | 'response'): Response;
}

/** How often "interactive" questions can be tried, and what each try costs. */
const TRIES = 3;
const PENALTY = 1 / 3;

const CERTAINTIES = [
  ['1', 'Not very (less than 67%)'],
  ['2', 'Fairly (more than 67%)'],
  ['3', 'Very (more than 80%)'],
] as const;

/** What right and wrong answers bring by certainty. */
const BY_CERTAINTY: Readonly<Record<string, readonly [right: number, wrong: number]>> = {
  1: [1, 0],
  2: [2, -2],
  3: [3, -6],
};

const STATUS: Readonly<Record<string, string>> = {
  todo: 'Not yet answered',
  invalid: 'Incomplete answer',
  complete: 'Answer saved',
  finished: 'Finished',
  needsgrading: 'Complete',
  gaveup: 'Not answered',
  gradedright: 'Correct',
  gradedpartial: 'Partially correct',
  gradedwrong: 'Incorrect',
};

/** One question of one attempt, and what became of it. */
export class AskedQuestion {
  readonly kind: Kind<QuestionPlan>;
  readonly behaviour: string;
  response: Response = {};
  /** Kept by itself while the person writes: shown again, but only an answer once the attempt ends. */
  saved?: Response;
  /**
   * Goes into the form as the sequence check. It rises with steps that change the question, but
   * not with `save`.
   */
  check = 1;
  state = 'todo';
  /**
   * Share of the full mark, null while there is no grade. By certainty it can leave the range from
   * 0 to 1: from -6 up to 3.
   */
  fraction: number | null = null;
  certainty = '';
  /**
   * Counts complete submissions only.
   */
  tries = 0;
  /** Between two tries. */
  waits = false;
  seen = false;
  comment = '';
  readonly slot: number;
  readonly plan: QuestionPlan;
  private readonly usage: Attempt;

  constructor(usage: Attempt, slot: number, plan: QuestionPlan, preferred: string) {
    this.usage = usage;
    this.slot = slot;
    this.plan = plan;
    this.kind = kinds[plan.type];
    // Two types fix their own behaviour whatever the attempt prefers. Elsewhere behaviours are
    // mostly told apart by how they begin, so variants with a longer name follow the same path.
    this.behaviour =
      plan.type === 'description' ? 'informationitem' : plan.type === 'essay' ? 'manualgraded' : preferred;
  }

  /**
   * Attempt 7 and slot 3 give `q7:3_`. The underscore at the end keeps slot 1 from claiming the
   * fields of slot 12.
   */
  get prefix(): string {
    return `q${this.usage.id}:${this.slot}_`;
  }

  get isFinished(): boolean {
    return /^(graded|gaveup|needsgrading|finished)/.test(this.state);
  }

  get mark(): number | null {
    return this.fraction === null ? null : this.fraction * (this.plan.mark ?? 1);
  }

  private get asksCertainty(): boolean {
    return this.behaviour.endsWith('cbm');
  }

  /** The answer among what was sent; fields of the question that no page has are refused. */
  private read(data: ReadonlyMap<string, string>): Response {
    const fields = this.kind.fields(this.plan);
    // Fields that travel with the answer without being part of it; they are passed over here
    // instead of refused.
    const own = ['-submit', '-tryagain', '-seen', '-certainty', ':sequencecheck', ':flagged'];
    const response: Record<string, string> = {};
    for (const [name, value] of data) {
      // One form may carry several questions, so fields with another prefix are skipped without an
      // error.
      if (!name.startsWith(this.prefix)) continue;
      const field = name.slice(this.prefix.length);
      if (fields.includes(field)) response[field] = value;
      else if (!own.includes(field)) throw new SiteError('invalidparameter', `The question has no field "${name}"`);
    }
    return response;
  }

  /**
   * Replaces the earlier saved answer as a whole, but keeps the old certainty if none was sent.
   * Nothing is graded.
   */
  save(data: ReadonlyMap<string, string>): void {
    if (this.isFinished || this.waits) return;
    this.saved = this.usage.keepFiles(this, this.read(data), 'saved');
    this.certainty = data.get(`${this.prefix}-certainty`) ?? this.certainty;
  }

  /**
   * Between two tries only `-tryagain` has an effect, and an answer sent along with it is dropped.
   * Otherwise the new answer is stored before `submit`, which grades what is stored.
   */
  process(data: ReadonlyMap<string, string>): void {
    if (this.isFinished) return;
    if (this.waits) {
      if (data.has(`${this.prefix}-tryagain`)) {
        this.waits = false;
        this.check++;
      }
      return;
    }
    if (data.has(`${this.prefix}-seen`) && !this.seen) {
      this.seen = true;
      this.state = 'complete';
      this.check++;
    }
    const response = this.usage.keepFiles(this, this.read(data), 'response');
    const certainty = data.get(`${this.prefix}-certainty`) ?? '';
    // Left in place, an older saved answer would be shown by `html` and graded by `finish` instead
    // of this one.
    this.saved = undefined;
    // An answer sent again unchanged neither raises `check` nor resets the state. The comparison
    // is of JSON text, so the order of the fields matters too.
    if (JSON.stringify([response, certainty]) !== JSON.stringify([this.response, this.certainty])) {
      this.answer(response, certainty);
      this.check++;
    }
    if (data.has(`${this.prefix}-submit`)) this.submit();
  }

  private answer(response: Response, certainty: string): void {
    this.response = response;
    this.certainty = certainty;
    // A description has nothing to complete; its state comes from having been seen.
    if (this.plan.type !== 'description') {
      this.state = this.kind.isComplete(this.plan, response) ? 'complete' : 'todo';
    }
  }

  /**
   * Behaviours that match none of the branches only have the try counted here and are graded by
   * `finish`.
   */
  private submit(): void {
    this.check++;
    if (!this.kind.isComplete(this.plan, this.response)) {
      this.state = 'invalid';
      return;
    }
    this.tries++;
    const fraction = this.kind.grade(this.plan, this.response) ?? 0;
    if (this.behaviour.startsWith('immediate')) {
      this.finish();
    } else if (this.behaviour.startsWith('interactive')) {
      // A full score or the third try ends the question; otherwise it closes until `-tryagain`
      // arrives.
      if (fraction === 1 || this.tries === TRIES) this.finish();
      else this.waits = true;
    } else if (this.behaviour.startsWith('adaptive')) {
      // Each earlier try costs a third, under plain `adaptive` only: right at the second try
      // stores 1 - 1/3 = 0.67. The best result so far is kept, so a worse try takes nothing away.
      const penalty = this.behaviour === 'adaptive' ? PENALTY * (this.tries - 1) : 0;
      this.fraction = Math.max(this.fraction ?? 0, fraction - penalty);
    }
  }

  finish(): void {
    if (this.isFinished) return;
    // What was only saved becomes the answer now, before grading. Its certainty was already stored
    // by `save`.
    if (this.saved) this.answer(this.usage.keepFiles(this, this.saved, 'response'), this.certainty);
    this.saved = undefined;
    this.waits = false;
    this.check++;
    if (this.plan.type === 'description') {
      this.state = 'finished';
      return;
    }
    const { plan, response } = this;
    const fraction = this.kind.grade(plan, response);
    // An incomplete answer that still earns something counts as answered.
    const isAnswered = this.kind.isComplete(plan, response) || !!fraction;
    if (!isAnswered) {
      this.state = 'gaveup';
      this.fraction = 0;
    } else if (fraction === null) {
      this.state = 'needsgrading';
    } else {
      this.state = fraction >= 1 ? 'gradedright' : fraction > 0 ? 'gradedpartial' : 'gradedwrong';
      // The first try is free: right at the third costs 2/3 and leaves 1/3. `Math.max` covers a
      // question that ends without any submission.
      const cost = this.behaviour.startsWith('interactive') ? PENALTY * Math.max(0, this.tries - 1) : 0;
      // Without a stated certainty the lowest applies.
      const [right, wrong] = BY_CERTAINTY[this.certainty || '1'];
      // By certainty there is no partial credit: half right at certainty 3 brings -6.
      const earned = this.asksCertainty ? (fraction >= 1 ? right : wrong) : Math.max(0, fraction - cost);
      this.fraction = this.behaviour.startsWith('adaptive') ? Math.max(this.fraction ?? 0, earned) : earned;
    }
  }

  /** A teacher decides, and may say why. */
  grade(mark: number, comment = ''): void {
    // `mark` is in points of the plan: 3 out of 4 gives 0.75 and the state `mangrpartial`.
    this.fraction = mark / (this.plan.mark ?? 1);
    this.state = `mangr${this.fraction >= 1 ? 'right' : this.fraction > 0 ? 'partial' : 'wrong'}`;
    this.comment = comment;
  }

  html({ root, review = { marks: true, feedback: true } }: Recording): string {
    const { plan, usage, slot } = this;
    const closed = this.isFinished || this.state.startsWith('mangr') || this.waits;
    // Adaptive questions show feedback after a try while their fields stay open.
    const wasTried = this.behaviour.startsWith('adaptive') && this.tries > 0;
    const graded = (closed || wasTried) && review.feedback;
    // A saved answer is shown first, so people find what they last wrote.
    const response = this.saved ?? this.response;
    const showing: Showing = {
      usage: usage.id,
      slot,
      response,
      closed,
      graded: graded && plan.type !== 'essay',
      name: (field) => this.prefix + field,
      address: (file) => usage.address(file, root),
      draft: (area) => usage.openDraft(this, area),
    };
    // The lookahead leaves each `<script>` at the start of its piece, so the scripts can follow
    // the question's closing tag.
    const [inside, ...scripts] = this.kind.html(plan, showing).split(/(?=<script>)/);
    const check = tag('input', { type: 'hidden', name: `${this.prefix}:sequencecheck`, value: this.check });
    const outcome = this.outcome(graded);
    const max = (plan.mark ?? 1).toFixed(2);
    const isGraded = this.fraction !== null && this.isFinished && review.marks;
    const heading =
      plan.type === 'description'
        ? '<h3 class="no">Information</h3>'
        : `<h3 class="no">Question ${usage.numberOf(slot)}</h3><div class="state">${this.status}</div><div class="grade">${
            isGraded ? `Mark ${this.mark!.toFixed(2)} out of ${max}` : `Marked out of ${max}`
          }</div>`;
    const flag = `<div class="questionflag"><input type="checkbox" name="${this.prefix}:flagged" value="1"></div>`;
    return `<div id="question-${usage.id}-${slot}" class="que ${plan.type} ${this.behaviour} ${this.state}">
<div class="info">${heading}${flag}</div>
<div class="content"><div class="formulation"><h4 class="accesshide">Question text</h4>${check}${inside}
${this.state === 'invalid' ? '<div class="validationerror">Please answer all parts of the question.</div>' : ''}${this.controls(closed)}</div>
${outcome}${this.comment ? `<div class="comment"><h4 class="accesshide">Comment</h4>${this.comment}</div>` : ''}</div></div>${scripts.join('')}`;
  }

  private controls(closed: boolean): string {
    const parts: string[] = [];
    // Once `process` has noted the view, the field is no longer sent.
    if (this.plan.type === 'description' && !this.seen) {
      parts.push(tag('input', { type: 'hidden', name: `${this.prefix}-seen`, value: 1 }));
    }
    if (this.asksCertainty && this.plan.type !== 'description') {
      const levels = CERTAINTIES.map(([value, text]) => {
        const id = `${this.prefix}-certainty${value}`;
        const radio = tag('input', {
          type: 'radio',
          name: `${this.prefix}-certainty`,
          id,
          value,
          checked: this.certainty === value,
          disabled: closed,
        });
        return `<label for="${id}">${radio} ${text}</label>`;
      });
      parts.push(`<div class="certaintychoices">Certainty: ${levels.join(' ')}</div>`);
    }
    if (/^(immediate|interactive|adaptive)/.test(this.behaviour)) {
      // Newer sites use buttons with a label of their own.
      parts.push(
        this.behaviour.startsWith('interactive')
          ? `${tag('button', { type: 'submit', name: `${this.prefix}-submit`, value: 1, disabled: closed })}Check</button>`
          : tag('input', { type: 'submit', name: `${this.prefix}-submit`, value: 'Check', disabled: closed }),
      );
    }
    return parts.length ? `<div class="im-controls">${parts.join('')}</div>` : '';
  }

  private outcome(graded: boolean): string {
    if (!graded || this.plan.type === 'description') return '';
    // During a wait the plan's own feedback is held back, and only the call to try again appears.
    const words = this.waits ? 'Not quite. Try again.' : (this.plan.feedback ?? `${this.status}.`);
    const again = tag('input', { type: 'submit', name: `${this.prefix}-tryagain`, value: 'Try again' });
    return `<div class="outcome"><h4 class="accesshide">Feedback</h4><div class="feedback"><p>${words}</p>${this.waits ? again : ''}</div></div>`;
  }

  /**
   * The wait comes first because `state` does not show it: after one wrong try, 3 - 1 = 2 remain.
   * States set by a teacher borrow the texts of the `graded` ones, so `mangrright` reads
   * "Correct".
   */
  get status(): string {
    return this.waits
      ? `Tries remaining: ${TRIES - this.tries}`
      : (STATUS[this.state.replace('mangr', 'graded')] ?? '');
  }
}
