/*
 * Checks which sections the selector lists and when it works out their progress. Each case builds
 * new sections, renders the page with them and looks at two results: the labels of the rows, and
 * the progress that the page has written into the section records themselves.
 */
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import type { CoreCourseModuleRecord, CoreCourseRecord, CoreCourseSectionRecord } from '../../services/records';
import { CoreCourseSectionSelectorPage } from './section-selector';

/**
 * The state doubles as the id. Without a third argument `uservisible` stays undefined, which the
 * progress doesn't count as visible.
 */
const module = (state: number, tracking = 1, uservisible?: boolean): CoreCourseModuleRecord => ({
  id: state,
  modname: 'page',
  name: 'Page',
  uservisible,
  completiondata: { state, tracking },
});

describe('the list of sections', () => {
  setUpClient();

  const course = { id: 2, fullname: 'Tides', enablecompletion: 1, courseformatoptions: { coursedisplay: '1' } };
  // A function, not a constant: the page writes progress into these objects, so shared ones would
  // carry it from one case to the next.
  const makeSections = (): CoreCourseSectionRecord[] => [
    { id: -2, name: 'All sections', modules: [] },
    // Done, passed, failed and open; the last two don't count.
    {
      id: 1,
      name: 'First',
      modules: [1, 2, 3, 0].map((state) => module(state, 1, true)).concat(module(1), module(1, 0, true)),
    },
    { id: 2, name: 'Closed', modules: [module(1)], uservisible: false },
    { id: 3, name: 'Beyond', modules: [], hiddenbynumsections: true },
    { id: -1, name: 'Stealth', modules: [] },
  ];

  async function show(record?: CoreCourseRecord) {
    const sections = makeSections();
    const fixture = TestBed.createComponent(CoreCourseSectionSelectorPage);
    fixture.componentRef.setInput('sections', sections);
    fixture.componentRef.setInput('selected', sections[0]);
    fixture.componentRef.setInput('course', record);
    await fixture.whenStable();
    const rows = Array.from<HTMLElement>(fixture.nativeElement.querySelectorAll('[role^="menuitem"]'));
    return { sections, names: rows.map((row) => row.getAttribute('aria-label')) };
  }

  it('leaves out what the course page never shows', async () => {
    expect((await show(course)).names).toEqual(['All sections', 'First', 'Closed']);
  });

  // Of the first section's six modules four count, with states 1, 2, 3 and 0. Two of these are
  // complete, so 2 / 4 gives 50. The closed section gets no progress, as its module lacks
  // `uservisible: true`.
  it.each([
    [course, 50],
    [{ ...course, courseformatoptions: { coursedisplay: 0 } }, undefined],
    [{ ...course, enablecompletion: 0 }, undefined],
    [{ ...course, completionusertracked: false }, undefined],
    [undefined, undefined],
  ])('for the course %j the first section is done by %s percent', async (record, progress) => {
    expect((await show(record)).sections.map((section) => section.progress)).toEqual([
      undefined,
      progress,
      undefined,
      undefined,
      undefined,
    ]);
  });
});
