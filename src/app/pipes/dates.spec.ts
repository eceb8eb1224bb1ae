/*
 * Checks the pipes for dates and durations in two ways. A small component shows that rendered text
 * changes with the language, which needs pipes that are not pure; the other tests call `transform`
 * directly, with a fixed clock where the current day matters.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { CoreLang } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import german from '../../assets/lang/de.json';
import { CoreDateDayOrTimePipe } from './date-day-or-time';
import { CoreDurationPipe } from './duration';
import { CoreFormatDatePipe } from './format-date';
import { CoreTimeAgoPipe } from './time-ago';

@Component({
  imports: [CoreFormatDatePipe, CoreTimeAgoPipe],
  template: `{{ time | coreFormatDate: 'strftimedate' }}, {{ recently | coreTimeAgo }}`,
})
class Screen {
  /**
   * Milliseconds here, seconds in the next field, as the two pipes expect. Months count from zero,
   * so 4 is May.
   */
  protected readonly time = new Date(2026, 4, 4).getTime();
  protected readonly recently = Date.now() / 1000 - 2 * 86400;
}

describe('short dates and durations', () => {
  setUpClient();
  afterEach(() => void vi.useRealTimers());

  it('follow the language that the user chooses while they are on screen', async () => {
    const screen = TestBed.createComponent(Screen);
    await screen.whenStable();
    expect(screen.nativeElement.textContent).toBe('4 May 2026, 2 days ago');
    // The German texts must be there before the switch, since the pipes look them up when they run
    // again.
    TestBed.inject(TranslateService).setTranslation('de', german);
    await CoreLang.instance.changeCurrentLanguage('de');
    await screen.whenStable();
    expect(screen.nativeElement.textContent).toBe('4. Mai 2026, vor 2 Tagen');
  });

  it('say the time of what happened today, the day of all else, and nothing where there is no date', () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 4, 9, 30) });
    const show = (...date: [number, number, number, number, number]) =>
      new CoreDateDayOrTimePipe().transform(new Date(...date).getTime() / 1000);
    // The calendar day counts, not 24 hours: 23:55 is less than ten hours before 09:30, yet it
    // shows its day.
    expect([show(2026, 4, 4, 0, 5), show(2026, 4, 3, 23, 55), show(2025, 4, 4, 9, 30)]).toEqual([
      '00:05',
      '3 May 2026',
      '4 May 2025',
    ]);
    expect([0, null, undefined].map((value) => new CoreDateDayOrTimePipe().transform(value))).toEqual(['', '', '']);
  });

  it.each([
    [600, '10 mins'],
    [3661, '1 hour 1 min'],
    [86400, '1 day'],
    [7, '7 secs'],
    [null, ''],
  ])('%s seconds are "%s"', (seconds, text) => {
    // 3661 is 3600 + 60 + 1, and the odd second is left out.
    expect(new CoreDurationPipe().transform(seconds)).toBe(text);
  });
});
