import { Provider } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { Subject } from 'rxjs';

/** A device that stands in for the real one: say what it is, and send it events. */
export class TestPlatform {
  readonly resume = new Subject<void>();
  readonly pause = new Subject<void>();
  readonly resize = new Subject<void>();

  constructor(private readonly names: readonly string[]) {}

  is(name: string): boolean {
    return this.names.includes(name);
  }

  async ready(): Promise<string> {
    return 'dom';
  }

  width(): number {
    return window.innerWidth;
  }
}

/** For `setUpClient`: the client runs inside the native app on Android or iOS. */
export function nativeApp(system: 'android' | 'ios'): Provider {
  return { provide: Platform, useFactory: () => new TestPlatform(['hybrid', 'mobile', system]) };
}
