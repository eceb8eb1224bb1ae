import { Injectable, inject } from '@angular/core';
import { DeviceFile } from '@/device/file';
import { CoreInitDelegate, CoreInitHandler } from '@/services/init';
import { CoreFile } from '@/singletons/companions';
import type { FileMock } from './file';

/** Starts what a browser has in place of the device's file system, before anything else asks for a file. */
@Injectable({ providedIn: 'root' })
export class CoreEmulatorHelperProvider implements CoreInitHandler {
  readonly name = 'CoreEmulator';
  readonly priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 500;
  readonly blocking = true;

  private readonly files = inject(DeviceFile) as FileMock;

  async load(): Promise<void> {
    CoreFile.instance.setHTMLBasePath(await this.files.load());
  }
}
