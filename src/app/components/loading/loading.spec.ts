/*
 * Checks the indicator through a host that flips `hideUntil`. The first test listens to the global
 * event and looks into the document at the moment it fires; the second uses fake timers to change
 * the state again before the content has settled.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreEvents } from '@/singletons/events';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreLoadingChangedData, CoreLoadingComponent } from './loading';

@Component({
  selector: 'app-host',
  imports: [CoreLoadingComponent],
  template: '<core-loading [hideUntil]="loaded()"><p>Content</p></core-loading>',
})
class Host {
  readonly loaded = signal(false);
}

describe('the loading indicator', () => {
  setUpClient();

  it('shows its content once the data is there, and says so when it can be measured', async () => {
    const fixture = TestBed.createComponent(Host);
    const element: HTMLElement = fixture.nativeElement;
    // The listener searches with `getElementById`, which finds only what is in the document.
    document.body.append(element);
    const events: (CoreLoadingChangedData & { inPage: boolean })[] = [];
    const observer = CoreEvents.on<CoreLoadingChangedData>(CoreEvents.CORE_LOADING_CHANGED, (data) => {
      // Looked up while the event is handled, since a later look could find content that was not
      // there yet when listeners were told.
      events.push({ ...data, inPage: !!document.getElementById(data.uniqueId)?.querySelector('p') });
    });
    onTestFinished(() => observer.off());

    await fixture.whenStable();
    expect(element.textContent?.trim()).toBe('Loading');
    expect(element.querySelector('[aria-busy]')?.getAttribute('aria-busy')).toBe('true');
    // The first binding of `hideUntil` counts as a change too, so one event comes before any data.
    await eventually(() => expect(events).toHaveLength(1));

    fixture.componentInstance.loaded.set(true);
    await eventually(() => expect(events).toHaveLength(2));
    expect(events.map(({ loaded, inPage }) => [loaded, inPage])).toEqual([
      [false, false],
      [true, true],
    ]);
    expect(element.textContent?.trim()).toBe('Content');
  });

  it('forgets the last steps of a change when the next one comes', async () => {
    const fixture = TestBed.createComponent(Host);
    await fixture.whenStable();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    // Loaded at 0 ms, the content would settle at 500 ms, but it is hidden again at 100 ms. The
    // 1000 ms that follow run past that point, so a timer left over would bring a class back.
    for (const loaded of [true, false]) {
      fixture.componentInstance.loaded.set(loaded);
      fixture.detectChanges();
      vi.advanceTimersByTime(100);
    }
    vi.advanceTimersByTime(1000);
    fixture.detectChanges();
    expect(fixture.nativeElement.querySelector('.core-loading-loaded, .core-loading-content')).toBeNull();
  });
});
