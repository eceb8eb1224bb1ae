import { platformBrowser } from '@angular/platform-browser';
import { isPlatform } from '@ionic/core/components';
import { AppModule } from '@/app.module';
import { browserDatabases } from '@/core/emulator/database/databases';
import { deviceFilesReady } from '@/core/emulator/file-worker';
import { fetchFirstScreen } from '@/first-screen';
import { isContentHost } from '@/singletons/file-area';

// On the host of packages the app never starts: what it stored there, they could read. Nor inside another page, which
// could lay something over it and steal the user's taps.
if (!isContentHost() && window.top === window) {
  start();
}

function start(): void {
  // What the browser needs some time for begins before the framework does. In a native app the device has it ready.
  if (!isPlatform('hybrid')) {
    void Promise.allSettled([browserDatabases.ready(), deviceFilesReady()]);
  }

  fetchFirstScreen();

  platformBrowser()
    .bootstrapModule(AppModule)
    // The logger may be what failed.
    .catch((error: unknown) => console.error(error));
}
