/*
 * Shows one chapter of a book and leads to the others. The record and the files come from read;
 * the list of chapters and the map of their contents are computed from the files, and an effect
 * then loads the text. What the user wants is kept in goTo, but readChapter settles which chapter
 * is really shown, and that one determines the neighbours, the place to return to and the view
 * that is reported.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, computed, effect, inject, input, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from '@/components/navigation-bar/navigation-bar';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { CoreCourseViews } from '@/core/courses/services/module-views';
import type { CoreCourseModuleContent } from '@/core/courses/services/records';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { openModal } from '@/singletons/modal';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModBookTocPage } from '../../pages/toc/toc';
import { AddonModBook, AddonModBookChapterContents, AddonModBookRecord } from '../../services/book';

interface BookContent extends CoreActivityContent<AddonModBookRecord> {
  files: readonly CoreCourseModuleContent[];
}

/** The chapter on the screen. */
interface ShownChapter {
  id: number;
  /** HTML. */
  text: string;
  tags: AddonModBookChapterContents['tags'];
}

/** The screen of a book: one chapter, with ways to the others. */
@Component({
  selector: 'addon-mod-book-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreNavbarButtonsComponent,
    CoreNavigationBarComponent,
    CoreTagListComponent,
    IonButton,
    IonIcon,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styles: `
    /* As wide as what is read between them. */
    core-navigation-bar {
      max-width: 46rem;
      margin: 8px auto;
      padding-inline: 8px;
    }
    @media (min-width: 768px) {
      core-navigation-bar {
        padding-inline: 0;
      }
    }
  `,
})
export class AddonModBookIndexComponent extends CoreCourseResourceFrameComponent<BookContent> {
  override readonly component = 'mod_book';

  /** The chapter to show first. */
  readonly chapterId = input(undefined, { transform: numberParam });

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** The chapter that the user wants to read; it may still be on its way. */
  private goTo = CoreNavigator.instance.getRecords<{ chapter: number }>().chapter;

  private readonly files = computed(() => this.content()?.files ?? []);
  private readonly contentsMap = computed(() => AddonModBook.instance.getContentsMap(this.files()));
  protected readonly chapters = computed(() => AddonModBook.instance.getChapters(this.files()));

  /**
   * Must not be reloaded while the list of chapters is empty, because readChapter takes the id of
   * one of them.
   */
  protected readonly chapter = new CoreScreenData(() => this.readChapter(), 'addon.mod_book.errorchapter');
  /**
   * The chapter that has been loaded; goTo may already be ahead of it.
   */
  protected readonly currentChapter = computed(() => this.chapter.data()?.id);
  /** Other chapters may be on the device. */
  override readonly warning = computed(() => {
    // A failure counts only while there is no chapter to show. The reason is plain text for a
    // place that takes HTML, hence the escaping.
    const failure = !this.chapter.data() && this.chapter.failure();
    return failure ? escapeHTML(CoreDomUtils.instance.getReason(failure, 'addon.mod_book.errorchapter')) : '';
  });

  /**
   * With the second of three chapters shown this is 1, and the neighbours are at 0 and 2. Beyond
   * either end the lookup gives undefined. While no chapter is shown it is -1, which makes the
   * first chapter the next one.
   */
  private readonly place = computed(() => this.chapters().findIndex(({ id }) => id === this.currentChapter()));
  protected readonly previousChapter = computed(() => this.chapters()[this.place() - 1]);
  protected readonly nextChapter = computed(() => this.chapters()[this.place() + 1]);
  // Older sites don't tell.
  protected readonly displayNavBar = computed(() => this.activity()?.navstyle !== 0);
  /**
   * A site that sends no navstyle gets the bars, as undefined is not 0, but without titles.
   */
  protected readonly showsTitles = computed(() => this.activity()?.navstyle === 2);

  constructor() {
    super();
    // Only the list of chapters should trigger this. Without untracked, signals that readChapter
    // reads before its first await, such as chapterId, would become triggers too. A new list, as
    // after reading the book again, loads the text anew.
    effect(() => {
      if (this.chapters().length) {
        untracked(() => void this.chapter.reload());
      }
    });
    // Follows the id and not the text: the same id again does not count as a change, so it isn't
    // reported a second time.
    effect(() => {
      const chapterid = this.currentChapter();
      if (chapterid) {
        untracked(() => this.tellChapterView(chapterid));
      }
    });
  }

  protected async showToc(): Promise<void> {
    const chapterId = await openModal<number>(
      AddonModBookTocPage,
      {
        moduleId: this.module().id,
        courseId: this.courseId(),
        chapters: this.chapters(),
        selected: this.currentChapter(),
        book: this.activity(),
      },
      Translate.instance.instant('addon.mod_book.toc'),
    );
    // Closing the table without a choice gives no id, and the chapter stays.
    if (chapterId) {
      await this.changeChapter(chapterId);
    }
  }

  protected async changeChapter(chapterId: unknown): Promise<void> {
    // Kept twice on purpose, since a later call overwrites goTo during the wait. Whoever asks for
    // 3 and then for 4 before 3 has loaded leaves the first call with 3 against 4, and it stops
    // there.
    const wanted = (this.goTo = Number(chapterId));
    await this.chapter.reload();
    if (wanted !== this.goTo) {
      return; // The user has turned on.
    }
    // The chapter shown can differ from the one wanted, as readChapter falls back when an id is
    // unknown. Wanting 9 and getting 1 sets goTo to 1, and neither the record nor the scrolling
    // follows.
    const current = (this.goTo = this.currentChapter());
    if (current === wanted) {
      // Phones that are short of memory load the page again when the reader comes back.
      CoreNavigator.instance.addRecords({ chapter: current });
      this.host.closest('ion-content')?.scrollToTop();
    }
  }

  protected override async read(options: CoreReadOptions): Promise<BookContent> {
    const [courseId, cmId] = [this.courseId(), this.module().id];
    // Neither needs the other, so they are read side by side; if one fails, the whole read fails.
    const [activity, files] = await Promise.all([
      AddonModBook.instance.getBook(courseId, cmId, options),
      AddonModBook.instance.getContents(courseId, cmId, options),
    ]);
    return { activity, files };
  }

  private async readChapter(): Promise<ShownChapter> {
    const chapters = this.chapters();
    // The reader's own choice goes before the chapter of the link, which remains set as an input
    // after the reader has moved on.
    const wanted = this.goTo ?? this.chapterId();
    // A wanted chapter is taken even if it is hidden. Else the first visible one serves, and the
    // very first only if all are hidden: with 1 hidden and 2 visible, an unknown 9 leads to 2.
    const { id } = chapters.find((one) => one.id === wanted) ?? chapters.find(({ hidden }) => !hidden) ?? chapters[0];
    // Undefined for a chapter without files; getChapterContent then throws the error that the
    // warning shows.
    const contents = this.contentsMap().get(id);
    const text = await AddonModBook.instance.getChapterContent(contents, this.module().id);
    return { id, text, tags: CoreTag.instance.areTagsAvailable() ? (contents?.tags ?? []) : [] };
  }

  private tellChapterView(chapterid: number): void {
    // Not awaited, so reading doesn't wait for the report.
    const args = { bookid: this.activity()?.id, chapterid };
    void CoreCourseViews.instance.logModuleView('mod_book_view_book', args, this.module(), this.courseId());
  }
}
