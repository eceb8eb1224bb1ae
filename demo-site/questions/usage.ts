/*
 * Holds the questions of one attempt, hands them the fields sent by a page, and turns them into
 * records. Incoming pairs become a map, from which each question picks its own by prefix; `save`
 * and `process` differ in how they treat a sequence check that is out of date. The usage passes
 * itself to its questions as their `Attempt`, and through it pictures, drafts and attachments get
 * stored in the world's files. Slots count from 1 throughout, the array behind them from 0.
 */
import { SiteError } from '../errors.ts';
import { fileRecord, fileUrl } from '../files.ts';
import type { FileArea, StoredFile } from '../files.ts';
import type { Person } from '../school/people.ts';
import { picture } from '../school/samples.ts';
import { context, SYSTEM_CONTEXT } from '../school/school.ts';
import type { World } from '../world.ts';
import { AskedQuestion } from './asked.ts';
import type { Attempt, Recording } from './asked.ts';
import type { Response } from './page.ts';
import type { QuestionPicture, QuestionPlan } from './plan.ts';

export type { Recording, ReviewOptions } from './asked.ts';

export interface Pair {
  /**
   * The full name of a field, such as "q7:1_answer" or "q7:1_:sequencecheck".
   */
  readonly name: string;
  readonly value: string;
}

/** The questions of one attempt: what was answered, and how it counts. */
export class QuestionUsage implements Attempt {
  readonly id: number;
  private readonly world: World;
  private readonly person: Person;
  private readonly questions: readonly AskedQuestion[];

  /** @param plans The question of slot 1, of slot 2 ... */
  constructor(world: World, person: Person, id: number, plans: readonly QuestionPlan[], behaviour: string) {
    this.world = world;
    this.person = person;
    this.id = id;
    // The questions receive `this` while it is still being built, so world, person and id are set
    // before them.
    this.questions = plans.map((plan, index) => new AskedQuestion(this, index + 1, plan, behaviour));
  }

  question(slot: number): AskedQuestion {
    return this.questions[slot - 1];
  }

  /**
   * Descriptions have no number and don't use one up. With a question, a description and a
   * question, the slots get 1, undefined and 2.
   */
  numberOf(slot: number): number | undefined {
    const isCounted = ({ plan }: AskedQuestion) => plan.type !== 'description';
    return isCounted(this.question(slot)) ? this.questions.slice(0, slot).filter(isCounted).length : undefined;
  }

  /** The records of some slots, as the functions of the site answer them. */
  records(slots: readonly number[], recording: Recording) {
    return slots.map((slot) => {
      const question = this.question(slot);
      const { plan, state, status, check } = question;
      const html = question.html(recording);
      return {
        slot,
        type: plan.type,
        page: recording.page(slot),
        html,
        responsefileareas: this.areasOf(question).map(([area, place]) => ({
          area,
          files: this.world.files.list(place).map((file) => fileRecord(recording.root, file)),
        })),
        sequencecheck: check,
        lastactiontime: this.world.now(),
        hasautosavedstep: !!question.saved,
        flagged: false,
        number: this.numberOf(slot),
        state,
        status,
        blockedbyprevious: false,
        maxmark: plan.mark ?? 1,
        settings: plan.type === 'essay' ? settingsOf(plan) : null,
      };
    });
  }

  /** Kept by itself while the person writes. What was answered to an older state is passed over. */
  save(data: readonly Pair[]): void {
    const fields = asMap(data);
    for (const question of this.questions) {
      // A question that wasn't sent has no check among the fields, so it is passed over in the
      // same way.
      if (fields.get(`${question.prefix}:sequencecheck`) === String(question.check)) question.save(fields);
    }
  }

  /** Takes the answers of a page. One that was given to an older state of its question stops them all. */
  process(data: readonly Pair[]): void {
    const fields = asMap(data);
    // Only questions whose check was sent take part, so a page may send some of the slots.
    const sent = this.questions.filter(({ prefix }) => fields.has(`${prefix}:sequencecheck`));
    // This comparison runs over all questions before the first is processed. Checking them one by
    // one would leave some answers taken when a later one is refused.
    if (sent.some(({ prefix, check }) => fields.get(`${prefix}:sequencecheck`) !== String(check))) {
      throw new SiteError(
        'submissionoutofsequencefriendlymessage',
        'You have entered data outside the normal sequence. This can occur if you use your browser’s Back or Forward buttons.',
      );
    }
    sent.forEach((question) => question.process(fields));
  }

