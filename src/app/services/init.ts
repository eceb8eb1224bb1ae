import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { executeOrderedPromises } from '@/services/utils/utils/promises';
import { idle } from '@/singletons/idle';
import { CoreLogger } from '@/singletons/logger';

/** Work that must be done before the first working screen. It never asks the user anything. */
export interface CoreInitHandler {
  /** Unique; used in every log line. */
  name: string;
  /** Higher starts earlier. Features stay at or below MAX_RECOMMENDED_PRIORITY. */
  priority?: number;
  /** Whether everything after it waits until it has ended. */
  blocking?: boolean;
  load(): void | Promise<void>;
}

/** The work done at start, in its order. A step that fails is logged, and the start goes on. */
@Injectable({ providedIn: 'root' })
export class CoreInitDelegate {
  static readonly DEFAULT_PRIORITY = 100;
  /** The client's own steps lie above it, so that those of features run after them. */
  static readonly MAX_RECOMMENDED_PRIORITY = 600;

  protected readonly initProcesses = new Map<string, CoreInitHandler>();
  protected readonly logger = CoreLogger.getInstance('CoreInitDelegate');
  protected readonly router = inject(Router);

  private readonly readiness = Promise.withResolvers<void>();
  private resolved = false;

  /** Completes when the user has something to look at, and the device is idle: the time for what nobody waits for. */
  readonly firstScreenShown = this.ready().then(() => this.untilNothingOpens());

  /** Adds a step. The first one with a name stays; what comes after the start has begun doesn't run. */
  registerProcess(handler: CoreInitHandler): void {
    handler.priority ??= CoreInitDelegate.DEFAULT_PRIORITY;

    if (this.initProcesses.has(handler.name)) {
      this.logger.log(`Process '${handler.name}' already registered.`);
      return;
    }
    this.logger.log(`Registering process '${handler.name}'.`);
    this.initProcesses.set(handler.name, handler);
  }

  /** Starts the steps, highest priority first. Only for the root module. */
  executeInitProcesses(): void {
    const steps = [...this.initProcesses.values()]
      .sort((first, second) => priorityOf(second) - priorityOf(first))
      .map((handler) => ({ function: () => this.execute(handler), blocking: !!handler.blocking }));

    const finish = (): void => {
      this.resolved = true;
      this.readiness.resolve();
    };
    executeOrderedPromises(steps).then(finish, finish);
  }

  /** Whether every step has ended. */
  isReady(): boolean {
    return this.resolved;
  }

  /** Completes when every step has ended. Never fails. */
  ready(): Promise<void> {
    return this.readiness.promise;
  }

  /** The device is idle too while the first screen waits for its code. */
  protected async untilNothingOpens(): Promise<void> {
    do {
      await idle();
    } while (this.router.currentNavigation());
  }

  protected async execute(handler: CoreInitHandler): Promise<void> {
    this.logger.debug(`Executing init process '${handler.name}'`);
    try {
      await handler.load();
    } catch (error) {
      this.logger.error(`Error while calling the init process '${handler.name}'. ${String(error)}`);
    }
  }
}

function priorityOf(handler: CoreInitHandler): number {
  return handler.priority ?? CoreInitDelegate.DEFAULT_PRIORITY;
}
