/*
 * Checks that a list stays consistent when answers come late or in another order than the
 * questions. The shared reader notes each page number in `asked` and leaves its resolver in
 * `answers`, so `answers[n]` answers question n of a case, counted from 0. The last case has a
 * reader that answers by itself.
 */
import { TestBed } from '@angular/core/testing';
import { CoreError } from '@/classes/errors';
import { setUpClient } from '@testing/client';
import { CoreListPage, CoreScreenList } from './screen-list';

describe('a list that is read page by page', () => {
  setUpClient();

  const page = (...items: string[]): CoreListPage<string> => ({ items, canLoadMore: true });
  let answers: ((page: CoreListPage<string>) => void)[];
  let asked: number[];
  let list: CoreScreenList<CoreListPage<string>>;

  beforeEach(() => {
    [answers, asked] = [[], []];
    const read = (number: number) => {
      asked.push(number);
      return new Promise<CoreListPage<string>>((resolve) => answers.push(resolve));
    };
    list = TestBed.runInInjectionContext(() => new CoreScreenList(read, 'core.unexpectederror', (item) => item));
  });

  it('shows the answer to the latest question, whenever that comes', async () => {
    const first = list.reload();
    const second = list.reload();
    // `reload` asks before it returns, so both resolvers are there already.
    answers[1](page('new'));
    await second;
    answers[0](page('old'));
    await first;
    expect(list.items()).toEqual(['new']);
  });

  it('begins anew with a refresh: a further page that was on its way is of no use then', async () => {
    list.show(page('a', 'b'));
    let isDone = false;
    const more = list.loadMore(() => (isDone = true));
    const refresh = list.reload();
    answers[1](page('new', 'a'));
    await refresh;
    // The data has been replaced since this page was asked for, so c is dropped and page 1 remains
    // the next to read; `done` is called all the same.
    answers[0](page('c'));
    await more;
    expect([list.items(), isDone]).toEqual([['new', 'a'], true]);

    const next = list.loadMore(() => undefined);
    // Somebody wrote one meanwhile, which moved "a" on.
    answers[2](page('a', 'b'));
    await next;
    expect([list.items(), asked]).toEqual([
      ['new', 'a', 'b'],
      [1, 0, 1],
    ]);
  });

  it('goes on with what it shows while something else is asked for', async () => {
    const shown = TestBed.runInInjectionContext(
      () =>
        new CoreScreenList(
          async (number, _, { group }) => {
            if (group === 2) {
              throw new CoreError('The tide took it');
            }
            return page(`${group}.${number}`);
          },
          'core.error',
          (item) => item,
          () => ({ group: 1 }),
        ),
    );
    await shown.open();
    // `loadMore` asks with the choice that is shown, group 1, though group 2 is wanted by then.
    // With group 2 it would fail and set `loadMoreError`.
    await Promise.all([shown.choose({ group: 2 }), shown.loadMore(() => undefined)]);
    expect([shown.items(), shown.loadMoreError()]).toEqual([['1.0', '1.1'], false]);
  });
});
