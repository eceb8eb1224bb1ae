/*
 * Scrolls a real list inside an ion-content and checks where it stands after rows come, go or
 * change height. The test is one sequence: each step starts from the scroll position and rows that
 * the previous one left, so the order matters. It begins at the end of the list, moves slightly
 * off it, then to the middle, and finally jumps back.
 */
import { Component, signal, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonContent } from '@ionic/angular/ion-content';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreReadingPlaceDirective } from './reading-place';

@Component({
  selector: 'app-host',
  imports: [CoreReadingPlaceDirective, IonContent],
  template: `
    <ion-content style="display: block; height: 300px">
      <div coreReadingPlace>
        @for (row of rows(); track row.id) {
          <div [id]="'row' + row.id" [style.height.px]="row.height">{{ row.id }}</div>
        }
      </div>
    </ion-content>
  `,
})
class Host {
  readonly place = viewChild.required(CoreReadingPlaceDirective);
  /**
   * 50 rows of 40 make 2000 pixels in a window of 300, so the end lies at a scrollTop of about
   * 1700.
   */
  readonly rows = signal(Array.from({ length: 50 }, (_, id) => ({ id, height: 40 })));
}

describe('a list that is read from its end', () => {
  setUpClient();

  it('stays at its end, and else at the line that is read, whatever comes around it', async () => {
    const fixture = TestBed.createComponent(Host);
    const { rows, place } = fixture.componentInstance;
    // Heights and scroll positions exist only for elements that are laid out in the document.
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    const content = fixture.nativeElement.querySelector('ion-content') as HTMLIonContentElement;
    const scroller = await content.getScrollElement();
    const fromEnd = () => scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
    const add = (id: number, first: boolean) =>
      rows.update((all) => (first ? [{ id, height: 90 }, ...all] : [...all, { id, height: 90 }]));

    await eventually(() => expect(scroller.scrollTop).toBeGreaterThan(1000));
    add(100, false);
    await eventually(() => expect(scroller.scrollHeight).toBeGreaterThanOrEqual(2090));
    await eventually(() => expect(fromEnd()).toBeLessThan(1));

    // The slow start of a swipe.
    scroller.scrollTop -= 5;
    await eventually(() => expect(fromEnd()).toBe(5));
    add(101, false);
    // Five pixels away no longer counts as the end: the new row of 90 stays below, 5 + 90 = 95.
    await eventually(() => expect(fromEnd()).toBe(95));

    scroller.scrollTop = 800;
    // Waits until the directive has noticed the scroll, before rows change around the line that is
    // read.
    await eventually(() => expect(place().isAtEnd()).toBe(false));
    const read = document.getElementById('row25')!;
    const before = read.getBoundingClientRect().top;
    add(102, true);
    add(103, false);
    rows.update((all) => all.filter(({ id }) => id !== 3).map((row) => (row.id < 5 ? { ...row, height: 70 } : row)));
    // Above row 25 a row of 90 came, one of 40 went, and rows 0, 1, 2 and 4 grew by 30 each: 800 +
    // 90 - 40 + 120 = 970. The row added at the bottom shifts nothing.
    await eventually(() => expect(scroller.scrollTop).toBe(800 + 90 - 40 + 4 * 30));
    expect(read.getBoundingClientRect().top).toBe(before);

    place().scrollToEnd();
    expect(fromEnd()).toBeLessThan(1);
    expect(place().isAtEnd()).toBe(true);
  });
});
