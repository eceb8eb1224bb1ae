/*
 * Runs the queue runner with promises that the test settles by hand, so that the jobs started so
 * far can be checked between two settlements.
 */
import { CoreQueueRunner } from './queue-runner';

describe('the queue runner', () => {
  /** A job that ends when told to, and tells when it starts. */
  function job<Result>(started: string[], name: string): PromiseWithResolvers<Result> & { fn: () => Promise<Result> } {
    const work = Promise.withResolvers<Result>();
    return { ...work, fn: () => (started.push(name), work.promise) };
  }

  it('starts no more jobs at once than allowed, in the order of the calls', async () => {
    const started: string[] = [];
    const runner = new CoreQueueRunner(2);
    const jobs = ['a', 'b', 'c', 'd'].map((name) => ({ name, ...job<string>(started, name) }));
    const results = jobs.map(({ name, fn }) => runner.run(name, fn));
    expect(started).toEqual(['a', 'b']);

    // Job b fails while a is still running: a failure has to free its slot as a success does, or c
    // would not start.
    jobs[1].reject(new Error('b failed'));
    await expect(results[1]).rejects.toThrow('b failed');
    expect(started).toEqual(['a', 'b', 'c']);

    [0, 2, 3].forEach((index) => jobs[index].resolve(jobs[index].name));
    expect(await Promise.all([results[0], results[2], results[3]])).toEqual(['a', 'c', 'd']);
  });

  it('joins a job of the same id, unless repeats are allowed', async () => {
    const runner = new CoreQueueRunner();
    const results = await Promise.all([
      runner.run('x', () => 'first'),
      runner.run('x', () => 'joined'),
      runner.run('x', () => 'second', { allowRepeated: true }),
      runner.run('x', () => 'third', { allowRepeated: true }),
    ]);
    // The ids become x, x, x-1 and x-2: the second call joins the first, and its own function is
    // not run.
    expect(results).toEqual(['first', 'first', 'second', 'third']);
    // The first x has left the queue when it ended, so its id is free again.
    expect(await runner.run('x', () => 'again')).toBe('again');
  });
});
