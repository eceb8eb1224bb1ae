/*
 * Checks the time shown by the chrono against a clock that the test moves by hand, with one
 * component carried through pause, limit and reset.
 */
import { TestBed } from '@angular/core/testing';
import { CoreChronoComponent } from './chrono';

describe('the time of a recording', () => {
  // `performance` is faked along with the interval, since the component measures by that clock and
  // merely ticks by the interval.
  beforeEach(() => vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] }));
  afterEach(() => vi.useRealTimers());

  it('goes on after a pause, ends once at its limit, and begins anew after a reset', async () => {
    const fixture = TestBed.createComponent(CoreChronoComponent);
    let ends = 0;
    fixture.componentInstance.onEnd.subscribe(() => ends++);
    const after = async (seconds: number, inputs: Record<string, unknown>): Promise<string> => {
      Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
      await fixture.whenStable();
      vi.advanceTimersByTime(seconds * 1000);
      await fixture.whenStable();
      return fixture.nativeElement.textContent;
    };

    expect(await after(3, { running: true, endTime: 65000 })).toBe('00:03');
    expect(await after(5, { running: false })).toBe('00:03');
    // The pause doesn't count: 3 and 60 seconds make 01:03.
    expect(await after(60, { running: true })).toBe('01:03');
    expect(ends).toBe(0);
    // Only 2 of these 60 seconds are left before the limit of 65000 ms, so the time stops at
    // 01:05.
    expect(await after(60, {})).toBe('01:05');
    expect(ends).toBe(1);
    expect(await after(1, { running: false, reset: true })).toBe('00:00');
    expect(await after(2, { running: true, reset: false })).toBe('00:02');
  });
});
