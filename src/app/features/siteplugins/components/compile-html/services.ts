import {
  CoreApp,
  CoreDomUtils,
  CoreFile,
  CoreFilepool,
  CoreLang,
  CoreNavigator,
  CoreSites,
  CoreTextUtils,
  CoreTimeUtils,
  CoreUrlUtils,
  CoreUtils,
} from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';

/** Scripts of plugins find these in `app`. */
export const PLUGIN_SERVICES = {
  CoreApp,
  CoreDomUtils,
  CoreEvents,
  CoreFile,
  CoreFilepool,
  CoreLang,
  CoreNavigator,
  CoreSites,
  CoreTextUtils,
  CoreTimeUtils,
  CoreUrlUtils,
  CoreUtils,
};
