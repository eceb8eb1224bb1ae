/*
 * Starts the update manager with three steps of its own and compares which of them ran and what
 * version the setting holds afterwards. The expected lists rely on a version code of at least 3925
 * and below 9999, so that the last step never runs.
 */
import { Injectable } from '@angular/core';
import { CoreConfig, CoreUpdateManager } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { setUpClient } from '@testing/client';
import { CoreUpdateManagerProvider } from './update-manager';

describe('the steps after an update', () => {
  const run: number[] = [];

  @Injectable()
  class ManagerWithSteps extends CoreUpdateManagerProvider {
    protected override readonly steps = [3900, 3925, 9999].map((version) => ({
      version,
      run: async () => {
        run.push(version);
        if (failing === version) {
          throw new Error('no space left');
        }
      },
    }));
  }
  let failing = 0;

  setUpClient({ provide: CoreUpdateManagerProvider, useClass: ManagerWithSteps });

  beforeEach(() => {
    run.length = 0;
    failing = 0;
  });

  it.each([
    ['a fresh installation', 0, []],
    ['an older version', 3899, [3900, 3925]],
    ['the version before', 3910, [3925]],
    ['the same version', 3930, []],
    ['a newer version', 4000, []],
  ])('run once, for what %s left', async (_, applied, expected) => {
    // Without a stored value the manager reads 0, which it takes for a fresh installation: no step
    // runs, yet the version is noted.
    if (applied) {
      await CoreConfig.instance.set('version_applied', applied);
    }
    await CoreUpdateManager.instance.load();
    expect(run).toEqual(expected);
    expect(await CoreConfig.instance.get('version_applied')).toBe(CoreConstants.CONFIG.versioncode);
  });

  it('are tried again at the next start when one fails', async () => {
    await CoreConfig.instance.set('version_applied', 3899);
    failing = 3925;
    await CoreUpdateManager.instance.load();
    // Step 3900 has run as well, but one failure keeps the old value, so it would run again too.
    expect(await CoreConfig.instance.get('version_applied')).toBe(3899);
  });
});
