import { CoreFilepool } from '@/services/filepool';
import {
  CoreApp,
  CoreDomUtils,
  CoreFile,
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
const SERVICES = {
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

/** Runs a script that the current site has sent, with `self` as its `this`. It can do all that the app can. */
export function runScript(script: string, self: object): void {
  new Function('app', script).call(self, SERVICES);
}
