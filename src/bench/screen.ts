import { ApplicationRef, ComponentRef, Type, createComponent } from '@angular/core';
import { makeSingleton } from '@/singletons/singleton';

class App extends makeSingleton(ApplicationRef) {}

/** The screen under measure. */
let shown: ComponentRef<unknown> | undefined;

export function clear(): void {
  shown?.destroy();
  shown = undefined;
}

/** Shows a component over the whole window, until what is wanted stands in its place. */
export async function show<T>(type: Type<T>, inputs: Record<string, unknown>, wanted: () => boolean): Promise<T> {
  const screen = createComponent(type, { environmentInjector: App.instance.injector });
  shown = screen;
  for (const [name, value] of Object.entries(inputs)) {
    screen.setInput(name, value);
  }
  // As the router does it.
  screen.location.nativeElement.classList.add('ion-page');
  document.querySelector('ion-app')!.append(screen.location.nativeElement);
  App.instance.attachView(screen.hostView);
  while (!wanted()) {
    await nextPaint();
  }
  return screen.instance;
}

/** When the layout of a frame is done, also what follows from it. */
const nextPaint = () =>
  new Promise((resolve) =>
    requestAnimationFrame(() => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(undefined);
    }),
  );

export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** So many frames pass until something is done. */
export async function countFrames(work: () => Promise<unknown>): Promise<number> {
  let count = 0;
  let isDone = false;
  const next = (): void => {
    if (!isDone) {
      count++;
      requestAnimationFrame(next);
    }
  };
  await nextFrame();
  requestAnimationFrame(next);
  await work();
  isDone = true;
  return count;
}

/** So many frames took long while something was done in each of them, until it says that it is done. */
export async function countLongFrames(work: () => boolean): Promise<number> {
  await nextFrame();
  let last = performance.now();
  let long = 0;
  for (let isDone = false; !isDone;) {
    isDone = work();
    await nextFrame();
    const now = performance.now();
    long += now - last > 50 ? 1 : 0;
    last = now;
  }
  return long;
}
