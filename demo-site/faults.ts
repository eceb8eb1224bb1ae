import type { Fault } from './commands.ts';
import { SiteError } from './errors.ts';

/** Waiting faults, the oldest first. */
export class Faults {
  readonly waiting: Fault[] = [];

  /** The fault that this request meets, if any; it is used up by that. */
  take(kinds: readonly Fault['kind'][], path: string, functions: readonly string[]): Fault | undefined {
    for (const [index, fault] of this.waiting.entries()) {
      const meant =
        (!fault.path || path.includes(fault.path)) && (!fault.function || functions.includes(fault.function));
      // An error without any aim is for functions, not for the pages around them.
      const aimless = fault.kind === 'error' && !fault.path && !functions.length;
      if (!kinds.includes(fault.kind) || !meant || aimless) continue;
      if (fault.skip) {
        fault.skip--;
        continue;
      }
      if (fault.times !== 0) {
        fault.times = (fault.times ?? 1) - 1;
        if (!fault.times) this.waiting.splice(index, 1);
      }
      return fault;
    }
    return undefined;
  }

  /** Fails when a function, or a whole address, is meant to refuse. */
  checkRefusal(path: string, name?: string): void {
    const fault = this.take(['error'], path, name ? [name] : []);
    if (!fault) return;
    const { errorcode = 'demofault', message = 'This fault was asked for', ...more } = fault.error ?? {};
    throw new SiteError(errorcode, message, more);
  }
}
