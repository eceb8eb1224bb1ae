/*
 * Tests the event list when what is loaded lies before its range. A host component plays the
 * parent: it owns the events and answers each loadMore by setting a new array. Its events step ten
 * seconds closer to NOW, so the list has to ask again until one reaches the range.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { setUpClient } from '@testing/client';
import type { TimelineEvent } from '../records';
import { AddonBlockTimelineEventsComponent } from './events';

const NOW = new Date(2027, 4, 10).getTime() / 1000;
const event = (id: number, timesort: number): TimelineEvent => ({ id, name: `Event ${id}`, url: '', timesort });

@Component({
  selector: 'app-host',
  imports: [AddonBlockTimelineEventsComponent],
  template: `<addon-block-timeline-events
    [events]="events()"
    [canLoadMore]="canLoadMore()"
    [from]="from"
    (loadMore)="loadMore()"
  />`,
})
class Host {
  readonly from = NOW;
  readonly events = signal([event(1, NOW - 20)]);
  readonly canLoadMore = signal(true);
  isOnline = true;

  loadMore(): void {
    const { length } = this.events();
    // From one event the next is Event 2 at NOW - 10, still too early; from two it is Event 3 at
    // NOW + 0, which is in, as the range includes its start.
    const next = event(length + 1, NOW + (length - 2) * 10);
    // Offline the array is new but no longer, which ends the spinner without another automatic
    // load.
    this.events.update((events) => [...events, ...(this.isOnline ? [next] : [])]);
    this.canLoadMore.set(length < 3);
  }
}

describe('what is due in a time', () => {
  setUpClient();

  it('is looked for behind all that is overdue', async () => {
    document.body.append(TestBed.createComponent(Host).nativeElement);
    await expect.element(page.getByText('Event 3')).toBeVisible();
    expect(page.getByText('Event 2').query()).toBeNull();
  });

  it('is never said to be nothing while the site may have more', async () => {
    const fixture = TestBed.createComponent(Host);
    fixture.componentInstance.isOnline = false;
    document.body.append(fixture.nativeElement);
    const loadMore = page.getByRole('button', { name: 'Load more' });
    await expect.element(loadMore).toBeVisible();
    expect(page.getByText('Nothing is due in this period.').query()).toBeNull();
    fixture.componentInstance.isOnline = true;
    // The click brings Event 2; as the list has grown, it then asks for Event 3 by itself.
    await loadMore.click();
    await expect.element(page.getByText('Event 3')).toBeVisible();
  });
});
