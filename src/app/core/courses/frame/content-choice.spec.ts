/*
 * Plays through overlapping choices with reads that end when the test says so, and never deliver
 * new content.
 */
import { signal } from '@angular/core';
import { CoreContentChoice } from './content-choice';

interface Part {
  group: number;
}

it('shows nothing under the name of something else, and returns to what is there when the rest fails', async () => {
  // Collects the resolve function of each read, in the order of the calls.
  const answers: (() => void)[] = [];
  const content = signal<{ choice: Part } | undefined>(undefined);
  const choice = new CoreContentChoice<Part>(
    signal({ group: 1 }),
    content,
    () => new Promise((resolve) => answers.push(resolve)),
  );
  // Has to be the very object that is wanted, since pending is decided by identity.
  content.set({ choice: choice.wanted() });
  const [second, third] = [choice.make({ group: 2 }), choice.make({ group: 3 })];
  expect(choice.isPending()).toBe(true);
  // Group 3 is wanted by now, so the end of the read for group 2 mustn't reset anything.
  answers[0]();
  await second;
  expect(choice.wanted()).toEqual({ group: 3 });
  answers[1]();
  await third;
  expect([choice.wanted(), choice.isPending()]).toEqual([{ group: 1 }, false]);

  // Equal in content to the current choice, so the signal keeps its old object and nothing becomes
  // pending.
  const same = choice.make({ group: 1 });
  expect(choice.isPending()).toBe(false);
  answers[2]();
  await same;
});
