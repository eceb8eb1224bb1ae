/*
 * Checks that a lesson played on the device leads, judges and grades just as the demo site does.
 * comparePlays walks each way twice with the same seed, first through AddonModLessonOfflinePlay
 * and then through requests to the site. Both are wrapped as a Road, so play and choose don't know
 * which one they are on. The choices depend on the page data and the seeded numbers, so equal
 * pages get equal answers, and the two records can be compared as a whole.
 */
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { htmlToText } from '@/services/utils/text/html';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { readEolData } from './services/end-of-lesson';
import { AddonModLesson } from './services/lesson';
import { AddonModLessonHelper } from './services/lesson-helper';
import { AddonModLessonOffline } from './services/lesson-offline';
import {
  AddonModLessonEolData,
  AddonModLessonFormData,
  AddonModLessonLesson,
  AddonModLessonPageData,
  AddonModLessonProcessed,
  LESSON_EOL,
} from './services/lesson-records';
import { AddonModLessonOfflinePlay } from './services/offline-play';

const COURSE = 20;
const FOG = 2170;
const BIRDS = 2175;
/**
 * Keeps these reads from being answered out of the cache, since the settings of the activity have
 * just been changed on the demo site.
 */
const FRESH = { readingStrategy: ReadingStrategy.OnlyNetwork };

/** Longer than anybody needs who doesn't go round in circles. */
const LONGEST_WAY = 20;

/**
 * Typed answers, among them a decimal comma, spaces around a number, the characters of a pattern
 * and nothing at all: both sides have to treat them alike.
 */
const WORDS = ['a seal', 'Otter', 'puffin', 'Atlantic Puffins', 'walrus', '8', '240', '199,5', ' 280 ', '.*', ''];

/** The same numbers for the same seed. */
function randomFrom(seed: number): (below: number) => number {
  // Each generator has a state of its own, so the play on the device doesn't shift the numbers of
  // the play on the site.
  let state = seed;
  return (below) => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    // The state stays below 2 ** 31, so the result runs from 0 to below - 1: a state of 2 ** 30
    // with 3 as the limit gives 1.5, and so 1.
    return Math.floor((state / 2 ** 31) * below);
  };
}

/**
 * The steps that play needs of a lesson, whoever carries them out.
 */
interface Road {
  read(pageId: number): Promise<AddonModLessonPageData>;
  process(pageId: number, data: AddonModLessonFormData): Promise<AddonModLessonProcessed>;
  finish(): Promise<AddonModLessonEolData>;
}

/** Somebody who chooses without thinking, but who would choose the same again. */
function choose(data: AddonModLessonPageData, random: (below: number) => number): AddonModLessonFormData {
  if (data.page?.type !== 0) {
    const buttons = AddonModLessonHelper.instance.getPageButtons(data);
    return buttons[random(buttons.length)].data;
  }
  const { question, form } = AddonModLessonHelper.instance.getQuestion(data);
  const { template, multi, options = [], rows = [], controlName } = question;
  // True for 1 and 2 out of 0, 1 and 2, so about two answers in three aim to be right. Only
  // matching and questions with several choices use it.
  const isRight = random(3) > 0;
  if (template === 'matching') {
    // In the order of the rows; the index of a row picks its answer.
    const right = ['One long blast', 'A bell, every minute', 'Whatever makes a noise'];
    rows.forEach((row, index) => {
      const any = row.options[random(row.options.length)].value;
      form.get([row.name])!.setValue(isRight ? right[index] : any);
    });
  } else if (template === 'multichoice') {
    // With several choices, right means the first two boxes and no others; otherwise each box is
    // ticked or not by a draw of its own. With a single choice, any option may be drawn.
    options.forEach(({ name }, index) => multi && form.get([name])!.setValue(isRight ? index < 2 : random(2) > 0));
    if (!multi) {
      form.get([controlName!])!.setValue(options[random(options.length)].value);
    }
  } else {
    // An essay that was sent before has no control, so nothing is set for it.
    Object.values(form.controls).forEach((control) => control.setValue(WORDS[random(WORDS.length)]));
  }
  // The raw value includes disabled controls, which the plain value of a form group leaves out.
  return AddonModLessonHelper.instance.prepareQuestionData(question, form.getRawValue() as Record<string, unknown>);
}

/** Plays one way to its end, and tells all that a learner sees on it. */
async function play(road: Road, firstPage: number, seed: number): Promise<unknown[]> {
  const random = randomFrom(seed);
  const seen: unknown[] = [];
  let pageId = firstPage;
  // A way that goes round in circles stops after LONGEST_WAY pages, and is finished and graded
  // from there.
  for (let steps = 0; pageId !== LESSON_EOL && steps < LONGEST_WAY; steps++) {
    const data = await road.read(pageId);
    const { page, progress, newpageid } = data;
    // When no page comes back, the target is recorded in place of a title, so both sides must also
    // agree on how a way breaks off.
    seen.push({ page: page?.title ?? newpageid, progress, score: data.ongoingscore });
    if (!page) {
      break;
    }
    const answer = choose(data, random);
    const { feedback, messages, newpageid: next, ...rest } = await road.process(page.id, answer);
    const { inmediatejump, nodefaultresponse, correctanswer, noanswer, maxattemptsreached, isessayquestion } = rest;
    seen.push({
      answer,
      feedback: htmlToText(feedback),
      messages: messages.map(({ message }) => message),
      next,
      flags: { inmediatejump, nodefaultresponse, correctanswer, noanswer, maxattemptsreached, isessayquestion },
      score: rest.ongoingscore,
    });
    pageId = next;
  }
  // These two members are taken out so that they don't count in the comparison.
  const { offline: _offline, reviewlesson: _review, ...end } = await road.finish();
  return [...seen, end];
}

