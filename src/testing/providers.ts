import { provideScreens } from '@/screens-framework';

/** What every component test needs of the screens framework. */
export default [provideScreens({ animated: false, innerHTMLTemplatesEnabled: true })];
