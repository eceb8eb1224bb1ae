/*
 * Checks the order in which the steps at start run and when the start counts as finished. Each
 * registered step notes its name when it begins and then hangs on a promise that the test settles
 * by hand, so the test decides which step ends when.
 */
import { CoreInit } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { CoreInitHandler } from './init';

describe('the work at start', () => {
  setUpClient();

  let started: string[];
  const steps = new Map<string, PromiseWithResolvers<void>>();

  beforeEach(() => {
    started = [];
    steps.clear();
  });

  function register(name: string, options: Partial<CoreInitHandler> = {}): void {
    const work = Promise.withResolvers<void>();
    steps.set(name, work);
    CoreInit.instance.registerProcess({
      name,
      // Replaced when `options` brings its own `load`; such a step doesn't appear in `started`.
      load: () => {
        started.push(name);
        return work.promise;
      },
      ...options,
    });
  }

  /** Lets everything run that waits for nothing but this. */
  const settle = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

  // Registered out of order, they must start by priority: 500, 300, 200, 100. B blocks nothing, so
  // C starts beside it; D waits for C but not for B.
  it('waits for blocking steps only, and is ready when all have ended', async () => {
    register('D', { priority: 100 });
    register('B', { priority: 300 });
    register('A', { priority: 500, blocking: true });
    register('C', { priority: 200, blocking: true });
    CoreInit.instance.executeInitProcesses();
    await settle();
    expect(started).toEqual(['A']);

    steps.get('A')?.resolve();
    await settle();
    expect(started).toEqual(['A', 'B', 'C']);

    steps.get('C')?.resolve();
    await settle();
    expect(started).toEqual(['A', 'B', 'C', 'D']);

    steps.get('D')?.resolve();
    await settle();
    // B, which nothing waited for, is still running and alone keeps the start from being ready.
    expect(CoreInit.instance.isReady()).toBe(false);

    steps.get('B')?.resolve();
    await CoreInit.instance.ready();
    expect(CoreInit.instance.isReady()).toBe(true);
  });

  it('goes on after a step that fails, at once or later', async () => {
    register('throws', {
      priority: 3,
      blocking: true,
      load: () => {
        throw new Error('at once');
      },
    });
    register('rejects', { priority: 2, blocking: true });
    register('last', { priority: 1 });
    CoreInit.instance.executeInitProcesses();
    steps.get('rejects')?.reject(new Error('later'));
    steps.get('last')?.resolve();

    await CoreInit.instance.ready();
    // 'throws' is absent only because its own `load` notes nothing.
    expect(started).toEqual(['rejects', 'last']);
  });

  // If 0 were taken for a missing priority, 'zero' would get 100 as well and, registered first,
  // start before 'usual'.
  it('keeps the first step of a name, and a priority of 0', async () => {
    register('zero', { priority: 0 });
    register('usual');
    register('usual', { priority: 900 });
    const twice = steps.get('usual');
    CoreInit.instance.executeInitProcesses();
    await settle();
    expect(started).toEqual(['usual', 'zero']);
    twice?.resolve();
  });
});
