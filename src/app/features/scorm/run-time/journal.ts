import {
  AddonModScormMessage,
  AddonModScormStart,
  AddonModScormTrack,
  MODE_NORMAL,
  UPDATE_TOC_EVENT,
} from './contract';
import { AddonModScormDataModel12 } from './data-model-12';

interface Save {
  id: string;
  tracks: AddonModScormTrack[];
}

/** Begins the names of what waits in the browser's storage; then come the session and a count. */
const JOURNAL = 'scorm/';

/** A run-time that writes down what is saved before the call returns, and then hands it to the app. */
export function makeModel(
  start: AddonModScormStart,
  session: string,
  send: (message: AddonModScormMessage) => void,
): AddonModScormDataModel12 {
  const { scorm, scoId, attempt, userData, mode, offline } = start;
  let count = 0;
  const store = {
    saveTracksSync: (_scoId: number, _attempt: number, tracks: AddonModScormTrack[]): boolean => {
      if (!tracks.length) {
        return true;
      }
      const id = `${JOURNAL}${session}/${String(++count).padStart(6, '0')}`;
      let isWritten = true;
      try {
        if (mode === MODE_NORMAL) {
          write(id, JSON.stringify(tracks));
        }
      } catch {
        // No room. The app gets it all the same, but the SCO must not count on it.
        isWritten = false;
      }
      send({ save: id, tracks });
      return isWritten;
    },
  };
  // The app knows that the contents have changed when it gets a save.
  const events = { trigger: (event: string) => event !== UPDATE_TOC_EVENT && send({ event }) };
  return new AddonModScormDataModel12(events, store, '', scorm, scoId, attempt, userData, mode, offline);
}

/** Packages share the room, and one may have filled it: what learners have done comes first. */
function write(id: string, text: string): void {
  try {
    localStorage.setItem(id, text);
  } catch {
    Object.keys(localStorage)
      .filter((other) => !other.startsWith(JOURNAL))
      .forEach((other) => localStorage.removeItem(other));
    localStorage.setItem(id, text);
  }
}

/** What a page that was killed has left, in the order in which it was saved. */
export function readJournal(session: string): Save[] {
  return Object.keys(localStorage)
    .filter((id) => id.startsWith(`${JOURNAL}${session}/`))
    .sort()
    .map((id) => ({ id, tracks: JSON.parse(localStorage.getItem(id) ?? '[]') as AddonModScormTrack[] }));
}
