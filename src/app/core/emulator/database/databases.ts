import { signal } from '@angular/core';
import { CoreSilentError } from '@/classes/errors';
import {
  type DatabaseCall,
  type DatabaseErrorReport,
  type DatabaseNews,
  type DatabaseReply,
  type DatabaseRequest,
  NO_ROOM,
  type StatementOutcome,
} from './protocol';

/** A failure that SQLite reports. */
export class SQLiteError extends Error {
  override readonly name = 'SQLiteError';
  /** SQLite's own result code. */
  readonly code?: number;
  /** The statement that failed, without its values. */
  readonly sql?: string;

  constructor(report: DatabaseErrorReport) {
    super(report.message);
    this.code = report.code;
    this.sql = report.sql;
  }

  /** Whether it could only be for want of room. */
  isForRoom(): boolean {
    return NO_ROOM.includes((this.code ?? 0) & 0xff);
  }
}

/**
 * - starting: not known yet
 * - elsewhere: another tab holds them, this one waits
 * - open: here
 * - taken: were here, until another tab took them
 * - failed: cannot be opened
 * - full: cannot be opened, since the device has no room left
 */
export type DatabasesState = 'starting' | 'elsewhere' | 'open' | 'taken' | 'failed' | 'full';

/** The start page starts the worker before the client's code is there (src/early-start.js), and notes what it says. */
declare global {
  interface Window {
    earlyDatabases?: { worker: Worker; said: (DatabaseReply | DatabaseNews)[] };
  }
}

interface Waiter {
  resolve(outcome: StatementOutcome | StatementOutcome[] | undefined): void;
  reject(error: Error): void;
}

/** What the tabs say to one another. */
type TabMessage = 'who has them?' | 'I have them' | 'hand them over';
const CHANNEL = 'databases';
const TAKE_OVER_AT_START = 'CoreDatabasesTakeOver';
const HAND_OVER_MS = 2000;
const QUEUE_ANEW_MS = 2000;
const PATIENCE_MS = 10_000;

/**
 * The databases of this browser, as this tab sees them: they are open in one tab at a time. Work that starts while they
 * are open elsewhere waits. A tab that loses them finishes what was asked before, and fails whatever comes later.
 */
export class BrowserDatabases {
  readonly state = signal<DatabasesState>('starting');
  /** False when this window has no storage: all is gone when it closes. */
  readonly lasting = signal(true);

  /** Whether another tab had them until this one asked for them. It may still be finishing what it was asked. */
  handedOver = false;

  protected started = false;
  protected worker?: Worker;
  protected readonly waiters = new Map<number, Waiter>();
  /** Databases with another storage have nothing to do with these. */
  protected readonly storage: string = '';
  protected lastId = 0;
  protected opened = Promise.withResolvers<void>();
  protected channel?: BroadcastChannel;

  /** Completes once this tab has the databases. */
  ready(): Promise<void> {
    this.start();
    return this.opened.promise;
  }

  call(call: DatabaseCall): Promise<StatementOutcome | StatementOutcome[] | undefined> {
    return this.state() === 'open' ? this.post(call) : this.ready().then(() => this.send(call));
  }

  /** Asks the tab that has the databases to hand them over. */
  takeOver(): void {
    if (this.state() === 'taken') {
      // What this tab remembers may have changed since, so it starts anew.
      sessionStorage.setItem(TAKE_OVER_AT_START, '1');
      location.reload();
      return;
    }
    this.handedOver = true;
    this.say('hand them over');
    // A tab that the browser has put to sleep doesn't hear it: the user must close it. Should it wake up, this one opens.
    setTimeout(() => this.state.update((state) => (state === 'elsewhere' ? 'failed' : state)), PATIENCE_MS);
  }

  protected start(): void {
    if (this.started) {
      return;
    }
    this.started = true;
    if ('BroadcastChannel' in globalThis) {
      this.channel = new BroadcastChannel(CHANNEL + this.storage);
      this.channel.onmessage = ({ data }: MessageEvent<TabMessage>) => this.listen(data);
      this.say('who has them?');
    }
    this.startWorker();
  }