  finish(): void {
    this.questions.forEach((question) => question.finish());
  }

  /** The sum of all marks; null while something waits for a teacher. */
  mark(): number | null {
    const counted = this.questions.filter(({ plan }) => plan.type !== 'description');
    // One null makes the whole sum null, which is why no null can reach the addition. Without
    // counted questions the sum is 0.
    return counted.some(({ mark }) => mark === null) ? null : counted.reduce((sum, { mark }) => sum + mark!, 0);
  }

  // Files

  address({ name, seed, width, height }: QuestionPicture, root: string): string {
    const area = { contextId: SYSTEM_CONTEXT, component: 'question', area: 'questiontext', itemId: 1 };
    // Pictures share one area and are found again by name alone, so each is drawn once. Two
    // different pictures must not have the same name: the second would get the address of the
    // first.
    const known = this.world.files.list(area).find((file) => file.name === name);
    return fileUrl(root, known ?? this.world.files.add(area, picture(name, seed, '/', width, height)));
  }

  /**
   * Every call opens another draft and copies the kept files into it, so changes there leave the
   * originals alone until `keepFiles` adopts them. For "answer" the draft starts empty, as
   * `areasOf` knows only attachments.
   */
  openDraft(question: AskedQuestion, area: 'attachments' | 'answer'): number {
    const itemId = this.world.newDraft();
    const draft: FileArea = { contextId: context.person(this.person.id), component: 'user', area: 'draft', itemId };
    for (const file of this.filesOf(question, area)) this.world.files.add(draft, file, file.changed, file);
    return itemId;
  }

  keepFiles(question: AskedQuestion, response: Response, step: 'saved' | 'response'): Response {
    const draft = response.attachments;
    // Only a value made of digits is the number of a draft. Anything else goes back unchanged.
    if (!draft || !/^\d+$/.test(draft)) return response;
    const place = this.placeOf(question, step);
    const files = this.world.files.adoptDraft(this.person, Number(draft), place);
    const { attachments: _, ...rest } = response;
    // The draft's number gives way to a readable list such as "map.pdf (2048)". The size makes a
    // changed file of the same name show up as a different answer, unless its length is equal.
    // Without files the field is dropped.
    const names = files.map(({ name, content }) => `${name} (${content().size})`).join(', ');
    return names ? { ...rest, attachments: names } : rest;
  }

  private filesOf(question: AskedQuestion, area: string): StoredFile[] {
    const found = this.areasOf(question).find(([name]) => name === area);
    return found ? this.world.files.list(found[1]) : [];
  }

  private areasOf(question: AskedQuestion): [name: string, place: FileArea][] {
    if (question.plan.type !== 'essay') return [];
    // Files saved while writing come before those of the last response, as long as a saved step
    // exists.
    return [['attachments', this.placeOf(question, question.saved ? 'saved' : 'response')]];
  }

  private placeOf({ slot }: AskedQuestion, step: 'saved' | 'response'): FileArea {
    const contextId = context.person(this.person.id);
    // The step is part of the area's name, so saving by itself doesn't touch the files of a
    // response. Usage 7 and slot 3 give item 703; the numbers stay unique up to 100 slots, since
    // slot 101 would be 801, slot 1 of usage 8.
    return { contextId, component: 'question', area: `${step}_attachments`, itemId: this.id * 100 + slot };
  }
}

function asMap(data: readonly Pair[]): ReadonlyMap<string, string> {
  // As on the site, the last field of a name counts.
  return new Map(data.map(({ name, value }) => [name, value]));
}

/**
 * The settings travel as a JSON string inside the record; limits that the plan leaves out are
 * written as 0 or an empty string.
 */
function settingsOf(plan: Extract<QuestionPlan, { type: 'essay' }>): string {
  return JSON.stringify({
    responseformat: plan.format,
    attachments: plan.attachments ?? 0,
    maxbytes: plan.maxBytes ?? 0,
    filetypeslist: plan.fileTypes ?? '',
  });
}
