/*
 * Checks the row of a module as the user meets it, in a real page: its badges, what a tap sets
 * off, what a closed module leaves out, and how foreign markup is treated. Each case builds its
 * row through one helper, which lays the changes of that case over a plain, open module.
 */
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { setUpClient } from '@testing/client';
import type { CoreCourseModuleHandlerData, CoreCourseModuleRecord } from '../../services/records';
import { CoreCourseModuleComponent } from './module';

describe('the row of a module', () => {
  setUpClient();

  async function show(
    change: Partial<CoreCourseModuleRecord>,
    look: Partial<CoreCourseModuleHandlerData> = {},
    section?: { visible?: number },
  ): Promise<HTMLElement> {
    const fixture = TestBed.createComponent(CoreCourseModuleComponent);
    const handlerData = { title: 'Tide table', a11yTitle: 'Tide table', action: vi.fn(), ...look };
    // The changes come last, so a case can override any default, even the handler's data as a
    // whole.
    const module = { id: 7, modname: 'page', modnametranslated: 'Page', name: 'Tide table', handlerData, ...change };
    fixture.componentRef.setInput('module', module);
    fixture.componentRef.setInput('courseId', 2);
    fixture.componentRef.setInput('section', section);
    // Inputs take effect on the next rendering; without this wait the cases would read an
    // unfinished row.
    await fixture.whenStable();
    return fixture.nativeElement;
  }

  const HIDDEN = 'Hidden from students';
  const NOT_SHOWN = 'Available, but not shown on the course page';

  // A hidden module gets its badge only if its section doesn't already account for it. With
  // visible 0 in a section with visible 1 the badge is there; with visible 0, or no value at all,
  // in the section it is not. Hidden also wins over stealth.
  it.each([
    [{}, undefined, ''],
    [{ visible: 0 }, undefined, HIDDEN],
    [{ visible: 0 }, { visible: 1 }, HIDDEN],
    [{ visible: 0 }, { visible: 0 }, ''],
    [{ visible: 0 }, {}, ''],
    [{ visible: 0, isStealth: true }, undefined, HIDDEN],
    [{ visible: 1, isStealth: true }, undefined, NOT_SHOWN],
    [{ completiondata: { tracking: 1, state: 1, offline: true } }, undefined, 'Not sent yet'],
  ])('with %j in the section %j says "%s"', async (module, section, words) => {
    const row = await show(module, {}, section);
    const badges = Array.from(row.querySelectorAll('.core-badge'), (badge) => badge.textContent.trim());
    // Joined with commas, so a second badge would fail the case, and an empty text means no badge.
    expect(badges.join()).toBe(words);
  });

  it('opens the module with a tap, and nothing with a tap on its buttons', async () => {
    const action = vi.fn();
    const watch = vi.fn();
    await show({}, { action, buttons: [{ icon: 'eye', label: 'core.download', action: watch }] });
    await page.getByRole('button', { name: 'Download' }).click();
    // Counted before the row itself is tapped: one call for the button and none for the module
    // prove that the tap didn't travel on to the row.
    expect([watch.mock.calls.length, action.mock.calls.length]).toEqual([1, 0]);
    await page.getByRole('button', { name: 'Tide table, Page' }).click();
    expect(action).toHaveBeenCalledOnce();
  });

  it('offers nothing of what is not open to the user, and says why', async () => {
    const row = await show(
      { uservisible: false, availabilityinfo: 'From <b>May</b> on', completiondata: { tracking: 1, state: 0 } },
      { buttons: [{ icon: 'eye', label: 'core.download', action: vi.fn() }] },
    );
    // This covers the row, the handler's button and manual completion at once.
    expect(row.querySelector('button')).toBeNull();
    await expect.element(page.getByText('From May on')).toBeVisible();
  });

  it('cleans a badge that its handler brings', async () => {
    const row = await show({}, { extraBadge: '3 new <img src="x" onerror="this.dataset.ran = 1">' });
    await expect.element(page.getByText('3 new')).toBeVisible();
    // Looked up only after the text has appeared; in a row not yet drawn the attribute would be
    // missing anyway.
    expect(row.querySelector('[onerror]')).toBeNull();
  });
});
