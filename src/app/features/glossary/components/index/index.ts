/*
 * Shows a glossary's entries as pages of rows under dividers, for a browsing mode or a search,
 * next to the entries that still wait on the device. `read` builds the whole content for a choice,
 * with as many pages as were shown before. `loadMoreEntries` and `showUnsent` later replace parts
 * of that content through `change`. Each page of rows is made by `rowsOf` from the pages before
 * it, so pages must be added in order. The `question` kept in the content tells to which list a
 * later page belongs.
 */
import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { panesAround } from '@/components/split-view/panes';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreRatingOffline, withRatings } from '@/features/rating';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { openPopover } from '@/singletons/popover';
import { AddonModGlossaryBrowseMode, browseModesOf, orderOf } from '../../services/browse-modes';
import { AddonModGlossary, AddonModGlossaryProvider, AddonModGlossaryQuestion } from '../../services/glossary';
import { AddonModGlossaryOffline } from '../../services/glossary-offline';
import type { AddonModGlossaryEntry, AddonModGlossaryRecord } from '../../services/glossary-records';
import { AddonModGlossarySync } from '../../services/glossary-sync';

/** An entry as the list shows it. */
interface Row {
  /** An entry stands in each of its categories. */
  key: string;
  id: number;
  concept: string;
  /** What it shares with its neighbours, such as the first letter. Plain text. */
  divider: string;
  /** The divider stands above it. */
  isFirst: boolean;
}

/** One that the site doesn't have. */
interface Unsent {
  timecreated: number;
  /** HTML */
  concept: string;
  refusal?: string;
}

/** What the user wants to see. */
interface Choice {
  /**
   * A key that this glossary doesn't offer counts as its first mode, in `read` and in
   * `selectedMode` alike.
   */
  mode?: AddonModGlossaryBrowseMode['key'];
  /**
   * Only undefined means browsing. Any text makes a search and outranks the mode.
   */
  search?: string;
}

interface GlossaryContent extends CoreActivityContent<AddonModGlossaryRecord> {
  /**
   * Compared by reference: `read` makes a new object each time, so `loadMoreEntries` notices a
   * reload even when the mode is the same.
   */
  question: AddonModGlossaryQuestion;
  /** The rows that are shown, page by page. */
  pages: readonly (readonly Row[])[];
  /** Of the whole list. */
  pageCount: number;
  unsent: readonly Unsent[];
}

