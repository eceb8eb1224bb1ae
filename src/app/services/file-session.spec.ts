/*
 * Follows one in-memory list of an editor's files through adding, removing and clearing, then
 * looks at an area that nothing filled.
 */
import { setUpClient } from '@testing/client';
import { CoreFileSession } from './file-session';

describe('the files of an editor', () => {
  setUpClient();

  it('are kept as objects, in their order, until they are taken out', () => {
    const session = CoreFileSession.instance;
    const file = { name: 'a' };
    session.addFile('mod_workshop', 7, file, 'site');
    session.addFile('mod_workshop', '7', file, 'site');
    const held = session.getFiles('mod_workshop', 7, 'site');
    expect(held).toEqual([file, file]);

    // An equal but different object gives index -1, which is ignored; splice would take -1 as the
    // last file. Index 2 lies past the two entries.
    session.removeFile('mod_workshop', 7, { name: 'a' }, 'site');
    session.removeFileByIndex('mod_workshop', 7, -1, 'site');
    session.removeFileByIndex('mod_workshop', 7, 2, 'site');
    expect(held.length).toBe(2);
    session.removeFile('mod_workshop', 7, file, 'site');
    expect(held).toEqual([file]);

    session.clearFiles('mod_workshop', 7, 'site');
    expect(session.getFiles('mod_workshop', 7, 'site')).toEqual([]);
    expect(held).toEqual([file]);
  });

  it('of an area that was never filled are nowhere', () => {
    const session = CoreFileSession.instance;
    // The push goes into a throwaway list. A plain object, unlike a Map, would find an inherited
    // `constructor`.
    session.getFiles('a', 'constructor').push({});
    session.clearFiles('a', 'constructor');
    expect(session.getFiles('a', 'constructor')).toEqual([]);
  });
});
