/*
 * Tests four small pieces of the interface in a real document: the focus directive, the room for a
 * floating button, the long press and the list that draws more rows, besides the lookup of icon
 * files. Host carries the three directives on one page, LongList the rows. A test mounts its
 * component in the body, waits with `found` for what the page does by itself, then acts through
 * signals or events and looks at the result in the document.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonInput } from '@ionic/angular/ion-input';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { libraryIcon } from '@/singletons/icons';
import { setUpClient } from '@testing/client';
import { found } from '@testing/eventually';
import { CoreAutoFocusDirective } from './auto-focus';
import { CoreFabDirective } from './fab';
import { CoreLongPressDirective } from './long-press';

@Component({
  selector: 'app-host',
  imports: [CoreAutoFocusDirective, CoreFabDirective, CoreLongPressDirective, IonContent, IonFab, IonInput],
  template: `
    <ion-content>
      <ion-input [core-auto-focus]="focus" label="Name" />
      <p (longPress)="pressed.set(pressed() + 1)">Copy me</p>
      @if (floating()) {
        <ion-fab core-fab slot="fixed" />
      }
    </ion-content>
  `,
})
class Host {
  readonly focus = true;
  /**
   * Starts as true, so the button is there from the first drawing; setting it to false takes it
   * out of the page again.
   */
  readonly floating = signal(true);
  readonly pressed = signal(0);
}

@Component({
  selector: 'app-long-list',
  imports: [CoreMoreRowsComponent, IonContent],
  template: `
    <ion-content>
      @for (row of rows.slice(0, drawn()); track row) {
        <p>{{ row }}</p>
      }
      <core-more-rows [(drawn)]="drawn" [total]="rows.length" />
    </ion-content>
  `,
  styles: 'p { height: 100px }',
})
class LongList {
  /**
   * With the fixed height of 100 pixels a row, the whole list is 20000 pixels high.
   */
  readonly rows = Array.from({ length: 200 }, (_, row) => row);
  readonly drawn = signal(1);
}

describe('small directives', () => {
  setUpClient();

  async function open(): Promise<{ host: Host; element: HTMLElement; settle: () => Promise<unknown> }> {
    const fixture = TestBed.createComponent(Host);
    // Focus, sizes and scrolling work only for an element that is in the document, which a fixture
    // need not be by itself.
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    return { host: fixture.componentInstance, element: fixture.nativeElement, settle: () => fixture.whenStable() };
  }

  it('make room under the page for a floating button, as long as it is there', async () => {
    const { host, element, settle } = await open();
    const scroller = await found(() => element.querySelector('ion-content')?.getScrollElement());
    await found(() => scroller?.style.paddingBottom === '56px');
    host.floating.set(false);
    await settle();
    expect(scroller?.style.paddingBottom).toBe('0px');
  });

  it('put the focus into the input of a new screen', async () => {
    const { element } = await open();
    // Without the first condition, two missing elements would compare as null and null, and the
    // test would pass before there is any input.
    await found(() => document.activeElement && document.activeElement === element.querySelector('input'));
  });

  it('leave the focus to a user who was quicker', async () => {
    const { element } = await open();
    const input = await found(() => element.querySelector('input'));
    input.focus();
    input.blur();
    // Nothing is to happen here, so there is no condition to wait for: a focus that comes late
    // gets 300 ms to show itself.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(document.activeElement).not.toBe(input);
  });

  it('draw a long list to its end for who scrolls there', async () => {
    const fixture = TestBed.createComponent(LongList);
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    const content = fixture.nativeElement.querySelector('ion-content');
    const scroller = await found(() => content?.getScrollElement());
    const rows = (): number => fixture.nativeElement.querySelectorAll('p').length;
    // Rows are added until they fill the view: at a height of 896 pixels, nine rows are enough, as
    // 900 > 896. The rest must not be drawn yet.
    await found(() => rows() * 100 > scroller.clientHeight);
    expect(rows()).toBeLessThan(200);
    await found(() => {
      // Set anew at each try, because rows that were added have moved the end further down.
      scroller.scrollTop = scroller.scrollHeight;
      return rows() === 200;
    });
  });

  // Duration in milliseconds, sideways distance in pixels, and the presses expected. The slow
  // swipe goes down at 1000, has moved 50 pixels at 1300 and ends at 1600: long enough, but not
  // still.
  it.each([
    ['a tap', 100, 0, 0],
    ['a long press', 600, 0, 1],
    ['a slow swipe', 600, 50, 0],
  ])('take %s for what it is', async (_, duration, distance, presses) => {
    const { host, element } = await open();
    const text = element.querySelector('p') as HTMLElement;
    const send = (type: string, time: number, clientX: number, target: EventTarget = text): void => {
      const event = new MouseEvent(type, { bubbles: true, clientX, clientY: 0, button: 0 });
      // An event's own time can't be set through its constructor. This property hides it, so a
      // press of 600 ms needs no waiting.
      Object.defineProperty(event, 'timeStamp', { value: time });
      target.dispatchEvent(event);
    };
    send('mousedown', 1000, 0);
    send('mousemove', 1000 + duration / 2, distance, document);
    // The framework follows movements once in a frame.
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    send('mouseup', 1000 + duration, distance, document);
    expect(host.pressed()).toBe(presses);
  });

  // The prefix chooses the folder, and older names lead to the present file: "fa-close" to
  // "times". Without the hyphen, "fa" is no library icon; "fa-" is one, with an empty file name.
  it.each([
    ['fa-times', 'solid/times'],
    ['far-check-circle', 'regular/check-circle'],
    ['fab-git', 'brands/git'],
    ['fa-newspaper-o', 'regular/newspaper'],
    ['fa-close', 'solid/times'],
    ['fa-', 'solid/'],
    ['fa', undefined],
    ['arrow-back', undefined],
    ['search', undefined],
  ])('find the icon %s in %s', (name, file) => {
    expect(libraryIcon(name)).toBe(file === undefined ? undefined : `assets/fonts/font-awesome/${file}.svg`);
  });
});
