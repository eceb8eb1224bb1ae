/** What a benchmark gives: how much longer one thing takes than another, in the same run on the same machine. */
export interface Benchmark {
  /** A sentence about the app. */
  name: string;
  /** The ratio (or the count) that must not be passed. */
  atMost: number;
  measure(context: BenchmarkContext): Promise<number>;
}

export interface BenchmarkContext {
  /** The address of a fresh demo site. */
  site: string;
}

/**
 * Runs both in turns, so that a busy moment of the machine hits both, and divides the medians.
 */
export async function compare(
  subject: () => Promise<unknown>,
  reference: () => Promise<unknown>,
  rounds = 30,
  /** What has to be done before each work and isn't measured. */
  prepare: () => Promise<unknown> = async () => undefined,
  warmUps = 3,
): Promise<number> {
  const times: [number[], number[]] = [[], []];
  for (let round = -warmUps; round < rounds; round++) {
    for (const [index, work] of [subject, reference].entries()) {
      await prepare();
      const start = performance.now();
      await work();
      // The first rounds only warm up.
      if (round >= 0) {
        times[index].push(performance.now() - start);
      }
    }
  }
  return median(times[0]) / median(times[1]);
}

export function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
}