  protected startWorker(): void {
    const early = this.storage ? undefined : window.earlyDatabases;
    delete window.earlyDatabases;

    const worker = early?.worker ?? this.newWorker();
    const listen = (said: DatabaseReply | DatabaseNews): void => ('id' in said ? this.settle(said) : this.hear(said));
    worker.onmessage = ({ data }: MessageEvent<DatabaseReply | DatabaseNews>) => listen(data);
    worker.onerror = (event) => this.fail(new Error(event.message || 'The worker of the databases did not start'));
    this.worker = worker;
    early?.said.forEach(listen);
  }

  protected newWorker(): Worker {
    // The worker file may lie anywhere; it learns the address of the app from its name, and with it which storage to use.
    const name = new URL(document.baseURI);
    name.hash = this.storage;
    return new Worker(new URL('./databases.worker', import.meta.url), { type: 'module', name: name.href });
  }

  protected say(message: TabMessage): void {
    this.channel?.postMessage(message);
  }

  protected listen(message: TabMessage): void {
    if (message === 'hand them over') {
      void this.handOver();
    } else if (message === 'who has them?' && this.state() === 'open') {
      this.say('I have them');
    } else if (message === 'I have them' && this.state() === 'starting') {
      if (sessionStorage.getItem(TAKE_OVER_AT_START)) {
        sessionStorage.removeItem(TAKE_OVER_AT_START);
        this.takeOver();
      } else {
        this.state.set('elsewhere');
      }
    }
  }

  protected send(call: DatabaseCall): Promise<StatementOutcome | StatementOutcome[] | undefined> {
    if (this.state() !== 'open') {
      return Promise.reject(new CoreSilentError('The app is open in another tab'));
    }
    return this.post(call);
  }

  protected post(call: DatabaseCall): Promise<StatementOutcome | StatementOutcome[] | undefined> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.waiters.set(id, { resolve, reject });
      const request: DatabaseRequest = { ...call, id };
      try {
        this.worker!.postMessage(request);
      } catch (error) {
        // A value that cannot be copied cannot be stored either.
        this.waiters.delete(id);
        reject(error);
      }
    });
  }

  protected settle(reply: DatabaseReply): void {
    const waiter = this.waiters.get(reply.id);
    this.waiters.delete(reply.id);
    if ('error' in reply) {
      waiter?.reject(new SQLiteError(reply.error));
    } else {
      waiter?.resolve(reply.outcome);
    }
  }

  protected hear(news: DatabaseNews): void {
    if ('error' in news) {
      this.fail(new SQLiteError(news.error), news.state);
      return;
    }
    this.state.set(news.state);
    if (news.state === 'open') {
      this.lasting.set(news.lasting);
      if (news.lasting) {
        // The other tab may have been closed before this one could ask it.
        sessionStorage.removeItem(TAKE_OVER_AT_START);
      }
      this.opened.resolve();
    }
  }

  protected fail(error: Error, state: 'failed' | 'full' = 'failed'): void {
    this.state.set(state);
    this.opened.promise.catch(() => undefined);
    this.opened.reject(error);
    this.end(error);
  }

  protected async handOver(): Promise<void> {
    if (this.state() !== 'open') {
      if (this.worker) {
        // Waiting for them too. The tab that asks goes first, so this one queues anew.
        this.end(new CoreSilentError('The app is open in another tab'));
        setTimeout(() => this.startWorker(), QUEUE_ANEW_MS);
      }
      return;
    }
    // What was asked before is answered before this.
    const closed = this.post({ type: 'close' }).catch(() => undefined);
    this.state.set('taken');
    await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, HAND_OVER_MS))]);
    this.end(new CoreSilentError('The app is open in another tab'));
  }

  protected end(error: Error): void {
    this.worker?.terminate();
    this.worker = undefined;
    this.waiters.forEach((waiter) => waiter.reject(error));
    this.waiters.clear();
  }
}

export const browserDatabases = new BrowserDatabases();
