/*
 * Checks `makeTree` and `findLevel` together: a flat, unsorted list of files becomes a tree, and
 * its levels are read back by path.
 */
import { setUpClient } from '@testing/client';
import { AddonModFolder } from './folder';

describe('a folder', () => {
  setUpClient();

  it('is a tree of folders and files, sorted as people sort', () => {
    const file = (filepath: string, filename: string) => ({ type: 'file' as const, filepath, filename, fileurl: 'x' });
    // "/Maps/Details/" comes before any file of "/Maps/", so the parent has to be made on the way.
    const tree = AddonModFolder.instance.makeTree([
      file('/', 'Week 10.pdf'),
      file('/Maps/Details/', 'Pools.png'),
      file('/', 'Week 2.pdf'),
      file('/Maps/', 'Bay.png'),
    ]);
    const names = (path: string) =>
      AddonModFolder.instance.findLevel(tree, path).map((entry) => ('name' in entry ? entry.name : entry.filename));

    expect(names('')).toEqual(['Maps', 'Week 2.pdf', 'Week 10.pdf']);
    expect(names('/Maps/')).toEqual(['Details', 'Bay.png']);
    expect(names('/Maps/Details/')).toEqual(['Pools.png']);
    expect(names('/Gone/')).toEqual([]);
  });
});
