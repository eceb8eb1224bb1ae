/*
 * Counts the late frames while a long list of files is scrolled inside a layer that covers the
 * window. The list is created outside any template, attached to the running application so that
 * its changes are drawn, and given time to settle. The scrolling then moves once per frame, and
 * the time between two frames decides whether one counts as long.
 */
import { ApplicationRef, createComponent } from '@angular/core';
import { CoreFilesComponent } from '@/components/files/files';
import { makeSingleton } from '@/singletons/singleton';
import { Benchmark } from './benchmark';

const ROWS = 1000;
/** The eye notices a frame that comes later than two others would have. */
const LONG_FRAME_MS = 50;
const SCROLL_FRAMES = 240;

class App extends makeSingleton(ApplicationRef) {}

const frame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));

export const benchmarks: Benchmark[] = [
  {
    name: `long frames while a list of ${ROWS} files is scrolled from its top to its end`,
    atMost: 2,
    measure: async () => {
      const files = Array.from({ length: ROWS }, (_, index) => ({
        filename: `Observation ${index}.pdf`,
        filesize: 1000 * (index + 1),
        timemodified: 1_798_700_000 + index,
      }));
      const list = createComponent(CoreFilesComponent, { environmentInjector: App.instance.injector });
      list.setInput('files', files);
      App.instance.attachView(list.hostView);
      const screen = document.createElement('div');
      screen.style.cssText = 'position: fixed; inset: 0; z-index: 1; overflow: auto; background: white';
      screen.append(list.location.nativeElement);
      document.body.append(screen);
      await App.instance.whenStable();
      // The icons arrive a moment later.
      await new Promise((resolve) => setTimeout(resolve, 2000));
      // At 20 pixels a row, 1000 rows need at least 20,000 pixels. A shorter list would scroll
      // smoothly for the wrong reason.
      if (screen.scrollHeight < ROWS * 20) {
        throw new Error('The list shows too few files to measure.');
      }

      let long = 0;
      let last = await frame();
      for (let step = 1; step <= SCROLL_FRAMES; step++) {
        // The height is read anew in each step, as it may change while rows are drawn. With 24,800
        // pixels of content in a window of 800, a step is 100 pixels, and step 240 lands exactly
        // on the end.
        screen.scrollTop = ((screen.scrollHeight - screen.clientHeight) * step) / SCROLL_FRAMES;
        const now = await frame();
        // A gap of exactly 50 ms does not count yet.
        long += now - last > LONG_FRAME_MS ? 1 : 0;
        last = now;
      }
      screen.remove();
      list.destroy();
      return long;
    },
  },
];
