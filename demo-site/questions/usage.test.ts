/*
 * Drives `QuestionUsage` with the fields a page would send and checks the states, marks and HTML
 * that come back. `ask` builds a new world for each call, so the tests share no answers. Every
 * question sent carries its sequence check, which has to equal the question's present one.
 */
import assert from 'node:assert/strict';
import { describe, it } from 'node:test';
import { QUESTIONS } from '../school/questions.ts';
import { World } from '../world.ts';
import type { QuestionPlan } from './plan.ts';
import { QuestionUsage } from './usage.ts';

const PLACE = { root: 'http://site', page: () => 0 };

/**
 * The id 7 has to agree with the prefix "q7:" that `pairs` puts before each name: "1_answer" is
 * sent as "q7:1_answer".
 */
function ask(plans: readonly QuestionPlan[], behaviour = 'deferredfeedback') {
  const world = new World('questions');
  const usage = new QuestionUsage(world, world.accounts.people[0], 7, plans, behaviour);
  const pairs = (data: Record<string, string | number>) =>
    Object.entries(data).map(([name, value]) => ({ name: `q7:${name}`, value: String(value) }));
  return {
    usage,
    save: (data: Record<string, string | number>) => usage.save(pairs(data)),
    process: (data: Record<string, string | number>) => usage.process(pairs(data)),
    state: (slot = 1) => usage.records([slot], PLACE)[0].state,
    html: (slot = 1) => usage.records([slot], PLACE)[0].html,
  };
}

describe('The questions of the demo site', () => {
  it('grade every type by the fields that its page sends', () => {
    // Some answers probe more than the plain case: "Moon" comes with spaces and a capital, and
    // `c1` of the map holds two points for a single marker.
    const right: [keyof typeof QUESTIONS, Record<string, string>][] = [
      ['moon', { answer: ' Moon ' }],
      ['height', { answer: '3.5', unit: 'm' }],
      ['period', { answer: '1' }],
      ['animals', { choice0: '1', choice1: '1', choice2: '0' }],
      ['words', { sub0: '1', sub1: '3', sub2: '4' }],
      ['gaps', { p1: '1', p2: '1', p3: '2' }],
      ['table', { sub1_answer: '9', sub2_answer: '1', sub3_answer: '1', sub4_choice0: '1', sub4_choice1: '1' }],
      ['sentence', { p1: '1', p2: '2', p3: '3', p4: '1' }],
      ['layers', { p1: '1', p2: '2', p3: '3', p4: '1' }],
      ['map', { c1: '10,10;120,290', c2: '400,150', c3: '280,300' }],
    ];
    for (const [name, answer] of right) {
      const { usage, process, state } = ask([QUESTIONS[name]]);
      const fields = Object.entries(answer).map(([field, value]) => [`1_${field}`, value]);
      process({ '1_:sequencecheck': 1, ...Object.fromEntries(fields) });
      usage.finish();
      assert.equal(state(), 'gradedright', name);
    }
  });

  it('take nothing when one answer belongs to an older state, but go on saving the others', () => {
    const { process, save, html, state } = ask([QUESTIONS.moon, QUESTIONS.period]);
    // Moves question 1 past check 1, while question 2 stays there. The next calls are therefore
    // out of date for the first only.
    process({ '1_:sequencecheck': 1, '1_answer': 'moon' });
    assert.throws(
      () => process({ '1_:sequencecheck': 1, '1_answer': 'sun', '2_:sequencecheck': 1, '2_answer': 1 }),
      /outside the normal sequence/,
    );
    // The answer to question 2 was valid, yet it wasn't taken, which shows that all checks are
    // compared before anything is processed.
    assert.equal(state(2), 'todo');
    // The same fields through `save` raise no error: question 1 keeps "moon" and question 2 gets
    // its choice.
    save({ '1_:sequencecheck': 1, '1_answer': 'sun', '2_:sequencecheck': 1, '2_answer': 1 });
    assert.match(html(1), /value="moon"/);
    assert.match(html(2), /value="1"[^>]* checked/);
  });

  it('refuse what no page of the site would send', () => {
    const { process } = ask([QUESTIONS.animals]);
    // The first call fails for its value, the second for a field that this type doesn't have.
    assert.throws(() => process({ '1_:sequencecheck': 1, '1_choice0': 'false' }), /1 or 0/);
    assert.throws(() => process({ '1_:sequencecheck': 1, '1_answer': '1' }), /no field/);
  });

  it('can be tried again, at a price', () => {
    const { usage, process, state } = ask([QUESTIONS.period], 'interactive');
    process({ '1_:sequencecheck': 1, '1_answer': 0, '1_-submit': 1 });
    // The checks run 1, 3, 4: submitting moves the question on by two, trying again by one.
    process({ '1_:sequencecheck': 3, '1_-tryagain': 'Try again' });
    process({ '1_:sequencecheck': 4, '1_answer': 1, '1_-submit': 1 });
    assert.equal(state(), 'gradedright');
    // Two decimals are compared as text, so the mark needn't be exact. It is there without a call
    // of `finish`.
    assert.equal(usage.mark()?.toFixed(2), '1.33');
  });
});
