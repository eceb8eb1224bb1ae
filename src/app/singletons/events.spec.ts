/*
 * Checks how named events reach their listeners: filtered by site, replayed when unique, ended
 * together, or ended with a screen. Each test takes a fresh event name, gathers what arrives in an
 * array and compares it after the triggers; delivery is synchronous, so nothing waits for it. The
 * nested group alone signs in, because its listener takes the id of the current site.
 */
import { EnvironmentInjector, createEnvironmentInjector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { signIn } from '@testing/signed-in';
import { CoreSites } from './companions';
import { CoreEvents, listenToSite } from './events';

describe('events', () => {
  let count = 0;
  let name: string;
  // Subjects and past unique events are static and outlive a test, so a reused name could replay
  // an earlier payload.
  beforeEach(() => (name = `test-${++count}`));

  /** Listens, and gives what it heard. */
  function listen(siteId?: string): unknown[] {
    const heard: unknown[] = [];
    CoreEvents.on(name, (data) => heard.push(data), siteId);
    return heard;
  }

  it('reach every listener at once, but those of one site only with records of that site', () => {
    // No subject exists under this name yet, so the value is dropped and neither list holds it.
    CoreEvents.trigger(name, 'too early');
    const [all, ofA] = [listen(), listen('a')];
    CoreEvents.trigger(name, { x: 1 }, 'a');
    CoreEvents.trigger(name, undefined, 'a');
    CoreEvents.trigger(name, { x: 2 }, 'b');
    CoreEvents.trigger(name, 300);
    CoreEvents.trigger(name);
    expect(all).toEqual([{ x: 1, siteId: 'a' }, { siteId: 'a' }, { x: 2, siteId: 'b' }, 300, undefined]);
    expect(ofA).toEqual([{ x: 1, siteId: 'a' }, { siteId: 'a' }]);
  });

  it('keep the methods of what they carry', () => {
    class Site {
      /**
       * An own property, which a spread copy would keep; getName sits on the prototype and would
       * be lost.
       */
      getId = (): string => 'a';
      getName(): string {
        return 'School';
      }
    }
    const heard = listen('a') as Site[];
    CoreEvents.trigger(name, new Site(), 'a');
    expect(heard[0].getName()).toBe('School');
  });

  it('that happen once per run also reach those who come later', () => {
    const before = listen();
    CoreEvents.triggerUnique(name, { x: 1 }, 'a');
    CoreEvents.triggerUnique(name, { x: 2 });
    // The stored payload reaches even a listener for site b, as no filter applies to it; nothing
    // is subscribed, so { x: 3 } does not arrive.
    const after = listen('b');
    CoreEvents.trigger(name, { x: 3 });
    expect(before).toEqual([{ x: 1, siteId: 'a' }, { x: 3 }]);
    expect(after).toEqual([{ x: 1, siteId: 'a' }]);
  });

  it('of several names end together', () => {
    const heard: unknown[] = [];
    const observer = CoreEvents.onMultiple([name, `${name}-b`], (data) => heard.push(data));
    CoreEvents.trigger(name, 1);
    CoreEvents.trigger(`${name}-b`, 2);
    observer.off();
    CoreEvents.trigger(name, 3);
    CoreEvents.trigger(`${name}-b`, 4);
    expect(heard).toEqual([1, 2]);
  });

  describe('on a screen', () => {
    setUpClient();

    it('are those of the site that it was opened for, until it is closed', async () => {
      await signIn(demoSite());
      const siteId = CoreSites.instance.getCurrentSiteId();
      const heard: unknown[] = [];
      const screen = createEnvironmentInjector([], TestBed.inject(EnvironmentInjector));
      runInInjectionContext(screen, () => listenToSite<{ x: number }>([name, `${name}-b`], ({ x }) => heard.push(x)));
      CoreEvents.trigger(name, { x: 1 }, 'another-site');
      // The filter took its site id when listening began, so events of that site still arrive
      // after this.
      await CoreSites.instance.logout();
      CoreEvents.trigger(name, { x: 2 }, siteId);
      CoreEvents.trigger(`${name}-b`, { x: 3 }, siteId);
      screen.destroy();
      CoreEvents.trigger(name, { x: 4 }, siteId);
      expect(heard).toEqual([2, 3]);
    });
  });
});
