import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent } from '@/components/navigation-bar/navigation-bar';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { CoreCourseViews } from '@/core/courses/services/module-views';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { escapeHTML } from '@/singletons/escape';
import { openModal } from '@/singletons/modal';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { AddonModBookTocPage } from '../../pages/toc/toc';
import {
  AddonModBook,
  AddonModBookChapter,
  AddonModBookChapterContents,
  AddonModBookRecord,
} from '../../services/book';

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
export class AddonModBookIndexComponent extends CoreCourseResourceFrameComponent<AddonModBookRecord> {
  override readonly component = 'mod_book';

  /** The chapter to show first. */
  readonly chapterId = input(undefined, { transform: numberParam });

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly book = signal<AddonModBookRecord | undefined>(undefined);
  private contentsMap = new Map<number, AddonModBookChapterContents>();
  /** What the text on the screen was made of. */
  private shown = '';
  private lastAsked = 0;
  /** The chapter that the user wants to read; it may still be on its way. */
  private wanted = CoreNavigator.instance.getRecords<{ chapter: number }>().chapter;

  protected readonly chapters = signal<readonly AddonModBookChapter[]>([]);
  protected readonly currentChapter = signal<number | undefined>(undefined);
  protected readonly chapterContent = signal('');
  protected readonly tags = signal<AddonModBookChapterContents['tags']>([]);

  private readonly place = computed(() => this.chapters().findIndex(({ id }) => id === this.currentChapter()));
  protected readonly previousChapter = computed(() => this.chapters()[this.place() - 1]);
  protected readonly nextChapter = computed(() => this.chapters()[this.place() + 1]);
  // Older sites don't tell.
  protected readonly displayNavBar = computed(() => this.book()?.navstyle !== 0);
  protected readonly showsTitles = computed(() => this.book()?.navstyle === 2);

  protected async showToc(): Promise<void> {
    const chapterId = await openModal<number>(
      AddonModBookTocPage,
      {
        moduleId: this.module().id,
        courseId: this.courseId(),
        chapters: this.chapters(),
        selected: this.currentChapter(),
        book: this.book(),
      },
      Translate.instance.instant('addon.mod_book.toc'),
    );
    if (chapterId) {
      await this.changeChapter(chapterId);
    }
  }

  protected async changeChapter(chapterId: unknown): Promise<void> {
    try {
      await this.showChapter(Number(chapterId));
      // Phones that are short of memory load the page again when the reader comes back.
      CoreNavigator.instance.addRecords({ chapter: this.currentChapter() });
      this.host.closest('ion-content')?.scrollToTop();
    } catch (error) {
      this.wanted = this.currentChapter();
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_book.errorchapter', true);
    }
  }

  protected override showKnown(): Promise<AddonModBookRecord> {
    return this.fetchContent({ readingStrategy: ReadingStrategy.OnlyCache });
  }

  protected override async fetchContent(options?: CoreReadOptions): Promise<AddonModBookRecord> {
    const [courseId, cmId] = [this.courseId(), this.module().id];
    const [book, contents] = await Promise.all([
      AddonModBook.instance.getBook(courseId, cmId, options),
      AddonModBook.instance.getContents(courseId, cmId, options),
    ]);
    const chapters = AddonModBook.instance.getChapters(contents);
    this.contentsMap = AddonModBook.instance.getContentsMap(contents);
    this.book.set(book);
    this.chapters.set(chapters);

    const wanted = this.wanted ?? this.chapterId();
    const first = chapters.find(({ id }) => id === wanted) ?? chapters.find(({ hidden }) => !hidden) ?? chapters[0];
    if (first) {
      try {
        await this.showChapter(first.id, book);
      } catch (error) {
        if (options) {
          throw error; // The site is asked next.
        }
        // Other chapters may be on the device.
        const reason = CoreDomUtils.instance.getReason(error, 'addon.mod_book.errorchapter');
        this.warning.set(escapeHTML(reason));
      }
    }
    return book;
  }

  protected override invalidateContent(): Promise<void> {
    this.shown = '';
    return AddonModBook.instance.invalidateBook(this.courseId(), this.module().id);
  }

  private async showChapter(id: number, book = this.book()): Promise<void> {
    const asked = ++this.lastAsked;
    this.wanted = id;
    const chapter = this.contentsMap.get(id);
    const version = JSON.stringify([id, chapter]);
    if (version === this.shown) {
      return;
    }
    const content = await AddonModBook.instance.getChapterContent(chapter, this.module().id);
    if (asked !== this.lastAsked) {
      return; // The user has turned on.
    }
    this.shown = version;
    this.warning.set('');
    this.chapterContent.set(content);
    this.tags.set(CoreTag.instance.areTagsAvailable() ? (chapter?.tags ?? []) : []);
    const isNew = id !== this.currentChapter();
    this.currentChapter.set(id);
    if (book && isNew) {
      void CoreCourseViews.instance.logModuleView(
        'mod_book_view_book',
        { bookid: book.id, chapterid: id },
        this.module(),
        this.courseId(),
      );
    }
  }
}
