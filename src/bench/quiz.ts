/*
 * Counts the frames that come late while a letter is typed in each of them, on a page whose
 * answers are watched and saved as it goes. The session is put together by hand, without the
 * player page, and the form comes from `showAttempt`.
 */
import { ElementRef } from '@angular/core';
import { AddonModQuizAutoSave } from '@/features/quiz/pages/player/auto-save';
import { AddonModQuizPageAnswers } from '@/features/quiz/pages/player/page-answers';
import { AddonModQuizSession } from '@/features/quiz/pages/player/session';
import type { AddonModQuizAttempt } from '@/features/quiz/services/quiz-records';
import type { Benchmark, BenchmarkContext } from './benchmark';
import { COUNT, showAttempt } from './questions';

/** The eye notices a frame that comes later than two others would have. */
const LONG_FRAME_MS = 50;
const SECONDS = 6;

const frame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));

export const benchmarks: Benchmark[] = [
  {
    name: `long frames while somebody types on a page of ${COUNT} questions that saves itself`,
    atMost: 0,
    measure: async (context) => {
      // The machine may be busy with something else once.
      const rounds = [await countLongFrames(context), await countLongFrames(context), await countLongFrames(context)];
      // The middle one of three, so a single bad round doesn't matter: 4, 0 and 0 give 0. Without
      // the comparison, `sort` would put 10 before 2.
      return rounds.sort((a, b) => a - b)[1];
    },
  },
];

async function countLongFrames(context: BenchmarkContext): Promise<number> {
  const { form, remove } = await showAttempt(context);
  const session = new AddonModQuizSession();
  session.quiz.set({ id: 1, course: 20, coursemodule: 1, name: '', autosaveperiod: 1 });
  session.attempt.set({ id: 1, uniqueid: 7, currentpage: 0, state: 'inprogress' } as AddonModQuizAttempt);
  // The network's part isn't this page's.
  session.offline.set(true);
  const answers = new AddonModQuizPageAnswers(
    session,
    () => new ElementRef(form),
    () => [],
  );
  const autoSave = new AddonModQuizAutoSave(session, answers, () => form);
  autoSave.startCheckChangesProcess();
  autoSave.userBegins();
  const field = form.querySelector<HTMLInputElement>('input[type="text"]')!;
  field.focus();

  let long = 0;
  let last = await frame();
  for (const end = last + SECONDS * 1000; last < end;) {
    field.value += 'a';
    // Setting the value by script fires no event, and one made by hand doesn't bubble unless told
    // to, so listeners on the form would hear nothing.
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    const now = await frame();
    // Frames at 1000, 1016 and 1083 ms have gaps of 16 and 67, so one is long; a gap of exactly 50
    // isn't.
    long += now - last > LONG_FRAME_MS ? 1 : 0;
    last = now;
  }
  autoSave.cancelAutoSave();
  autoSave.stopCheckChangesProcess();
  remove();
  return long;
}
