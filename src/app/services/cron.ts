import { Injectable } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { fromEvent } from 'rxjs';
import { CoreError } from '@/classes/errors';
import { CoreApp, CoreConfig, CoreInit } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import { CoreLogger } from '@/singletons/logger';
import { Network, UIZone } from '@/singletons/platform';
import { CoreAppProvider } from './app';
import type { AppDbSchema } from './app/database';
import { allPromises, ignoreErrors } from './utils/utils/promises';

export const CRON_TABLE_NAME = 'cron';

export const APP_SCHEMA: AppDbSchema = {
  name: 'CoreCronDelegate',
  version: 1,
  tables: [
    {
      name: CRON_TABLE_NAME,
      columns: [
        { name: 'id', type: 'TEXT', primaryKey: true },
        { name: 'value', type: 'INTEGER' },
      ],
    },
  ],
};

interface CronRecord {
  id: string;
  value: number;
}

/** A job that runs again and again by itself. */
export interface CoreCronJobHandler {
  /** Unique. */
  name: string;
  /** One run. Without a site id it works on every site. `force` says that the user asked for it. */
  execute?(siteId?: string, force?: boolean): unknown;
  /** In milliseconds; an hour when there is none. */
  getInterval?(): number;
  /** Yes, unless it says otherwise. */
  usesNetwork?(): boolean;
  /** It has waited for the network: it runs as soon as that is back, or an account opens, not only when it is due. */
  runsWhenConnected?: boolean;
  /** Yes, unless it says otherwise. */
  isSync?(): boolean;
  /** Whether "synchronise now" runs it; as `isSync`, unless it says otherwise. */
  canManualSync?(): boolean;
}

interface CronJob {
  readonly handler: CoreCronJobHandler;
  /** Whether it runs by itself. */
  running: boolean;
  /** The next run. It is there from the moment that its time is being looked up, so that there is never a second one. */
  next?: { due?: number; timer?: ReturnType<typeof setTimeout> };
  /** Kept beside the stored one: where the table can't be written, the job must not run back to back. */
  lastRun?: number;
}

/** Periodic jobs: one at a time, for the life of the app. */
@Injectable({ providedIn: 'root' })
export class CoreCronDelegate {
  static readonly DEFAULT_INTERVAL = 3600000;
  /** Also the time until the next try after a failure. */
  static readonly MIN_INTERVAL = 300000;
  /** Longest time that one run holds back the others. */
  static readonly MAX_TIME_PROCESS = 120000;
  /** The longest time of a browser's timer; it takes a longer one for none at all. */
  protected static readonly MAX_DELAY = 2 ** 31 - 1;

  protected readonly logger = CoreLogger.getInstance('CoreCronDelegate');
  protected readonly jobs = new Map<string, CronJob>();
  protected lastQueued: Promise<unknown> = Promise.resolve();

  protected readonly appDB = CoreApp.instance.getDB();
  // Should it fail, the reads and writes fail by themselves.
  protected readonly dbReady = ignoreErrors(CoreApp.instance.createTablesFromSchema(APP_SCHEMA));

  constructor() {
    // Timers stand still while the device sleeps: what became due meanwhile would wait as long again.
    fromEvent(document, 'visibilitychange')
      .pipe(takeUntilDestroyed())
      .subscribe(() => [...this.jobs.keys()].forEach((name) => this.setTimer(name)));
    Network.instance.onConnect().subscribe(() => UIZone.instance.run(() => this.startNetworkHandlers()));
    // The network may have come back while the app was closed, or the session had ended.
    CoreEvents.on(CoreEvents.LOGIN, async () => {
      await CoreInit.instance.firstScreenShown;
      this.startNetworkHandlers();
    });

    if (CoreAppProvider.isAutomated()) {
      // The automation tool runs jobs without waiting for their time.
      Object.assign(window, { cronProvider: this });
    }
  }

