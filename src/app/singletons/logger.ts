import { CoreConstants } from './constants';

type LogFn = (...data: unknown[]) => void;

/** Writes the lines of one class to the console, each with its time and the class name. Mute in production and tests. */
export class CoreLogger {
  /** The locale of the timestamps; the language service keeps it current. */
  static locale = 'en-US';

  protected constructor(
    readonly log: LogFn,
    readonly info: LogFn,
    readonly warn: LogFn,
    readonly debug: LogFn,
    readonly error: LogFn,
  ) {}

  static getInstance(className = ''): CoreLogger {
    if (CoreConstants.BUILD.isProduction || CoreConstants.BUILD.isTesting) {
      if (CoreConstants.BUILD.isProduction) {
        // Without a line of ours beneath it: the console notes where a call comes from, and to find that out the browser
        // reads the whole client once more.
        queueMicrotask(console.warn.bind(console, 'Log is disabled in production app'));
      }
      const mute = (): void => undefined;
      return new CoreLogger(mute, mute, mute, mute, mute);
    }

    // Looked up at each line, so that a console replaced later (by a test, by a debugger) is used.
    const channel = (level: 'log' | 'info' | 'warn' | 'debug' | 'error'): LogFn =>
      this.prepareLogFn((...data) => console[level](...data), className);
    return new CoreLogger(channel('log'), channel('info'), channel('warn'), channel('debug'), channel('error'));
  }

  private static prepareLogFn(logFn: LogFn, className: string): LogFn {
    return (first, ...rest) => logFn(`${this.timestamp()} ${className}: ${String(first)}`, ...rest);
  }

  private static timestamp(): string {
    const now = new Date();
    const date = now.toLocaleDateString(this.locale, { day: 'numeric', month: 'numeric', year: 'numeric' });
    const time = now.toLocaleTimeString(this.locale);
    return `${date} ${time}`.replace(/\u202f/g, ' ');
  }
}