describe('a lesson without a network', () => {
  setUpClient();

  let demo: DemoSite;
  let token: string;

  beforeEach(async () => {
    demo = demoSite();
    token = (await signIn(demo)).getToken();
  });

  /** The site itself, without the client: it would wait for more requests to send with each one. */
  async function ask<Reply>(action: string, lesson: AddonModLessonLesson, args: Record<string, string | number> = {}) {
    const wsfunction = `mod_lesson_${action}`;
    const body = new URLSearchParams({ wsfunction, wstoken: token, lessonid: String(lesson.id) });
    Object.entries(args).forEach(([name, value]) => body.set(name, String(value)));
    const address = `${demo.url}/webservice/rest/server.php?tavlinwsrestformat=json&tavlinwssettingfileurl=true`;
    return (await (await fetch(address, { method: 'POST', body })).json()) as Reply;
  }

  function roadOfSite(lesson: AddonModLessonLesson): Road {
    return {
      read: (pageid) => ask('get_page_data', lesson, { pageid, returncontents: 1 }),
      process: (pageid, data) => {
        // The site takes the answer as numbered pairs: { answerid: '5' } becomes
        // data[0][name]=answerid and data[0][value]=5.
        const pairs = Object.entries(data).flatMap(([name, value], index) => [
          [`data[${index}][name]`, name],
          [`data[${index}][value]`, value],
        ]);
        return ask('process_page', lesson, { pageid, ...(Object.fromEntries(pairs) as Record<string, string>) });
      },
      // The reply is a list, which readEolData brings into the form that the device's finish
      // returns.
      finish: async () => readEolData((await ask<{ data: never[] }>('finish_attempt', lesson)).data),
    };
  }

  /** Each way is played on the device first, and then, as the same retake, on the site. */
  async function comparePlays(cmId: number, ways: number, settings: Record<string, unknown> = {}): Promise<void> {
    await demo.control({ activity: { id: cmId, settings } });
    const lesson = await AddonModLesson.instance.getLesson(COURSE, cmId, FRESH);
    // Read once, before any way is played. Each way adds a retake on the site, hence attemptscount
    // + way below: with 2 attempts so far, the third way is retake 4.
    const { firstpageid, attemptscount } = await AddonModLesson.instance.getAccessInformation(lesson, FRESH);
    for (let way = 0; way < ways; way++) {
      // Different for each way of an activity: way 3 of activity 2170 has the seed 2170003.
      const seed = cmId * 1000 + way;
      await AddonModLesson.instance.getPossibleJumps(lesson, FRESH);
      const place = { retake: attemptscount + way, begins: true, started: 0 };
      // No tries and no viewed pages: the retake starts from nothing, like the one launched on the
      // site.
      const device = await AddonModLessonOfflinePlay.load(lesson, place, { tries: [], viewed: [] });
      const offline = await play(
        {
          read: (pageId) => device.readPage(pageId),
          process: (pageId, data) => device.process(pageId, data),
          finish: () => device.finish(false),
        },
        firstpageid,
        seed,
      );
      // Clears what the device play left to be sent, before the site plays the same retake.
      const { outbox } = AddonModLessonOffline.instance;
      await Promise.all((await outbox.list(lesson.id)).map((entry) => outbox.remove(entry)));

      await ask('launch_attempt', lesson);
      const online = await play(roadOfSite(lesson), firstpageid, seed);
      // The message names the seed, with which a way that differs can be played again.
      expect(offline, `The way with the seed ${seed} through "${lesson.name}"`).toEqual(online);
    }
  }

  // Rows with the same activity start from the same seeds, so it is the settings that set them
  // apart.
  it.each<[what: string, cmId: number, ways: number, settings?: Record<string, unknown>]>([
    ['every type of page', FOG, 40],
    ['scores for each answer', FOG, 30, { scores: true, again: null, defaultFeedback: null, tries: 0 }],
    [
      'fewest questions, on a site that calls no question displayed',
      FOG,
      15,
      { fewestQuestions: 9, tries: 1, hidesQuestions: true },
    ],
    ['pages in any order', BIRDS, 25],
    ['unanswered questions first', BIRDS, 10, { afterRight: 2, mostPages: 0 }],
  ])(
    'leads, judges and grades as the site does, whichever way one takes: %s',
    { timeout: 120_000 },
    async (_what, cmId, ways, settings) => {
      await comparePlays(cmId, ways, settings);
    },
  );
});
