import { provideIonicAngular } from '@ionic/angular/provide';

/** What every component test needs of the screens framework. */
export default [
  provideIonicAngular({ mode: 'md', useSetInputAPI: true, animated: false, innerHTMLTemplatesEnabled: true }),
];
