import type { AddonModScormCommand, AddonModScormMessage } from './contract';
import type { AddonModScormDataModel12 } from './data-model-12';
import { makeModel, readJournal } from './journal';

/**
 * Runs in the page directly above a SCO, on the host of packages: there the SCO finds the object "API". What it saves
 * is written down here before the call returns, so that it outlives a closed tab, and is then handed to the app.
 */
export function playSco(app: MessagePort): void {
  const send = (message: AddonModScormMessage): void => app.postMessage(message);
  let model: AddonModScormDataModel12 | undefined;
  let frame: HTMLIFrameElement | undefined;

  app.onmessage = ({ data }: MessageEvent<AddonModScormCommand>) => {
    if ('start' in data) {
      model = makeModel(data.start, data.session, send);
      (window as Window & { API?: object }).API = model;
      frame = document.createElement('iframe');
      frame.allow = 'fullscreen; autoplay';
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
  // Phones end hidden pages without a word, and many SCOs save only when they are left.
  document.addEventListener('visibilitychange', () => {
    if (document.hidden && model?.isInitialized) {
      model.LMSCommit('');
    }
  });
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
