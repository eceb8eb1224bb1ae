import { CoreArray } from '@/singletons/array';
import { CoreObject } from '@/singletons/object';
import { basicLeftCompare, sameAtKeyMissingIsBlank } from './utils/compare';
import { filterByRegexp, formatTree, makeMenuFromList, uniqueArray } from './utils/lists';
import {
  clone,
  flattenObject,
  objectToArrayOfObjects,
  objectToGetParams,
  objectToKeyValueMap,
  sortAndStringify,
  sortValues,
} from './utils/objects';
import {
  allPromises,
  debounce,
  executeOrderedPromises,
  filterEnabledSites,
  promiseDefer,
  timeoutPromise,
} from './utils/promises';

describe('promises', () => {
  afterEach(() => vi.useRealTimers());

  it('allPromises waits for all and fails with the first failure of the list', async () => {
    const slow = promiseDefer();
    let settled = false;
    const all = allPromises([slow.promise, Promise.reject('B'), Promise.reject('A')]).catch((error) => {
      settled = true;
      return error;
    });
    await new Promise((resolve) => setTimeout(resolve));
    expect(settled).toBe(false);
    slow.resolve();
    expect(await all).toBe('B');
  });

  it('allPromises takes a rejection without a reason as success', async () => {
    await expect(allPromises([Promise.reject()])).resolves.toBeUndefined();
    await expect(allPromises()).resolves.toBeUndefined();
  });

  it('a blocking step holds back what follows, others do not', async () => {
    const log: string[] = [];
    const slow = promiseDefer();
    const step = (name: string, work?: Promise<unknown>) => () => {
      log.push(name);
      return work;
    };
    const done = executeOrderedPromises([
      { function: step('A', Promise.reject('X')), blocking: true },
      { function: step('B', slow.promise) },
      { function: step('C'), blocking: true },
      { function: step('D', Promise.reject('Y')) },
    ]);
    expect(log).toEqual([]);
    await new Promise((resolve) => setTimeout(resolve));
    expect(log).toEqual(['A', 'B', 'C', 'D']);
    slow.resolve();
    await expect(done).rejects.toBe('X');
  });

  it('a step that throws at once does not stop the others', async () => {
    const next = vi.fn();
    const fail = (): never => {
      throw new Error('no');
    };
    await executeOrderedPromises([{ function: fail, blocking: true }, { function: next }]);
    expect(next).toHaveBeenCalledOnce();
  });

  it('timeoutPromise gives up when the time has passed', async () => {
    vi.useFakeTimers();
    const late = timeoutPromise(promiseDefer().promise, 30);
    const rejected = expect(late).rejects.toEqual({ timeout: true });
    vi.advanceTimersByTime(30);
    await rejected;
    await expect(timeoutPromise(Promise.resolve(5), 30)).resolves.toBe(5);
    expect(vi.getTimerCount()).toBe(0);
  });

  it('debounce runs once, with the last arguments', () => {
    vi.useFakeTimers();
    const search = vi.fn();
    const type = debounce(search, 1000);
    type('a');
    vi.advanceTimersByTime(999);
    type('ab');
    vi.advanceTimersByTime(999);
    expect(search).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(search.mock.calls).toEqual([['ab']]);
  });

  it('filterEnabledSites asks every site, or the first one for all', async () => {
    const test = vi.fn(async (id: string, wanted: string) => {
      if (id === '3') {
        throw new Error('no');
      }
      return id >= wanted;
    });
    expect(await filterEnabledSites(['1', '2', '3', '4'], test, true, '2')).toEqual(['2', '4']);
    test.mockClear();
    expect(await filterEnabledSites(['4', '1'], test, false, '2')).toEqual(['4', '1']);
    expect(await filterEnabledSites(['1', '4'], test, false, '2')).toEqual([]);
    expect(test).toHaveBeenCalledTimes(2);
  });
});

