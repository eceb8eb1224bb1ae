/*
 * Checks the text of log lines and their absence in production. The flags in CoreConstants.BUILD
 * are shared, and getInstance reads them when it makes a logger, so each test sets them first and
 * a hook puts them back.
 */
import { CoreLang } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { CoreConstants } from './constants';
import { CoreLogger } from './logger';

describe('log lines', () => {
  setUpClient();
  const build = { ...CoreConstants.BUILD };

  afterEach(() => {
    Object.assign(CoreConstants.BUILD, build);
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it.each([
    ['en', '25/12/2020 14:03:07'],
    ['en-us', '12/25/2020 2:03:07 PM'],
  ])(
    'begin with the time, as it is written in the language "%s", and the name of the class',
    async (language, time) => {
      await CoreLang.instance.changeCurrentLanguage(language);
      // Months count from zero, so 11 is December.
      vi.useFakeTimers({ toFake: ['Date'], now: new Date(2020, 11, 25, 14, 3, 7) });
      const debug = vi.spyOn(console, 'debug').mockReturnValue();
      const details = { id: 1 };

      CoreConstants.BUILD.isTesting = false;
      CoreLogger.getInstance('CoreSitesProvider').debug('Ready', details);
      CoreLogger.getInstance().debug('Ready');
      expect(debug.mock.calls).toEqual([[`${time} CoreSitesProvider: Ready`, details], [`${time} : Ready`]]);
    },
  );

  it('are not written in production, and each logger says so once', async () => {
    // The spies must be in place before the loggers are made, because getInstance binds
    // console.warn at once.
    const [warn, error] = [vi.spyOn(console, 'warn').mockReturnValue(), vi.spyOn(console, 'error').mockReturnValue()];
    CoreConstants.BUILD.isProduction = true;
    const loggers = [CoreLogger.getInstance('A'), CoreLogger.getInstance('B')];
    loggers.forEach((logger) => logger.error('token=abc'));
    // Each logger queues its notice as a microtask; this wait lets both run before the check.
    await Promise.resolve();
    expect(warn.mock.calls).toEqual([['Log is disabled in production app'], ['Log is disabled in production app']]);
    expect(error).not.toHaveBeenCalled();
  });
});