  /** Adds a job and starts it. The first one with a name stays. */
  register(handler: CoreCronJobHandler): void {
    if (!handler?.name) {
      return;
    }
    if (this.jobs.has(handler.name)) {
      this.logger.debug(`The cron handler '${handler.name}' is already registered.`);
      return;
    }
    this.logger.debug(`Register handler '${handler.name}' in cron.`);
    this.jobs.set(handler.name, { handler, running: false });
    this.startHandler(handler.name);
  }

  startHandler(name: string): void {
    const job = this.jobs.get(name);
    if (!job) {
      this.logger.debug(`Cannot start handler '${name}', is invalid.`);
    } else if (job.running) {
      this.logger.debug(`Handler '${name}', is already running.`);
    } else {
      job.running = true;
      void this.scheduleNextExecution(name);
    }
  }

  stopHandler(name: string): void {
    const job = this.jobs.get(name);
    if (!job) {
      this.logger.debug(`Cannot stop handler '${name}', is invalid.`);
    } else if (!job.running) {
      this.logger.debug(`Cannot stop handler '${name}', it's not running.`);
    } else {
      job.running = false;
      this.cancelNext(job);
    }
  }

  startNetworkHandlers(): void {
    for (const [name, { handler }] of this.jobs) {
      if (this.handlerUsesNetwork(name)) {
        this.startHandler(name);
      }
      if (handler.runsWhenConnected) {
        void ignoreErrors(this.checkAndExecuteHandler(name));
      }
    }
  }

  /** Runs a job now, also without Wi-Fi. Fails when the run does. */
  async forceCronHandlerExecution(name: string, siteId?: string): Promise<void> {
    const job = this.jobs.get(name);
    if (job) {
      job.running = true;
      this.cancelNext(job);
    }
    await this.checkAndExecuteHandler(name, true, siteId);
  }

  /** Runs every synchronisation now. Fails, when all are done, if one of them did. */
  async forceSyncExecution(siteId?: string): Promise<void> {
    const names = [...this.jobs.keys()].filter((name) => this.isHandlerManualSync(name));
    await allPromises(names.map((name) => this.forceCronHandlerExecution(name, siteId)));
  }

  /** Runs a job after those that are waiting already, if the connection allows it. */
  async checkAndExecuteHandler(name: string, force = false, siteId?: string): Promise<void> {
    const job = this.jobs.get(name);
    if (!job?.handler.execute) {
      throw this.refusal(`Cannot execute handler because is invalid: ${name}`);
    }

    if (this.handlerUsesNetwork(name) && !CoreApp.instance.isOnline()) {
      // It starts again with the connection.
      this.stopHandler(name);
      throw this.refusal(`Cannot execute handler because device is offline: ${name}`);
    }

    if (!force && this.isHandlerSync(name) && (await this.mustWaitForWifi())) {
      void this.scheduleNextExecution(name, CoreCronDelegate.MIN_INTERVAL);
      throw this.refusal(`Cannot execute handler because device is using limited connection: ${name}`);
    }

    const run = this.lastQueued.then(() => this.runAndReschedule(name, force, siteId));
    this.lastQueued = ignoreErrors(run);
    await run;
  }

  protected async runAndReschedule(name: string, force: boolean, siteId?: string): Promise<void> {
    try {
      await this.executeHandler(name, force, siteId);
    } catch (error) {
      this.logger.error(`Execution of handler '${name}' failed.`, error);
      void this.scheduleNextExecution(name, CoreCronDelegate.MIN_INTERVAL);
      throw new CoreError(`Execution of handler '${name}' failed.`);
    }

    this.logger.debug(`Execution of handler '${name}' was a success.`);
    // Stored first: the time of the next run is counted from it.
    await ignoreErrors(this.setHandlerLastExecutionTime(name, Date.now()));
    void this.scheduleNextExecution(name);
  }

  /** One run. After the time limit it counts as done, and goes on beside the others. */
  protected async executeHandler(name: string, force: boolean, siteId?: string): Promise<void> {
    this.logger.debug(`Executing handler: ${name}`);
    const handler = this.jobs.get(name)?.handler;
    const limit = Promise.withResolvers<void>();
    const timer = setTimeout(() => {
      this.logger.debug(`Resolving execution of handler '${name}' because it took too long.`);
      limit.resolve();
    }, CoreCronDelegate.MAX_TIME_PROCESS);

    try {
      await Promise.race([handler?.execute?.(siteId, force), limit.promise]);
    } finally {
      clearTimeout(timer);
    }
  }

