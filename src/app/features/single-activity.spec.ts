/*
 * Puts one activity of each type from the demo course into the single-activity component, one
 * after another, and notes how each ends. The notes are compared in one go at the end, so a single
 * run names every type that fails.
 */
import { TestBed } from '@angular/core/testing';
import { CoreCourseFormatSingleActivityComponent } from '@/core/courses/components/single-activity/single-activity';
import { CoreCourseHelper } from '@/core/courses/services/course-helper';
import { CoreCourses } from '@/core/courses/services/courses';
import { FEATURES } from '@/plug-in-features';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import * as features from './features.module';

const COURSE = 20;

describe('a course that consists of one activity', () => {
  setUpClient({ provide: FEATURES, useValue: features });

  it('shows it, whatever its type is', async () => {
    await signIn(demoSite());
    const course = (await CoreCourses.instance.getUserCourses()).find(({ id }) => id === COURSE);
    const modules = (await CoreCourseHelper.instance.getSectionsToShow(COURSE)).flatMap((section) => section.modules);
    // Later entries win in a map, so of two modules with the same type the last is tried. A module
    // without the visibility field counts as visible.
    const types = new Map(modules.filter(({ uservisible }) => uservisible !== false).map((one) => [one.modname, one]));
    types.delete('label');
    // With no types, both sides of the last comparison would be empty and the test would pass
    // without trying anything.
    expect(types.size).toBeGreaterThan(18);

    const states: Record<string, string> = {};
    for (const [type, module] of types) {
      const fixture = TestBed.createComponent(CoreCourseFormatSingleActivityComponent);
      fixture.componentRef.setInput('course', course);
      fixture.componentRef.setInput('sections', [{ id: 1, name: '', modules: [module] }]);
      const host = fixture.nativeElement as HTMLElement;
      document.body.append(host);
      const shown = '.core-loading-loaded, core-course-unsupported-module';
      // Running out of time is swallowed here, so that the type gets its note below and the
      // remaining types still have their turn.
      await eventually(() => expect(host.querySelector(shown)).not.toBe(null)).catch(() => undefined);
      // What a frame displays is not part of the host's text, so a frame alone counts as content.
      const isEmpty = !host.textContent.trim() && !host.querySelector('iframe');
      states[type] = host.querySelector('core-load-failure')?.textContent.trim() ?? (isEmpty ? 'empty' : 'shown');
      fixture.destroy();
    }
    expect(states).toEqual(Object.fromEntries(Array.from(types.keys(), (type) => [type, 'shown'])));
  });
});
