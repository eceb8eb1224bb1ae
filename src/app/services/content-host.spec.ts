/*
 * Checks that an open publication holds up leaving the window, and an ended one doesn't.
 */
import { setUpClient } from '@testing/client';
import { CoreContentHost } from './content-host';

describe('the host of packages', () => {
  setUpClient();

  it('lets nobody lead the window away unasked while a package is open', () => {
    // False means that a listener prevented the event, which only a cancelable one allows.
    const leaves = (): boolean => dispatchEvent(new Event('beforeunload', { cancelable: true }));
    const publication = CoreContentHost.instance.publish({ getFile: async () => undefined });
    expect(leaves()).toBe(false);
    publication.end();
    expect(leaves()).toBe(true);
  });
});
