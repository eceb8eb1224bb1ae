import { Injectable, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { fromEvent } from 'rxjs';
import { CoreFile } from '@/singletons/companions';
import { contentAddress, isContentUrl } from '@/singletons/file-area';
import { CoreLogger } from '@/singletons/logger';
import { makeSingleton } from '@/singletons/singleton';

/** Pages that others have made, with the files that they name. */
export interface CoreContentSource {
  /**
   * The file at a path such as "img/map.png", below the folder of the package; nothing when there is none. The type of
   * the blob decides what the browser makes of it. Paths come from the package: hand out only what belongs to it.
   */
  getFile(path: string): Promise<Blob | undefined>;
  /**
   * A zip archive with all or most of the files: they are read from it without asking for each. `getFile` is asked for
   * the rest.
   */
  readonly archive?: Blob;
  /** A page has called `parent.connectToApp()`. What comes through the port is the package's word: check it. */
  connected?(port: MessagePort): void;
}

/** What a frame tells: it can show pages, it has shown one, or it can't show any. */
type CoreContentEvent = 'ready' | 'loaded' | 'failed';

/** Below it, pages find the public files of this build: "~app/assets/...". */
const OWN_FILES = '~app/';
/** A browser that allows no service worker for frames of another host may not answer at all. */
const START_TIME_LIMIT = 10_000;

/**
 * The host on which packages and web pages of courses run. They are programs of strangers: on a host of their own they
 * reach neither the tokens nor the files of the app. Nothing is copied there; the app answers for each file.
 */
@Injectable({ providedIn: 'root' })
export class CoreContentHostProvider {
  private readonly logger = CoreLogger.getInstance('CoreContentHost');
  private readonly sources = new Map<string, CoreContentSource>();
  private installing?: Promise<void>;
  /** The browser doesn't let the host work: some don't in private windows. */
  private readonly isRefused = signal(false);

  constructor() {
    // After a tap, browsers let pages in frames lead the whole window away. Where it can lose something, they ask; and
    // while a web page has the focus, since then it may be the page that leads away.
    fromEvent(window, 'beforeunload')
      .pipe(takeUntilDestroyed())
      .subscribe((event) => {
        if (this.sources.size || document.activeElement?.matches('.core-iframe')) {
          event.preventDefault();
        }
      });
  }

  /** Whether there is such a host, and the browser seems to let it work. If not, `core-open-outside` stands in for it. */
  isAvailable(): boolean {
    return !this.isRefused() && !!contentAddress() && 'serviceWorker' in navigator;
  }

  /** Makes pages available for frames until `end()` is called. */
  publish(source: CoreContentSource): CoreContentPublication {
    const key = crypto.randomUUID();
    this.sources.set(key, source);
    return new CoreContentPublication(`${contentAddress()}player.html?${key}`, () => this.sources.delete(key));
  }

  /** Lets packages open without a network: call it when one is downloaded. Never fails. */
  install(): Promise<void> {
    this.installing ??= this.openHidden({ getFile: async () => undefined }).then(
      (close) => close(),
      (error: unknown) => {
        this.installing = undefined;
        this.logger.warn('Packages may not open without a network', error);
      },
    );
    return this.installing;
  }

  /** Opens a page that nobody sees. Gives the way to close it. */
  async openHidden(source: CoreContentSource, entry = ''): Promise<() => void> {
    if (!this.isAvailable()) {
      throw new Error('There is no host for packages.');
    }
    const publication = this.publish(source);
    const frame = document.createElement('iframe');
    frame.hidden = true;
    frame.src = publication.addressOf(entry);
    const close = (): void => {
      frame.remove();
      publication.end();
    };
    try {
      await new Promise<void>((resolve, reject) => {
        this.play(frame, (event) => (event === 'failed' ? reject(new Error('No player')) : resolve()));
        document.body.append(frame);
        setTimeout(() => reject(new Error('The player is silent')), START_TIME_LIMIT);
      });
    } catch (error) {
      close();
      throw error;
    }
    return close;
  }

  /** A stored file by its address, for a source. It stays on disk until it is read. */
  async readStored(url: string): Promise<Blob> {
    return CoreFile.instance.getFileObjectFromFileEntry(await CoreFile.instance.getFile(url));
  }

  /** For `core-iframe`: answers the pages of packages that the frame shows. */
  play(frame: HTMLIFrameElement, tell: (event: CoreContentEvent) => void): CoreContentPlayer {
    const heard = (event: CoreContentEvent, error?: unknown): void => {
      // A lost network shows as a TypeError, and passes.
      if (event === 'failed' && !String(error).startsWith('TypeError')) {
        this.isRefused.set(true);
      }
      tell(event);
    };
    return new CoreContentPlayer(frame, (key) => this.sources.get(key), heard, this.logger);
  }
}

export class CoreContentHost extends makeSingleton(CoreContentHostProvider) {}

/** Pages that can be shown now. */
export class CoreContentPublication {
  constructor(
    private readonly player: string,
    /** From now on nothing of it is handed out. */
    readonly end: () => void,
  ) {}

  /**
   * The address of a page for `core-iframe`. Without a path nothing is shown yet, but a page of the same publication
   * that follows opens sooner.
   *
   * @param parameters What the page gets with it, from "?" or "#" on.
   */
  addressOf(path = '', parameters = ''): string {
    return `${this.player}#${path.split('/').map(encodeURIComponent).join('/')}${parameters}`;
  }
}

/** A frame that may show published pages. */
export class CoreContentPlayer {
  private port?: MessagePort;
  /** The player can show pages. */
  private isReady = false;
  private address = '';

  constructor(
    private readonly frame: HTMLIFrameElement,
    private readonly sourceOf: (key: string) => CoreContentSource | undefined,
    private readonly tell: (event: CoreContentEvent, error?: unknown) => void,
    private readonly logger: CoreLogger,
  ) {
    frame.addEventListener('load', () => this.attach());
  }

  /** Shows another page of the same package. Gives whether it could: anything else needs a load of the frame. */
  open(address: string): boolean {
    if (!this.port || playerOf(address) !== playerOf(this.address)) {
      return false;
    }
    this.address = address;
    if (this.isReady) {
      this.port.postMessage({ open: pathOf(address) });
    }
    return true;
  }

  /** The frame is led away. */
  close(): void {
    this.port?.close();
    this.port = undefined;
    this.isReady = false;
  }

  /** Only the window of the player gets the port. */
  private attach(): void {
    this.close();
    this.address = this.frame.src;
    if (isContentUrl(this.address)) {
      const { port1, port2 } = new MessageChannel();
      this.port = port1;
      port1.onmessage = ({ data, ports }) => void this.answer(data, ports[0]);
      this.frame.contentWindow?.postMessage('app', new URL(this.address).origin, [port2]);
    }
  }

  private async answer(data: unknown, port?: MessagePort): Promise<void> {
    const { say, path, error } = (data ?? {}) as Partial<Record<'say' | 'path' | 'error', unknown>>;
    switch (say) {
      case 'ready':
        this.isReady = true;
        if (pathOf(this.address)) {
          this.port?.postMessage({ open: pathOf(this.address) });
        }
        this.tell('ready');
        break;
      case 'loaded':
        this.tell('loaded');
        break;
      case 'failed':
        if (this.isReady) {
          return; // Packages can say so too, and it would keep all others from opening.
        }
        this.logger.error('A package could not be opened', error);
        this.tell('failed', error);
        break;
      case 'connect':
        if (port) {
          this.source?.connected?.(port);
        }
        break;
      case 'file':
        port?.postMessage(await this.getFile(String(path)));
    }
  }

  private get source(): CoreContentSource | undefined {
    return this.sourceOf(new URL(this.address).search.slice(1));
  }

  private async getFile(address: string): Promise<Blob | undefined> {
    try {
      if (!address) {
        return this.source?.archive;
      }
      const path = decodeURIComponent(address);
      return await (path.startsWith(OWN_FILES) ? getOwnFile(path.slice(OWN_FILES.length)) : this.source?.getFile(path));
    } catch (error) {
      this.logger.warn('A file of a package is missing', address, error);
      return undefined;
    }
  }
}

/** One of the files that everybody can read at the app's address. */
async function getOwnFile(path: string): Promise<Blob | undefined> {
  const base = document.baseURI;
  const url = new URL(path, base);
  // Stored files have addresses there too.
  if (!url.href.startsWith(new URL('assets/', base).href)) {
    return undefined;
  }
  const answer = await fetch(url);
  return answer.ok ? answer.blob() : undefined;
}

function playerOf(address: string): string {
  return address.split('#')[0];
}

/** A page's own "#" may follow. */
function pathOf(address: string): string {
  return address.slice(playerOf(address).length + 1);
}
