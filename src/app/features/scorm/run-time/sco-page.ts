// The script of the page around a package. It stands alone: tools/scorm-page.mjs builds it.
import { AddonModScormCommand, AddonModScormMessage, AddonModScormStart, AddonModScormTrack } from './contract';
import { AddonModScormDataModel12 } from './data-model-12';

/** What the player page of the packages' host offers. */
interface PlayerWindow extends Window {
  connectToApp(): MessagePort;
}

interface Save {
  id: string;
  tracks: AddonModScormTrack[];
}

/** Begins the names of what waits in the browser's storage; then come the session and a count. */
const JOURNAL = 'scorm/';

/**
 * Runs in the page directly above a SCO, on the host of packages: there the SCO finds the object "API". What it saves
 * is written down here before the call returns, so that it outlives a closed tab, and is then handed to the app.
 */
function playSco(): void {
  const app = (parent as PlayerWindow).connectToApp();
  const send = (message: AddonModScormMessage): void => app.postMessage(message);
  let model: AddonModScormDataModel12 | undefined;
  let frame: HTMLIFrameElement | undefined;

  app.onmessage = ({ data }: MessageEvent<AddonModScormCommand>) => {
    if ('start' in data) {
      model = makeModel(data.start, data.session, send);
      (window as Window & { API?: object }).API = model;
      frame = document.createElement('iframe');
      frame.allow = 'fullscreen; autoplay';
      frame.onload = () => send({ opened: true });
      frame.src = data.start.src;
      document.body.append(frame);
    } else if ('collect' in data) {
      readJournal(data.collect).forEach(({ id, tracks }) => send({ save: id, tracks }));
      send({ closed: true });
    } else if ('offline' in data) {
      model?.setOffline(data.offline);
    } else if ('stored' in data) {
      localStorage.removeItem(data.stored);
    } else if (model) {
      void endSco(model, frame).then(() => send({ closed: true }));
    }
  };
}

/** The SCO saves while it goes. What it forgets is saved for it. */
async function endSco(model: AddonModScormDataModel12, frame: HTMLIFrameElement | undefined): Promise<void> {
  model.canNavigate = false;
  frame?.remove();
  await new Promise((resolve) => setTimeout(resolve));
  if (model.isInitialized) {
    model.LMSCommit('');
  }
  model.stop();
}

function makeModel(
  start: AddonModScormStart,
  session: string,
  send: (message: AddonModScormMessage) => void,
): AddonModScormDataModel12 {
  let count = 0;
  const store = {
    saveTracksSync: (_scoId: number, _attempt: number, tracks: AddonModScormTrack[]): boolean => {
      if (!tracks.length) {
        return true;
      }
      const id = `${JOURNAL}${session}/${String(++count).padStart(6, '0')}`;
      let isWritten = true;
      try {
        localStorage.setItem(id, JSON.stringify(tracks));
      } catch {
        // No room. The app gets it all the same, but the SCO must not count on it.
        isWritten = false;
      }
      send({ save: id, tracks });
      return isWritten;
    },
  };
  const events = { trigger: (event: string) => send({ event }) };
  const { scorm, scoId, attempt, userData, mode, offline } = start;
  return new AddonModScormDataModel12(events, store, '', scorm, scoId, attempt, userData, mode, offline);
}

/** What a page that was killed has left, in the order in which it was saved. */
function readJournal(session: string): Save[] {
  return Object.keys(localStorage)
    .filter((id) => id.startsWith(`${JOURNAL}${session}/`))
    .sort()
    .map((id) => ({ id, tracks: JSON.parse(localStorage.getItem(id) ?? '[]') as AddonModScormTrack[] }));
}

playSco();
