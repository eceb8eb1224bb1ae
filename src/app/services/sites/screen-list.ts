import { computed, signal } from '@angular/core';
import type { CoreReadOptions } from './reading-strategy';
import { CoreScreenData } from './screen-data';

/** A page of a list, as a site gives it. What else it tells holds for the whole list. */
export interface CoreListPage<Item> {
  items: readonly Item[];
  canLoadMore: boolean;
}

/** A list that a screen reads page by page, for `core-infinite-loading`. */
export class CoreScreenList<Page extends CoreListPage<unknown>, Choice extends object = object> extends CoreScreenData<
  Page,
  Choice
> {
  readonly items = computed<Page['items']>(() => this.data()?.items ?? []);
  readonly canLoadMore = computed(() => !!this.data()?.canLoadMore);
  readonly loadMoreError = signal(false);

  private nextPage = 0;
  private firstPage?: Page;

  /**
   * @param readPage Pages are counted from 0.
   * @param idOf Tells items apart: what somebody writes meanwhile moves others on to the next page.
   */
  constructor(
    private readonly readPage: (page: number, options: CoreReadOptions, choice: Choice) => Promise<Page>,
    defaultMessage: string,
    private readonly idOf: (item: Page['items'][number]) => unknown,
    firstChoice?: () => Choice,
  ) {
    super((options, choice) => readPage(0, options, choice), defaultMessage, firstChoice);
  }

  /** The first page takes the place of all that were there. */
  override show(page: Page, nextPage = 1): void {
    super.show(page);
    this.firstPage = page;
    this.nextPage = nextPage;
    this.loadMoreError.set(false);
  }

  /** As many pages as are shown, so that the user keeps the place; none but the first if that is as it was. */
  protected override async renew(isLatest: () => boolean): Promise<void> {
    const count = this.nextPage;
    const choice = this.wanted();
    const first = await this.readPage(0, {}, choice);
    if (!isLatest() || JSON.stringify(first) === JSON.stringify(this.firstPage)) {
      return;
    }
    const others = Array.from({ length: Math.max(0, count - 1) }, (_, index) => this.readPage(index + 1, {}, choice));
    const pages = [first, ...(await Promise.all(others))];
    if (isLatest()) {
      const items = new Map(pages.flatMap((page) => page.items).map((item) => [this.idOf(item), item]));
      this.show({ ...pages[pages.length - 1], items: [...items.values()] }, pages.length);
      this.firstPage = first;
    }
  }

  async loadMore(done: () => void): Promise<void> {
    const before = this.data();
    try {
      const page = await this.readPage(this.nextPage, {}, this.answered());
      // After a refresh the list has begun anew.
      if (before === this.data()) {
        const shown = new Set(this.items().map(this.idOf));
        const added = page.items.filter((item) => !shown.has(this.idOf(item)));
        this.data.set({ ...page, items: [...this.items(), ...added] });
        this.nextPage++;
        this.loadMoreError.set(false);
      }
    } catch (error) {
      if (before === this.data()) {
        this.loadMoreError.set(true);
        this.tellFailure(error);
      }
    }
    done();
  }
}