  /** Without a delay: one interval after the last run. */
  protected async scheduleNextExecution(name: string, delay = 0): Promise<void> {
    const job = this.jobs.get(name);
    if (!job || job.next) {
      return;
    }

    const next: CronJob['next'] = {};
    job.next = next;
    // What became due while the app was closed would slow down its start.
    await CoreInit.instance.firstScreenShown;
    const time = delay || (await this.getDelay(name, job));
    if (job.next !== next) {
      // Stopped or forced while the last run was being read.
      return;
    }

    this.logger.debug(`Scheduling next execution of handler '${name}' in '${time}' ms`);
    next.due = Date.now() + time;
    this.setTimer(name);
  }

  private setTimer(name: string): void {
    const job = this.jobs.get(name);
    if (!job?.next?.due) {
      return;
    }
    clearTimeout(job.next.timer);
    // The clock may have been set back since.
    const time = Math.min(job.next.due - Date.now(), this.getHandlerInterval(name));
    job.next.timer = setTimeout(
      () => {
        job.next = undefined;
        void ignoreErrors(this.checkAndExecuteHandler(name));
      },
      Math.min(Math.max(0, time), CoreCronDelegate.MAX_DELAY),
    );
  }

  private async getDelay(name: string, job: CronJob): Promise<number> {
    const interval = this.getHandlerInterval(name);
    const lastRun = job.lastRun ?? (await this.getHandlerLastExecutionTime(name));
    // A clock that was ahead and has been put right must not stop the job for that long.
    return Math.min(interval, lastRun + interval - Date.now());
  }

  private cancelNext(job: CronJob): void {
    clearTimeout(job.next?.timer);
    job.next = undefined;
  }

  getHandlerInterval(name: string): number {
    const interval = Number(this.jobs.get(name)?.handler.getInterval?.());
    return interval ? Math.max(interval, CoreCronDelegate.MIN_INTERVAL) : CoreCronDelegate.DEFAULT_INTERVAL;
  }

  getHandlerLastExecutionId(name: string): string {
    return `last_execution_${name}`;
  }

  /** When the job's last good run ended, in ms; 0 when there was none. */
  async getHandlerLastExecutionTime(name: string): Promise<number> {
    await this.dbReady;
    const id = this.getHandlerLastExecutionId(name);
    const record = await ignoreErrors(this.appDB.getRecord<CronRecord>(CRON_TABLE_NAME, { id }));
    return Number(record?.value) || 0;
  }

  async setHandlerLastExecutionTime(name: string, time: number): Promise<void> {
    const job = this.jobs.get(name);
    if (job) {
      job.lastRun = time;
    }
    await this.dbReady;
    const record: CronRecord = { id: this.getHandlerLastExecutionId(name), value: time };
    await this.appDB.insertRecord(CRON_TABLE_NAME, record);
  }

  handlerUsesNetwork(name: string): boolean {
    return this.jobs.get(name)?.handler.usesNetwork?.() ?? true;
  }

  isHandlerSync(name: string): boolean {
    return this.jobs.get(name)?.handler.isSync?.() ?? true;
  }

  isHandlerManualSync(name: string): boolean {
    return this.jobs.get(name)?.handler.canManualSync?.() ?? this.isHandlerSync(name);
  }

  hasSyncHandlers(): boolean {
    return [...this.jobs.keys()].some((name) => this.isHandlerSync(name));
  }

  hasManualSyncHandlers(): boolean {
    return [...this.jobs.keys()].some((name) => this.isHandlerManualSync(name));
  }

  private async mustWaitForWifi(): Promise<boolean> {
    const onlyOnWifi = await CoreConfig.instance.get(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, false);
    return !!onlyOnWifi && !CoreApp.instance.isWifi();
  }

  private refusal(message: string): CoreError {
    this.logger.debug(message);
    return new CoreError(message);
  }
}