/** The screen of a glossary: its entries, those that wait for the network first. */
@Component({
  selector: 'addon-mod-glossary-index',
  imports: [
    CoreContextMenuItemComponent,
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
    CoreNotSentComponent,
    CoreSearchBoxComponent,
    IonButton,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItemDivider,
    IonLabel,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModGlossaryIndexComponent extends CoreCourseActivityFrameComponent<GlossaryContent, Choice> {
  override readonly component = AddonModGlossaryProvider.COMPONENT;
  override readonly syncPriority = 650;
  protected override readonly viewed = ['mod_glossary_view_glossary', 'id', { mode: 'letter' }] as const;
  protected override readonly sync = withRatings(AddonModGlossarySync.instance, () => this.ratings());

  protected readonly modes = computed(() => browseModesOf(this.activity()));
  protected readonly canAdd = computed(() => !!this.activity()?.canaddentry);
  protected readonly pages = computed(() => this.content()?.pages ?? []);
  /**
   * A page without rows is still a page, so the number of pages doesn't tell whether the list is
   * empty.
   */
  protected readonly hasRows = computed(() => this.pages().some(({ length }) => length));
  /**
   * Hidden as soon as the search opens, as they aren't matched against its text.
   */
  protected readonly unsent = computed(() => (this.isSearch() ? [] : (this.content()?.unsent ?? [])));
  /**
   * Whether the search is open. That can be before a text was searched, while `wanted().search` is
   * still undefined.
   */
  protected readonly isSearch = signal(false);

  /**
   * With 2 of 3 pages there is more to load. Without content both numbers are 0, so there isn't.
   */
  protected readonly canLoadMore = computed(() => {
    const { pages = [], pageCount = 0 } = this.content() ?? {};
    return pages.length < pageCount;
  });
  /**
   * The content that was there at the failure, not a flag: once another content object takes its
   * place, the error is gone without a reset.
   */
  private readonly failedToLoadMore = signal<GlossaryContent | undefined>(undefined);
  /**
   * Before anything is loaded both sides are undefined and would be equal, hence the first check.
   */
  protected readonly loadMoreError = computed(() => !!this.content() && this.failedToLoadMore() === this.content());

  private readonly panes = panesAround();
  /** What stands beside the list: the id of an entry, or the time of an unsent one below 0. */
  protected readonly selectedEntry = computed(() => {
    const { entryId = 0, timeCreated = 0 } = this.panes.openPage()?.params ?? {};
    // Entry 12 gives 12, an unsent one from time 1700000000 gives -1700000000. With neither the
    // result is -0, which equals 0 and so matches no row.
    return Number(entryId) || -Number(timeCreated);
  });
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  constructor() {
    super();
    listenToSite<{ cmId: number }>(AddonModGlossaryProvider.UNSENT_CHANGED, ({ cmId }) => {
      if (cmId === this.module().id) {
        void this.showUnsent();
      }
    });
  }

  protected async openModePicker(event: Event): Promise<void> {
    const selectedMode = this.selectedMode();
    const mode = await openPopover<AddonModGlossaryBrowseMode['key']>(
      async () => (await import('../mode-picker/mode-picker')).AddonModGlossaryModePickerPopoverComponent,
      { modes: this.modes(), selectedMode },
      event,
    );
    // Without a picked mode everything stays as it is, an open search included.
    if (mode) {
      this.isSearch.set(false);
      await this.choose({ mode, search: undefined });
    }
  }

  protected async toggleSearch(): Promise<void> {
    this.isSearch.update((isSearch) => !isSearch);
    // The flag has been flipped already, so this is the closing of the search. If no text was
    // searched, the list on the screen is the browsed one and keeps its pages.
    if (!this.isSearch() && this.wanted().search !== undefined) {
      await this.choose({ search: undefined });
    }
  }

  protected openEntry(entryId: number): void {
    // `selectedEntry` reads `entryId` back from these parameters, and `timeCreated` from those of
    // the edit page, so the names must match.
    void this.panes.push('AddonModGlossaryEntryPage', { entryId, courseId: this.courseId(), cmId: this.module().id });
  }

  /** @param timeCreated Of one that the site doesn't have yet. */
  protected openNewEntry(timeCreated?: number): void {
    void this.panes.push('AddonModGlossaryEditPage', {
      cmId: this.module().id,
      courseId: this.courseId(),
      timeCreated,
    });
  }

  protected async loadMoreEntries(complete: () => void): Promise<void> {
    const before = this.content();
    try {
      if (before) {
        const { activity, question, pages } = before;
        // Pages count from 0, so the number of pages shown is also the next one to ask for: with
        // pages 0 and 1 there, it is 2.
        const { entries, pageCount } = await AddonModGlossary.instance.getEntries(activity, question, pages.length);
        // The question differs after a reload. The number of pages differs when another call has
        // added this page already, which would otherwise stand there twice.
        const now = this.content();
        // Another list may have come meanwhile.
        if (now?.question === before.question && now.pages.length === pages.length) {
          this.change((content) => ({
            ...content,
            pages: [...content.pages, rowsOf(entries, question, content.pages)],
            pageCount,
          }));
        }
      }
    } catch {
      this.failedToLoadMore.set(this.content());
    } finally {
      // Also after a failure or a page that came too late.
      complete();
    }
  }

  protected override async read(options: CoreReadOptions, choice: Choice): Promise<GlossaryContent> {
    const glossary = await AddonModGlossary.instance.getGlossary(this.courseId(), this.module().id, options);
    const modes = browseModesOf(glossary);
    const mode = modes.find(({ key }) => key === choice.mode) ?? modes[0];
    const question = choice.search === undefined ? { mode: mode.key } : { search: choice.search };
    // As many pages as are shown: the user keeps the place.
    const shown = this.isPending() ? 1 : (this.content()?.pages.length ?? 1);
    // Three shown pages mean three requests, for pages 0 to 2, all at once. If one of them fails,
    // the whole reading fails.
    const [lists, unsent, hasRatings] = await Promise.all([
      Promise.all(
        Array.from({ length: shown }, (_, page) =>
          AddonModGlossary.instance.getEntries(glossary, question, page, options),
        ),
      ),
      this.readUnsent(glossary.id),
      CoreRatingOffline.instance.hasRatings(this.ratings(), this.siteId),
    ]);
    if (glossary.canaddentry && options.readingStrategy === undefined) {
      // The form offers them also without a network.
      const cmId = glossary.coursemodule;
      // The answer isn't used here, so the list neither waits for it nor fails with it.
      void ignoreErrors(AddonModGlossary.instance.getAllCategories(glossary.id, { cmId }));
    }
    // Pages become rows one after the other, because a divider that ends page 0 must not be
    // repeated at the top of page 1.
    return {
      activity: glossary,
      question,
      pages: lists.reduce<(readonly Row[])[]>((pages, { entries }) => [...pages, rowsOf(entries, question, pages)], []),
      pageCount: lists[0].pageCount,
      unsent,
      hasOffline: unsent.length > 0 || hasRatings,
    };
  }

  /** What waits on the device is there at once, however slow the site is. */
  private async showUnsent(): Promise<void> {
    const unsent = await this.readUnsent(this.activity()?.id ?? 0);
    this.change((content) => ({ ...content, unsent }));
    // Brings the rest in line, such as `hasOffline`, which the change above leaves as it was.
    await this.reload();
  }

  private selectedMode(): AddonModGlossaryBrowseMode['key'] {
    const { mode } = this.wanted();
    return this.modes().find(({ key }) => key === mode)?.key ?? this.modes()[0].key;
  }

  private async readUnsent(glossaryId: number): Promise<Unsent[]> {
    const entries = await AddonModGlossaryOffline.instance.getEntries(glossaryId, this.siteId);
    return entries.map(({ data: { timecreated, concept }, refusal }) => ({
      timecreated,
      // It was typed as plain text.
      concept: CoreTextUtils.instance.escapeHTML(concept),
      refusal,
    }));
  }

  /**
   * Used for the sync and for `hasOffline`, so both look at the same ratings.
   */
  private ratings() {
    return { component: this.component, ratingArea: 'entry', contextLevel: 'module', instanceId: this.module().id };
  }
}

/** The next page of a list. What somebody writes meanwhile moves others on to it, so it may repeat some. */
function rowsOf(
  entries: readonly AddonModGlossaryEntry[],
  question: AddonModGlossaryQuestion,
  pagesBefore: readonly (readonly Row[])[],
): Row[] {
  const before = pagesBefore.at(-1);
  // If one entry is added further up after page 0 was read, the last entry of page 0 comes again
  // as the first of page 1 and is left out there.
  const repeated = new Set(before?.map(({ key }) => key));
  const rows: Row[] = [];
  // Undefined on the first page or after a page without rows; the next divider is shown then.
  let above = before?.at(-1)?.divider;
  for (const entry of entries) {
    // Entry 7 in two categories gives two keys, such as "7 Animals" and "7 Plants", so both rows
    // stay.
    const key = `${entry.id} ${entry.categoryname ?? ''}`;
    if (!repeated.has(key)) {
      // Search results aren't grouped: an empty divider is never marked as first.
      const divider = 'mode' in question ? orderOf(question.mode).divider(entry) : '';
      // After a page that ended with A, the dividers A, A, B give false, false, true.
      rows.push({ key, id: entry.id, concept: entry.concept, divider, isFirst: !!divider && divider !== above });
      above = divider;
    }
  }
  // May be empty when all entries were repeated. The page is added nevertheless, as the number of
  // pages decides which one is read next.
  return rows;
}
