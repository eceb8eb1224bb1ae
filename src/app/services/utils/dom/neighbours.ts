import * as companions from '@/singletons/companions';

// Being written. Once the service has the operation, import the companion itself.
export const CoreUtils = {
  get instance(): { openInBrowser(url: string): void } {
    return companions.CoreUtils.instance as unknown as { openInBrowser(url: string): void };
  },
};