describe('objects', () => {
  it('clone copies 20 levels and shares the rest', () => {
    interface Chain {
      next?: Chain;
    }
    const source: Chain = {};
    let last = source;
    for (let i = 1; i < 25; i++) {
      last = last.next = {};
    }
    let [a, b]: (Chain | undefined)[] = [source, clone(source)];
    const copied: boolean[] = [];
    while (a) {
      copied.push(a !== b);
      [a, b] = [a.next, b?.next];
    }
    expect(copied).toEqual(Array.from({ length: 25 }, (_, level) => level < 20));
  });

  it('clone never copies a file of the device', () => {
    const entry = { isFile: true, isDirectory: false, toURL: () => 'x' };
    expect(clone({ files: [entry] }).files[0]).toBe(entry);
  });

  it.each([
    [{ a: 1 }, { a: 2 }, 0, true],
    [{ a: 1 }, { a: 2 }, 1, false],
    [{ a: '2' }, { a: 2, b: 3 }, 1, true],
    [{ a: 1, $$hashKey: 'x' }, { a: 1 }, 1, true],
    [{ a: null }, {}, 1, true],
    [{ a: '3 cats' }, { a: '3 dogs' }, 1, false],
    [{ a: '3.0' }, { a: ' 3' }, 1, true],
    [{ a: { b: 1 } }, { a: { b: 2 } }, 1, true],
    [{ a: { b: 1 } }, { a: { b: 2 } }, 2, false],
    [undefined, null, 0, true],
  ])('basicLeftCompare of %j and %j down to level %i is %s', (a, b, levels, equal) => {
    expect(basicLeftCompare(a, b, levels)).toBe(equal);
  });

  it('can tell absent from null', () => {
    expect(basicLeftCompare(undefined, null, 0, 0, false)).toBe(false);
    expect(sameAtKeyMissingIsBlank({}, { a: '' }, 'a')).toBe(true);
    expect(sameAtKeyMissingIsBlank({ a: 1 }, { a: '1' }, 'a')).toBe(true);
    expect(sameAtKeyMissingIsBlank({ a: null }, {}, 'a')).toBe(false);
  });

  it('names nested values by their way', () => {
    const object = { b: { c: 2, d: [3, null] }, a: 1 };
    expect(objectToArrayOfObjects(object, 'name', 'value', true)).toEqual([
      { name: 'a', value: 1 },
      { name: 'b[c]', value: 2 },
      { name: 'b[d][0]', value: 3 },
    ]);
    expect(objectToArrayOfObjects(null, 'name', 'value')).toEqual([]);
    expect(flattenObject({ a: { b: 1 }, c: null, d: [2] })).toEqual({ 'a[b]': 1, d: [2] });
    expect(flattenObject({ a: { b: 1 } }, true)).toEqual({ 'a.b': 1 });
  });

  it('objectToKeyValueMap cuts the prefix off', () => {
    expect(objectToKeyValueMap([{ name: 'core_x', value: 1 }], 'name', 'value', 'core_')).toEqual({ x: 1 });
    expect(objectToKeyValueMap(undefined, 'name', 'value')).toBeUndefined();
  });

  it('objectToGetParams encodes nothing', () => {
    expect(objectToGetParams({ a: true, b: false, c: null, d: [1, 2], e: { f: 'x y' } })).toBe(
      'a=1&b=0&d=1,2&e[f]=x y',
    );
  });

  it('sortAndStringify gives equal data equal texts', () => {
    const text = '{"9":1,"10":2,"a":{"c":[{"z":1,"y":2}],"d":1}}';
    expect(sortAndStringify({ a: { d: 1, c: [{ z: 1, y: 2 }] }, 10: 2, 9: 1, x: undefined })).toBe(text);
    expect(sortAndStringify({ 9: 1, 10: 2, a: { c: [{ z: 1, y: 2 }], d: 1 } })).toBe(text);
  });

  it('sortValues orders by value', () => {
    expect(Object.keys(sortValues({ x: 10, y: 9, z: 1 }))).toEqual(['z', 'y', 'x']);
    expect(Object.keys(sortValues({ x: 'b', y: 'a' }))).toEqual(['y', 'x']);
    expect(sortValues(null)).toEqual({});
  });

  it('removeUndefined keeps null', () => {
    expect(Object.keys(CoreObject.removeUndefined({ a: undefined, b: null, c: 0 }))).toEqual(['b', 'c']);
  });
});

describe('lists', () => {
  it('uniqueArray keeps the first of each', () => {
    expect(uniqueArray([1, '1', 2, 1])).toEqual([1, 2]);
    expect(uniqueArray([{ id: 1, n: 'a' }, { id: 2 }, { id: 1, n: 'b' }], 'id')).toEqual([
      { id: 1, n: 'a' },
      { id: 2 },
    ]);
  });

  it('filterByRegexp is not misled by a global pattern', () => {
    expect(filterByRegexp(['aa', 'ab', 'b', 'ba'], /a/g)).toEqual(['aa', 'ab', 'ba']);
  });

  it('formatTree hangs what is too deep at the last level', () => {
    const tree = formatTree(
      [
        { id: 1, parent: 0 },
        { id: 2, parent: 1 },
        { id: 3, parent: 2 },
        { id: 4, parent: 3 },
        { id: 5, parent: 99 },
      ],
      'parent',
      'id',
      0,
      2,
    );
    expect(tree).toEqual([{ id: 1, parent: 0, children: [2, 3, 4].map((id) => ({ id, parent: 1, children: [] })) }]);
  });

  it('makeMenuFromList numbers from 1', () => {
    expect(makeMenuFromList(' a , b', 'Choose')).toEqual([
      { label: 'Choose', value: 0 },
      { label: 'a', value: 1 },
      { label: 'b', value: 2 },
    ]);
    expect(makeMenuFromList('')).toEqual([{ label: '', value: 1 }]);
  });

  it('CoreArray leaves its input alone', () => {
    const list = [1, 2, 1];
    expect(CoreArray.withoutItem(list, 1)).toEqual([2, 1]);
    expect(CoreArray.withoutItem(list, 5)).toEqual(list);
    expect(CoreArray.flatten<unknown>([[1, [2]], 3])).toEqual([1, [2], 3]);
    expect(list).toEqual([1, 2, 1]);
  });
});
