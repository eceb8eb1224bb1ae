/*
 * Compares a package's way of storing a value, through the SCORM calls of the model, with writing
 * texts of the same size straight to the local storage. Both sides do 200 writes a run and share
 * one counter, so no text is written twice.
 */
import { MODE_NORMAL } from '@/features/scorm/run-time/contract';
import { makeModel } from '@/features/scorm/run-time/journal';
import { Benchmark, compare } from './benchmark';

const SAVES = 200;
/** As much as many packages write down about where one is. */
const TEXT = 'x'.repeat(2000);

export const benchmarks: Benchmark[] = [
  {
    name: 'a package stores a value and commits it, against a bare write to the local storage',
    atMost: 3,
    measure: async () => {
      // Nobody listens at the other end, but each message is still copied for sending, and that
      // belongs to the cost.
      const { port1 } = new MessageChannel();
      const model = makeModel(
        {
          scorm: { id: 1 },
          scoId: 1,
          attempt: 1,
          userData: { 1: { userdata: {}, defaultdata: { 'cmi.suspend_data': '', 'cmi.core.lesson_status': '' } } },
          mode: MODE_NORMAL,
          offline: false,
          src: '',
        },
        'bench',
        (message) => port1.postMessage(message),
      );
      model.LMSInitialize('');
      let count = 0;
      return compare(
        async () => {
          for (let save = 0; save < SAVES; save++) {
            model.LMSSetValue('cmi.suspend_data', TEXT + ++count);
            // The answer is a string, and 'false' would count as true.
            if (model.LMSCommit('') !== 'true') {
              throw new Error('The package could not store its value.');
            }
          }
        },
        async () => {
          for (let save = 0; save < SAVES; save++) {
            localStorage.setItem(`bench/${++count}`, TEXT + count);
          }
        },
        30,
        // The app takes them out as soon as it has them.
        async () => localStorage.clear(),
      );
    },
  },
];
