import { platformBrowser } from '@angular/platform-browser';
import { AppModule } from '@/app.module';

platformBrowser()
  .bootstrapModule(AppModule)
  // The logger may be what failed.
  .catch((error: unknown) => console.error(error));
