/*
 * Starts the app and then hangs an object on the window, through which a script in the page can
 * list the benchmarks and run one of them by its number. The object isn't there until the module
 * has been bootstrapped, so a caller has to wait for it to appear.
 */
import { platformBrowser } from '@angular/platform-browser';
import { AppModule } from '@/app.module';
import { Benchmark, BenchmarkContext } from './benchmark';

// One line for each area that measures something.
const areas: (() => Promise<{ benchmarks: Benchmark[] }>)[] = [
  () => import('./calendar'),
  () => import('./chat'),
  () => import('./course-page'),
  () => import('./courses'),
  () => import('./dashboard'),
  () => import('./data-entries'),
  () => import('./database'),
  () => import('./files'),
  () => import('./file-rows'),
  () => import('./format-text'),
  () => import('./forum'),
  () => import('./glossary'),
  () => import('./lesson'),
  () => import('./messages'),
  () => import('./questions'),
  () => import('./quiz'),
  () => import('./scorm'),
  () => import('./sites'),
];

declare global {
  interface Window {
    benchmarks?: {
      list(): Promise<Pick<Benchmark, 'name' | 'atMost'>[]>;
      run(index: number, context: BenchmarkContext): Promise<number>;
    };
  }
}

async function load(): Promise<Benchmark[]> {
  return (await Promise.all(areas.map((area) => area()))).flatMap(({ benchmarks }) => benchmarks);
}

void platformBrowser()
  .bootstrapModule(AppModule)
  .then(() => {
    window.benchmarks = {
      list: async () => (await load()).map(({ name, atMost }) => ({ name, atMost })),
      // The number is the position in the flattened list, so it counts from 0 through the areas in
      // their order.
      run: async (index, context) => (await load())[index].measure(context),
    };
  });
