/*
 * Draws a course's sections, lets the user move between them and picks up where they left off.
 * `prepare` runs for each new course record: it reads the parts of the format and, the first time,
 * the stored place, and then `loaded` turns true. Nearly everything else derives from two signals,
 * `sections` and `selectedId`. With all sections shown, `showSectionId` limits how many are drawn
 * and `showMoreActivities` raises it. Choosing a section or opening a module stores the new place.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
  viewChildren,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreDownloadRefreshComponent } from '@/components/download-refresh/download-refresh';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreBlockCourseBlocksComponent } from '@/core/block/components/course-blocks';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { breathe } from '@/singletons/breathe';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import type { CoreCourseCompletionChangedData } from '../../services/completion';
import { CoreCourseProvider } from '../../services/course';
import { CoreCoursePlace, getCoursePlace, storeCoursePlace } from '../../services/course-places';
import { CoreCourseFormatParts, CoreCourseFormats } from '../../services/format-delegate';
import type { CoreCourseRecord, CoreCourseSectionRecord } from '../../services/records';
import { CoreCourseModuleComponent } from '../module/module';
import { SectionDownloads, followDownload } from './section-downloads';

/** What components of other features offer, so that a refresh reaches them. */
interface CoreRefreshable {
  /**
   * Called through a `Partial`, so a component without this method is simply passed over.
   */
  doRefresh(): Promise<void> | void;
}

/** Modules that are drawn at once; more follow when the user comes near the end. */
const ROWS_AT_ONCE = 30;

/**
 * One name serves both to ask whether the page exists and to open it.
 */
const STORAGE_PAGE = 'AddonStorageManagerCourseStoragePage';

