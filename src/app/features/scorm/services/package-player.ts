import { CoreArchive, openArchive } from '@/services/archive';
import { CoreContentHost, CoreContentSource } from '@/services/content-host';
import { timeoutPromise } from '@/services/utils/utils/promises';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import {
  AddonModScormCommand,
  AddonModScormStart,
  AddonModScormTrack,
  GO_OFFLINE_EVENT,
  LAUNCH_NEXT_SCO_EVENT,
  LAUNCH_PREV_SCO_EVENT,
  MODE_NORMAL,
  MODE_REVIEW,
  UPDATE_TOC_EVENT,
} from '../run-time/contract';
import { AddonModScormOffline, AddonModScormPlace } from './scorm-offline';

/** The page around a SCO. No package can have a file of this name. */
const PAGE = '~sco.html';
/** A page that hangs can't hold up the learner. */
const END_TIME_LIMIT = 3000;
/** More than the standard allows for any element. */
const MOST_CHARACTERS = 100_000;
/** Of all that one SCO saves while it is played. Honest ones stay far below it. */
const MOST_IN_SESSION = 20_000_000;

const EVENTS = [LAUNCH_NEXT_SCO_EVENT, LAUNCH_PREV_SCO_EVENT, GO_OFFLINE_EVENT];

const logger = CoreLogger.getInstance('AddonModScormPackagePlayer');

/**
 * Plays the SCOs of a package, one after the other, and stores what they save. All that comes from their page is the
 * word of a stranger: it can name no other account, package, attempt or SCO than the one that was opened.
 */
export class AddonModScormPackagePlayer {
  private readonly source: CoreContentSource & { archive?: Blob } = {
    getFile: (path) => this.getFile(path),
    connected: (port) => this.session?.connect(port),
  };
  private readonly publication = CoreContentHost.instance.publish(this.source);
  /** For the frame, until there is a SCO to play: it starts while the attempt is read. */
  readonly startAddress = this.publication.addressOf();
  /** Most packages never need it. */
  private opened?: Promise<CoreArchive>;
  private place?: AddonModScormPlace;
  private session?: ScoSession;

  constructor(
    /** Hears of what a SCO has saved, once that is stored. Of a preview nothing is stored. */
    private readonly saved: (scoId: number, tracks: AddonModScormTrack[]) => void,
  ) {}

  async open(packageUrl: string, place: AddonModScormPlace): Promise<void> {
    this.source.archive = await CoreContentHost.instance.readStored(packageUrl);
    this.place = place;
  }

  /** Gives the address for the frame. The SCO that was played before must have ended. */
  async play(start: AddonModScormStart): Promise<string> {
    if (!this.place) {
      throw new Error('No package is open.');
    }
    const session = new ScoSession(this.place, start.scoId, (port, id) => tell(port, { start, session: id }));
    session.storesSaves = start.mode === MODE_NORMAL;
    // Looking at a finished attempt again doesn't change it.
    session.saved = (tracks) => start.mode !== MODE_REVIEW && this.saved(start.scoId, tracks);
    await session.open();
    this.session = session;
    return this.publication.addressOf(PAGE, `?${session.id}`);
  }

  setOffline(offline: boolean): void {
    this.session?.tell({ offline });
  }

  /** Ends the SCO. What it saves while it goes, and what it forgot to save, is stored when this completes. */
  async endSco(): Promise<void> {
    const { session } = this;
    this.session = undefined;
    await session?.end();
  }

  async close(): Promise<void> {
    await this.endSco();
    this.publication.end();
  }

  private async getFile(path: string): Promise<Blob | undefined> {
    if (path === PAGE) {
      return makePage();
    }
    this.opened ??= this.source.archive && openArchive(this.source.archive);
    return (await this.opened)?.getFile(path);
  }
}

/** Stores what a player has left behind that was killed with its page. One that still plays is left alone. */
export async function collectSaves(place: AddonModScormPlace, scoId: number, id: string): Promise<void> {
  const session = new ScoSession(place, scoId, (port) => tell(port, { collect: id }), id);
  const isFree = await session.lock();
  if (!isFree) {
    return;
  }
  let close: (() => void) | undefined;
  try {
    const source = {
      getFile: async (path: string) => (path === PAGE ? makePage() : undefined),
      connected: (port: MessagePort) => session.connect(port),
    };
    close = await CoreContentHost.instance.openHidden(source, PAGE);
    await session.waitForEnd();
  } finally {
    session.unlock();
    close?.();
  }
}

/** The time in which one SCO is played. */
class ScoSession {
  storesSaves = true;
  saved?: (tracks: AddonModScormTrack[]) => unknown;

