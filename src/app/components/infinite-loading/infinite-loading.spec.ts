/*
 * Runs the loader inside a real scrolling `ion-content`, with a host that keeps the callback which
 * `action` hands out until the test calls it to end an attempt. One test goes through a scroll
 * that succeeds, a scroll that fails, a retry by button and one more scroll. A trigger that stayed
 * dead after one step would leave the next scroll without a callback.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonContent } from '@ionic/angular/ion-content';
import { setUpClient } from '@testing/client';
import { found } from '@testing/eventually';
import { CoreInfiniteLoadingComponent } from './infinite-loading';

@Component({
  selector: 'app-host',
  imports: [CoreInfiniteLoadingComponent, IonContent],
  template: `
    <ion-content style="display: block; height: 300px">
      <div [style.height.px]="1000 * pages()"></div>
      <core-infinite-loading [enabled]="more()" [error]="error()" (action)="done.set($event)" />
    </ion-content>
  `,
})
class Host {
  readonly pages = signal(1);
  readonly more = signal(true);
  readonly error = signal(false);
  readonly done = signal<(() => void) | undefined>(undefined);
}

describe('a list that loads as it is scrolled', () => {
  setUpClient();

  it('goes on after each page, and after a failure that the user got over', async () => {
    const fixture = TestBed.createComponent(Host);
    const { pages, more, error, done } = fixture.componentInstance;
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    const scroller = await (
      fixture.nativeElement.querySelector('ion-content') as HTMLIonContentElement
    ).getScrollElement();

    const scrollToEnd = async (): Promise<void> => {
      await found(() => {
        // Jumps between top and end, so a repeated call still scrolls when the list already stands
        // at its end.
        scroller.scrollTop = scroller.scrollTop ? 0 : scroller.scrollHeight;
        return done();
      });
    };
    const finish = async (failed: boolean): Promise<void> => {
      // Some screens say that there is no more until the page has come.
      more.set(false);
      await fixture.whenStable();
      error.set(failed);
      more.set(true);
      pages.update((count) => count + (failed ? 0 : 1));
      await fixture.whenStable();
      done()?.();
      // Otherwise the next `scrollToEnd` would find this old callback and take it for a new
      // request.
      done.set(undefined);
      await fixture.whenStable();
    };

    await scrollToEnd();
    await finish(false);
    await scrollToEnd();
    await finish(true);
    // While `error` is set and nothing loads, `scrollingLoads` is false, so the button is the way
    // on.
    fixture.nativeElement.querySelector('core-infinite-loading ion-button').click();
    await finish(false);
    await scrollToEnd();
  });
});