/** The contents of a course: one section or all of them, with their modules. */
@Component({
  selector: 'core-course-format',
  imports: [
    CoreBlockCourseBlocksComponent,
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreCourseModuleComponent,
    CoreDownloadRefreshComponent,
    CoreDynamicComponent,
    CoreEmptyBoxComponent,
    CoreExternalContentDirective,
    CoreFormatTextDirective,
    CoreInfiniteLoadingComponent,
    CoreNavbarButtonsComponent,
    CoreProgressBarComponent,
    CoreRefusedWorkComponent,
    IonButton,
    IonIcon,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './format.html',
  styleUrl: './format.css',
})
export class CoreCourseFormatComponent {
  readonly course = input.required<CoreCourseRecord>();
  /** As the site gives them, with the look of their modules. */
  readonly courseSections = input.required<readonly CoreCourseSectionRecord[]>({ alias: 'sections' });
  readonly downloadEnabled = input(false);
  /** The section to show first; all of them without it. */
  readonly initialSectionId = input<number>();

  /** The user marked a module as done, or not done. */
  readonly completionChanged = output<CoreCourseCompletionChangedData>();
  /** A mouse can't pull the page down. */
  readonly refreshWanted = output<void>();

  protected readonly allSectionsId = CoreCourseProvider.ALL_SECTIONS_ID;
  /**
   * Undefined until `prepare` has finished, which is what `loaded` tells. Until then `format`
   * offers neither selector nor blocks.
   */
  private readonly parts = signal<CoreCourseFormatParts | undefined>(undefined);
  protected readonly format = computed(() => this.parts() ?? { displaySectionSelector: false, displayBlocks: false });
  protected readonly loaded = computed(() => !!this.parts());

  protected readonly courseId = computed(() => this.course().id);
  /** The entry for all sections is the first. */
  readonly sections = linkedSignal<readonly CoreCourseSectionRecord[], readonly CoreCourseSectionRecord[]>({
    source: this.courseSections,
    // Site sections 5 and 7 become [all, 5, 7], so indexes into this list are one higher than in
    // `courseSections`. When the course is read again, each section is handed to `followDownload`
    // with its predecessor of the same id, or undefined if there was none.
    computation: (own, previous) => {
      const name: string = Translate.instance.instant('core.course.allsections');
      const all = { id: this.allSectionsId, name, formattedName: name, modules: [], hasContent: true };
      return [all, ...own].map((section) =>
        followDownload(
          section,
          previous?.value.find(({ id }) => id === section.id),
        ),
      );
    },
  });
  /** What was written elsewhere shows here when the site refuses it. */
  protected readonly openModules = computed(() =>
    this.courseSections().flatMap(({ modules }) =>
      modules.filter(({ uservisible }) => uservisible !== false).map(({ id }) => id),
    ),
  );
  /**
   * The user's choice overrides the input until the input changes.
   */
  private readonly selectedId = linkedSignal(() => this.initialSectionId() ?? this.allSectionsId);
  /**
   * A selected section can be gone after a refresh. The first entry then steps in, and it exists
   * even if the site gives no sections.
   */
  readonly selectedSection = computed(
    () => this.sections().find(({ id }) => id === this.selectedId()) ?? this.sections()[0],
  );
  protected readonly showsAll = computed(() => this.selectedSection().id === this.allSectionsId);

  /**
   * The sections the user can step through. The entry for all sections isn't among them, nor are
   * those drawn but closed to the user.
   */
  private readonly places = computed(() => this.sections().filter((section) => isShown(section) && isOpen(section)));
  protected readonly hasSeveralSections = computed(() => this.places().length > 1);
  protected readonly previousSection = computed(() => this.neighbour(-1));
  protected readonly nextSection = computed(() => this.neighbour(1));

  /**
   * Stands after `courseId` and `sections` because fields are initialised in order. It gets the
   * signals themselves, so it can read their later values.
   */
  private readonly downloads = new SectionDownloads(this.courseId, this.sections, this.downloadEnabled);

  /** Where the user was last, they go on. */
  protected readonly lastModuleId = signal<number | undefined>(undefined);
  /**
   * Outside an `ion-content` this is null, and scrolling is left out.
   */
  private readonly content = inject(IonContent, { optional: true });
  private readonly injector = inject(Injector);

  protected readonly sectionSelectorExpanded = signal(false);
  /** The place of the last section that is drawn, where all are shown. */
  readonly showSectionId = linkedSignal<string, number>({
    // Another course, or a change between all sections and a single one, starts the count over.
    // Moving from one single section to the next doesn't.
    source: () => `${this.courseId()} ${this.showsAll()}`,
    // Untracked, since otherwise each new list of sections would take back the rows that were
    // already loaded.
    computation: () => untracked(() => this.addRows(0)),
  });
  readonly canLoadMore = computed(() => this.showSectionId() < this.sections().length - 1);
  /**
   * The cut comes before the filter because `showSectionId` is an index into the full list, hidden
   * sections included.
   */
  protected readonly shownSections = computed(() =>
    (this.showsAll() ? this.sections().slice(0, this.showSectionId() + 1) : [this.selectedSection()]).filter(isShown),
  );

  /**
   * With all sections shown the course's progress calls for a summary; with one section it is a
   * restriction or being hidden that does. A picture is enough in both cases.
   */
  protected readonly summaryShown = computed(() => {
    const { imageThumb, progress } = this.course();
    const { availabilityinfo, visible } = this.selectedSection();
    return !!imageThumb || (this.showsAll() ? (progress ?? -1) >= 0 : !!availabilityinfo || visible === 0);
  });
  /**
   * -1 means that there is no progress to show; 0 is a real value.
   */
  protected readonly progress = computed(() => {
    const { progress, completionusertracked } = this.course();
    return this.showsAll() && completionusertracked !== false ? (progress ?? -1) : -1;
  });

  /** For the parts that a course format brings. */
  protected readonly data = computed(() => ({
    course: this.course(),
    courseId: this.courseId(),
    sections: this.sections(),
    selectedSection: this.selectedSection(),
    downloadEnabled: this.downloadEnabled(),
    initialSectionId: this.initialSectionId(),
  }));
  protected readonly hasStoragePage = CoreNavigator.instance.hasPage(STORAGE_PAGE);

  private readonly courseBlocksComponent = viewChild(CoreBlockCourseBlocksComponent);
  private readonly dynamicComponents = viewChildren(CoreDynamicComponent);

  constructor() {
    // The course alone triggers this. What `prepare` reads before its first await is untracked, so
    // choosing a section doesn't prepare the course again.
    effect(() => {
      const course = this.course();
      untracked(() => void this.prepare(course));
    });
  }

  async showSectionSelector(event?: Event): Promise<void> {
    event?.preventDefault();
    const { CoreCourseSectionSelectorPage } = await import('../../pages/section-selector/section-selector');
    // Set after the import, so a failed load doesn't leave the selector marked as expanded.
    this.sectionSelectorExpanded.set(true);
    const section = await openModal<CoreCourseSectionRecord>(
      CoreCourseSectionSelectorPage,
      { sections: this.sections(), selected: this.selectedSection(), course: this.course() },
      Translate.instance.instant('core.course.sections'),
    );
    this.sectionSelectorExpanded.set(false);
    if (section) {
      this.sectionChanged(section);
    }
  }

  /**
   * The selection must change before `remember`, which stores the section selected at that moment.
   * The null replaces a stored module, so the next visit starts at the section and not at an old
   * row.
   */
  sectionChanged(section: CoreCourseSectionRecord): void {
    this.selectedId.set(section.id);
    this.remember(null);
    void this.content?.scrollToTop();
  }

  /** One section after the other, so that scrolling stays smooth. */
  async showMoreActivities(callback?: () => void): Promise<void> {
    // Meant to be called while `canLoadMore()` is true, as it starts with the section after the
    // last drawn one. The first new section is drawn at once, the others with a pause before each.
    const last = this.addRows(this.showSectionId() + 1);
    this.showSectionId.update((id) => id + 1);
    while (this.showSectionId() < last) {
      await breathe();
      this.showSectionId.update((id) => id + 1);
    }
    // Asked before the rows stand there, the list would want more at once.
    setTimeout(() => callback?.());
  }

  /** The course was read again: so are its blocks, and what the parts of its format have read. Never fails. */
  async refresh(): Promise<void> {
    // A dynamic component may not have created its instance yet, hence the undefined.
    const parts = this.dynamicComponents().map(({ instance }) => instance as Partial<CoreRefreshable> | undefined);
    await Promise.allSettled([this.courseBlocksComponent()?.refresh(), ...parts.map((part) => part?.doRefresh?.())]);
  }

  /** @param refresh There is a copy already. */
  async prefetch(section: CoreCourseSectionRecord, refresh: boolean): Promise<void> {
    await this.downloads.download(section, refresh);
  }

  /**
   * Marks the module in the list now and stores it for the next visit.
   */
  protected moduleOpened(cmId: number): void {
    this.lastModuleId.set(cmId);
    this.remember(cmId);
  }

  protected onCompletionChange(data: CoreCourseCompletionChangedData): void {
    this.completionChanged.emit(data);
  }

  protected nameOf({ formattedName, name }: CoreCourseSectionRecord): string {
    return formattedName || name;
  }

  protected showPicture(picture: string): void {
    void CoreDomUtils.instance.viewImage(picture, this.course().displayname || this.course().fullname);
  }

  protected openStorage(): void {
    void CoreNavigator.instance.push(STORAGE_PAGE, { courseId: this.courseId(), course: this.course() });
  }

  private async prepare(course: CoreCourseRecord): Promise<void> {
    // Worked out before the await. A section asked for by the caller wins over the stored place,
    // and a course that is read again must not move the user.
    const isFirst = !this.loaded() && this.initialSectionId() === undefined;
    const [parts, place] = await Promise.all([
      CoreCourseFormats.instance.getFormatParts(course),
      isFirst ? ignoreErrors(getCoursePlace(course.id)) : undefined,
    ]);
    // Done before `parts` is set, so that the right section is already selected when `loaded`
    // turns true. A place that can't be read is ignored.
    if (place) {
      this.goOnAt(place);
    }
    this.parts.set(parts);
  }

  private goOnAt({ sectionId, cmId }: CoreCoursePlace): void {
    // The stored section may have been removed or closed since; the selection then stays as it is.
    if (this.places().some(({ id }) => id === sectionId)) {
      this.selectedId.set(sectionId);
    }
    const section = this.sections().findIndex(({ modules }) => modules.some(({ id }) => id === cmId));
    if (cmId && section >= 0) {
      // Comes after the selection, because changing between all sections and one resets this
      // signal. It can only grow here: with 3 drawn and the module in section 8 it becomes 8, and
      // with 12 it stays 12.
      this.showSectionId.update((last) => Math.max(last, section));
      this.lastModuleId.set(cmId);
      // The row isn't in the DOM until the next render. The injector is passed because this runs
      // after an await, outside the injection context.
      afterNextRender(() => void this.scrollTo(`core-course-module-${cmId}`), { injector: this.injector });
    }
  }

  private async scrollTo(id: string): Promise<void> {
    const scroller = await this.content?.getScrollElement();
    const row = scroller?.querySelector(`#${id}`);
    if (scroller && row) {
      const { top, bottom } = row.getBoundingClientRect();
      const frame = scroller.getBoundingClientRect();
      // A row whose lower edge is already within the frame or above it needs no scrolling.
      if (bottom > frame.bottom) {
        // Puts the top of the row a third of the way down. For a frame from 100 to 700 and a row
        // at 900, it scrolls by 900 - 100 - 200 = 600, and the row lands at 300.
        scroller.scrollTop += top - frame.top - frame.height / 3;
      }
    }
  }

  /**
   * Runs in the background, and a failure to store is ignored: it costs no more than the place at
   * the next visit.
   */
  private remember(cmId: number | null): void {
    void ignoreErrors(storeCoursePlace(this.courseId(), { sectionId: this.selectedSection().id, cmId }));
  }

  /**
   * Undefined before the first place and after the last, and also when the selected entry isn't a
   * place, as with all sections shown.
   */
  private neighbour(distance: 1 | -1): CoreCourseSectionRecord | undefined {
    const places = this.places();
    const place = places.findIndex(({ id }) => id === this.selectedSection().id);
    return place < 0 ? undefined : places[place + distance];
  }

  /** The place of the section with which there are enough new rows. */
  private addRows(from: number): number {
    const sections = this.sections();
    let rows = 0;
    let last = from;
    // The section at the returned index is drawn too, so there can be more than 30 rows. From
    // index 2, with sections of 12, 15 and 20 modules, the sum goes 12, 27, 47 and the result is
    // 4. Reaching the last section ends the loop whatever the sum is.
    while (last < sections.length - 1 && (rows += sections[last].modules.length) < ROWS_AT_ONCE) {
      last++;
    }
    return last;
  }
}

/**
 * Leaves out the entry for all sections, which is a choice and not content, besides the sections
 * that aren't to be drawn.
 */
function isShown({ id, hiddenbynumsections }: CoreCourseSectionRecord): boolean {
  return (
    !hiddenbynumsections &&
    id !== CoreCourseProvider.ALL_SECTIONS_ID &&
    id !== CoreCourseProvider.STEALTH_MODULES_SECTION_ID
  );
}

/**
 * A missing value counts as open; only an explicit false closes a section.
 */
function isOpen({ uservisible }: CoreCourseSectionRecord): boolean {
  return uservisible !== false;
}