  private port?: MessagePort;
  private storing: Promise<unknown> = Promise.resolve();
  private hasFailed = false;
  /** Characters that the SCO has saved. */
  private received = 0;
  private free?: () => void;
  private readonly ended = Promise.withResolvers<void>();

  constructor(
    private readonly place: AddonModScormPlace,
    private readonly scoId: number,
    private readonly greet: (port: MessagePort, id: string) => void,
    readonly id: string = crypto.randomUUID(),
  ) {}

  /** Should the app end while the SCO is played, this tells where its last saves belong. */
  async open(): Promise<void> {
    if (this.storesSaves) {
      await this.lock();
      await AddonModScormOffline.instance.openSession(this.place, this.scoId, this.id);
    }
  }

  /** The page comes first, before the package runs. Whoever else asks is a part of the package. */
  connect(port: MessagePort): void {
    if (!this.port) {
      this.port = port;
      port.onmessage = ({ data }) => this.hear(data);
      this.greet(port, this.id);
    }
  }

  tell(command: AddonModScormCommand): void {
    if (this.port) {
      tell(this.port, command);
    }
  }

  async end(): Promise<void> {
    try {
      this.tell({ close: true });
      if (!this.port) {
        // Its page never came: nothing is left behind.
        this.ended.resolve();
      }
      await this.waitForEnd();
    } catch (error) {
      // What it wrote down is collected later.
      logger.warn('A SCO did not end properly', error);
    }
    this.unlock();
  }

  /** Completes when all that the SCO has saved is stored. */
  async waitForEnd(): Promise<void> {
    await timeoutPromise(this.ended.promise, END_TIME_LIMIT);
    await this.storing;
    if (!this.hasFailed) {
      await AddonModScormOffline.instance.closeSession(this.place, this.id);
    }
  }

  /** Other windows of the app see by it that somebody plays. Gives whether nobody did. */
  lock(): Promise<boolean> {
    return new Promise((resolve) => {
      void navigator.locks.request(`scorm ${this.id}`, { ifAvailable: true }, (lock) => {
        resolve(!!lock);
        return lock && new Promise<void>((free) => (this.free = free));
      });
    });
  }

  unlock(): void {
    this.free?.();
  }

  private hear(message: unknown): void {
    const { save, tracks, event, closed } = (message ?? {}) as Record<string, unknown>;
    if (closed === true) {
      this.ended.resolve();
    } else if (typeof event === 'string' && EVENTS.includes(event)) {
      // What was saved before may open the part to which it leads.
      this.storing = this.storing.then(() => this.trigger(event));
    } else if (typeof save === 'string' && save.startsWith(`scorm/${this.id}/`)) {
      const list = readTracks(tracks);
      this.received += list.reduce((sum, { element, value }) => sum + element.length + String(value).length, 0);
      if (this.received > MOST_IN_SESSION) {
        logger.warn('A SCO saves more than anybody needs');
        return;
      }
      this.storing = this.storing.then(() => this.store(save, list));
    }
  }

  private trigger(event: string): void {
    const { scorm, attempt, siteId } = this.place;
    CoreEvents.trigger(event, { scormId: scorm.id, scoId: this.scoId, attempt }, siteId);
  }

  private async store(id: string, tracks: AddonModScormTrack[]): Promise<void> {
    try {
      if (this.storesSaves && tracks.length) {
        await AddonModScormOffline.instance.saveTracks(this.place, this.scoId, tracks, id);
      }
      this.saved?.(tracks);
      this.trigger(UPDATE_TOC_EVENT);
      this.tell({ stored: id });
    } catch (error) {
      // The page keeps it until then.
      this.hasFailed = true;
      logger.error('A save of a package could not be stored', error);
    }
  }
}

function tell(port: MessagePort, command: AddonModScormCommand): void {
  port.postMessage(command);
}

function readTracks(tracks: unknown): AddonModScormTrack[] {
  return Array.isArray(tracks) ? tracks.filter(isTrack).map(({ element, value }) => ({ element, value })) : [];
}

function isTrack(track: unknown): track is AddonModScormTrack {
  const { element, value } = (track ?? {}) as Record<string, unknown>;
  return (
    typeof element === 'string' &&
    /^cmi\.[\w.]{1,200}$/.test(element) &&
    ((typeof value === 'number' && Number.isFinite(value)) ||
      (typeof value === 'string' && value.length <= MOST_CHARACTERS))
  );
}

function makePage(): Blob {
  const style = 'html,body,iframe{width:100%;height:100%;margin:0;border:0;display:block;overflow:hidden}';
  const html = `<!doctype html><meta charset="utf-8"><style>${style}</style><body><script src="~app/assets/scorm/page.js"></script>`;
  return new Blob([html], { type: 'text/html' });
}
