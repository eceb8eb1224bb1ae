/*
 * Shows one page of a wiki and leads to its other pages, its other subwikis, the map and the
 * editing form. `read` turns a `Choice` into a `WikiContent`: it picks a subwiki, joins the site's
 * pages with those waiting on the device, and settles on what to show. The computed signals derive
 * what the screen needs from that, mostly through `shown`, which is empty while another choice
 * loads. Changing the subwiki or going home makes a new choice on this screen, while opening a
 * page pushes another screen. Saving or discarding a page reloads the content.
 */
import { Component, computed, effect, input, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { translatedError } from '@/classes/translated-error';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { nameOfType } from '@/core/courses/services/contents';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { nounInSentence } from '@/services/lang/nouns';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { numberParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { openPopover } from '@/singletons/popover';
import { AddonModWikiNamedSubwiki, readSubwikiNames } from '../../services/subwiki-names';
import { isTitle } from '../../services/titles';
import { AddonModWiki, AddonModWikiProvider } from '../../services/wiki';
import { AddonModWikiOffline, AddonModWikiStoredPage, WIKI_OUTBOX } from '../../services/wiki-offline';
import {
  AddonModWikiOwner,
  AddonModWikiPage,
  AddonModWikiPageEntry,
  AddonModWikiRecord,
  isOwnedBy,
} from '../../services/wiki-records';
import { AddonModWikiSync } from '../../services/wiki-sync';
import type { AddonModWikiMapChoice } from '../../pages/map/map';

/** What the user wants to read: a page by its number, or by its title in a subwiki; else the first page. */
interface Choice {
  /**
   * Wins over title and owner: a page read by its number also decides which subwiki is shown.
   */
  pageId?: number;
  /** Plain text. */
  pageTitle?: string;
  owner?: AddonModWikiOwner;
}

/**
 * Both keys are spelled out as undefined, so that spreading this over an earlier choice clears its
 * page.
 */
const FIRST_PAGE: Choice = { pageId: undefined, pageTitle: undefined };

/**
 * With a subwiki, exactly one of `page`, `stored` and `missing` is set. Without one, none of them
 * is, and a warning takes their place.
 */
interface WikiContent extends CoreActivityContent<AddonModWikiRecord> {
  subwikis: readonly AddonModWikiNamedSubwiki[];
  /** The part of the wiki that is shown. Missing where the user may read none. */
  subwiki?: AddonModWikiNamedSubwiki;
  /** Those that wait on the device, last. */
  pages: readonly AddonModWikiPageEntry[];
  page?: AddonModWikiPage;
  /** The page that is shown, while the site doesn't have it. */
  stored?: AddonModWikiStoredPage;
  /** The title of the page that is asked for and that nobody has written. Plain text. */
  missing?: string;
}

/** The screen of a wiki: one of its pages, and the ways to the others. */
@Component({
  selector: 'addon-mod-wiki-index',
  imports: [
    CoreContextMenuItemComponent,
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
    CoreNotSentComponent,
    CorePlainNamePipe,
    CoreTagListComponent,
    IonButton,
    IonFab,
    IonFabButton,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModWikiIndexComponent extends CoreCourseActivityFrameComponent<WikiContent, Choice> {
  override readonly component = AddonModWikiProvider.COMPONENT;
  protected override readonly viewed = ['mod_wiki_view_wiki', 'wikiid'] as const;
  protected override readonly sync = AddonModWikiSync.instance;

  /** "map" opens the list of pages at once. */
  readonly action = input('page');
  readonly pageId = input(undefined, { transform: numberParam });
  readonly pageTitle = input<string>();
  readonly groupId = input(undefined, { transform: numberParam });
  readonly userId = input(undefined, { transform: numberParam });

  /** Nobody should read, or write, in another part than the one that they have just chosen. */
  private readonly shown = computed(() => (this.isPending() ? undefined : this.content()));

  /** The user has just written in a page, and must not read the former text. */
  protected readonly isBehind = signal(false);

  protected readonly subwiki = computed(() => this.shown()?.subwiki);
  /**
   * Asks `content`, not `shown`, so the answer stays the same while another part is loading.
   */
  protected readonly hasSubwikis = computed(() => (this.content()?.subwikis.length ?? 0) > 1);
  /**
   * A `userid` of 0 means that the part belongs to a group, not to one person. Also true while
   * there is no subwiki.
   */
  protected readonly groupWiki = computed(() => !this.content()?.subwiki?.userid);
  protected readonly page = computed(() => this.shown()?.page);
  protected readonly stored = computed(() => this.shown()?.stored);
  protected readonly pageContent = computed(() => this.stored()?.data.content ?? this.page()?.cachedcontent);
  protected readonly hasPages = computed(() => !!this.shown()?.pages.length);
  protected readonly canEdit = computed(() => !!this.subwiki()?.canedit);
  /**
   * A page that waits on the device can be changed without a network. One from the site needs both
   * the right to edit and a connection.
   */
  protected readonly canEditPage = computed(
    () => !!this.stored() || (!!this.page() && this.canEdit() && this.isOnline()),
  );
  /**
   * Computed signals run when they are first read, not here, so this may use `tagsEnabled`, which
   * is set just below.
   */
  protected readonly tags = computed(() => (this.tagsEnabled ? (this.page()?.tags ?? []) : []));

  private readonly tagsEnabled = CoreTag.instance.areTagsAvailable();
  /**
   * Titles from the site are HTML already, but those of stored and missing pages are plain text,
   * so only these are escaped. Undefined while nothing is shown.
   */
  private readonly titleOfPage = computed(() => {
    const unsent = this.stored()?.data.title ?? this.shown()?.missing;
    return unsent === undefined ? this.page()?.title : CoreTextUtils.instance.escapeHTML(unsent);
  });
  /**
   * No title counts as the first page too, so the screen bears the wiki's name while a choice
   * loads or when there is no subwiki.
   */
  private readonly isFirstPage = computed(() => {
    const title = this.titleOfPage();
    return title === undefined || isTitle(title, this.activity()?.firstpagetitle ?? '');
  });
  /** The first page is the wiki itself. */
  override readonly title = computed(
    () => (!this.isFirstPage() && this.titleOfPage()) || (this.activity()?.name ?? ''),
  );
  override readonly displayDescription = computed(() => this.isFirstPage());
  /** As in "This page has changes ...". */
  override readonly moduleName = computed(() =>
    this.stored()
      ? (Translate.instance.instant('addon.mod_wiki.wikipage') as string)
      : nounInSentence(nameOfType(this.module().modname)),
  );

  constructor() {
    super();
    // Screens of other wikis hear this event as well, hence the check of `cmId`. The flag goes up
    // before the reload and comes down only after it, so the former text is marked as outdated in
    // between.
    listenToSite<{ cmId: number }>(AddonModWikiProvider.PAGE_SAVED, async ({ cmId }) => {
      if (cmId === this.module().id) {
        this.isBehind.set(true);
        await this.reload();
        this.isBehind.set(false);
      }
    });
    // Waits for the first content, which `openMap` needs, and then destroys itself, so that later
    // reloads don't open the map again. `untracked` keeps the signals read by `openMap` from
    // becoming triggers of this effect.
    const opening = effect(() => {
      if (this.content()) {
        opening.destroy();
        untracked(() => this.action() === 'map' && void this.openMap());
      }
    });
  }

  protected async showSubwikiPicker(event: Event): Promise<void> {
    const { subwikis, subwiki } = this.content()!;
    const owner = await openPopover<AddonModWikiOwner>(
      async () => (await import('../subwiki-picker/subwiki-picker')).AddonModWikiSubwikiPickerComponent,
      { subwikis, selected: subwiki },
      event,
    );
    if (owner) {
      // The page has to be cleared along with the change of owner: `read` lets a page's own
      // subwiki win, so a leftover number would lead straight back to the former part.
      await this.choose({ ...FIRST_PAGE, owner });
    }
  }

  protected async openMap(): Promise<void> {
    const { AddonModWikiMapPage } = await import('../../pages/map/map');
    const choice = await openModal<AddonModWikiMapChoice>(
      AddonModWikiMapPage,
      {
        pages: this.content()!.pages,
        selected: this.page()?.id,
        homeView: this.isFirstPage() ? undefined : {},
        moduleId: this.module().id,
        courseId: this.courseId(),
      },
      Translate.instance.instant('addon.mod_wiki.map'),
    );
    if (choice?.type === 'home') {
      // The current subwiki is named as the owner; without it `ownSubwiki` would choose, and might
      // land in another part.
      await this.choose({ ...FIRST_PAGE, owner: this.subwiki() });
    } else if (choice) {
      const { id, title } = choice.goto;
      // Entries that wait on the device have no id and are opened by title. Their titles were
      // escaped for the list, while a choice holds plain text, so they are turned back here.
      await this.openPage(id ? { pageId: id } : { pageTitle: CoreTextUtils.instance.cleanTags(title, true) });
    }
  }

  protected goToEditPage(): void {
    const stored = this.stored()?.data;
    // A stored page is known by its title, having no number. Otherwise `page` must be there, as
    // `canEditPage` demands.
    this.openForm(stored ? { pageTitle: stored.title, isStored: 1 } : { pageId: this.page()!.id });
  }

  /** Where nothing is yet, it is the page that is missing there. */
  protected goToNewPage(): void {
    // A missing page hands its title to the form. If a page is shown already, the form is told
    // that another one is meant.
    const pageTitle = this.content()?.missing;
    this.openForm(pageTitle === undefined ? { isOther: 1 } : { pageTitle });
  }

  protected override async read(options: CoreReadOptions, { pageId, pageTitle, owner }: Choice): Promise<WikiContent> {
    const cmId = this.module().id;
    const wiki = await AddonModWiki.instance.getWiki(this.courseId(), cmId, options);
    // Neither request needs the other, so they run together. The page must be there before a
    // subwiki is picked, because it tells whose part it belongs to.
    const [subwikis, page] = await Promise.all([
      AddonModWiki.instance.getSubwikis(wiki, options).then((all) => readSubwikiNames(wiki, all, options)),
      pageId ? AddonModWiki.instance.getPage(pageId, { cmId, ...options }) : undefined,
    ]);
    const hasOffline = await AddonModWikiOffline.instance.hasPages(wiki.id);
    const content = { activity: wiki, subwikis, hasOffline };
    const wanted = page ?? owner;
    // The page's owner comes before the one asked for. If neither is given, or no subwiki fits,
    // `ownSubwiki` decides; it finds nothing only when the list is empty.
    const subwiki = (wanted && subwikis.find(isOwnedBy(wanted))) ?? ownSubwiki(subwikis);
    if (!subwiki) {
      const warning: string = Translate.instance.instant('addon.mod_wiki.errornowikiavailable');
      return { ...content, pages: [], warning };
    }

    // A subwiki with an id of 0 or less has no pages to ask the site for, but some may already
    // wait for it on the device.
    const [onSite, waiting] = await Promise.all([
      subwiki.id > 0 ? AddonModWiki.instance.getPages(wiki, subwiki, options) : [],
      AddonModWikiOffline.instance.getPages(wiki.id, subwiki),
    ]);
    const entries = waiting.map(({ data: { title } }) => ({
      title: CoreTextUtils.instance.escapeHTML(title),
      firstpage: title === wiki.firstpagetitle,
    }));
    const shown = { ...content, subwiki, pages: [...onSite, ...entries] };
    if (page) {
      return { ...shown, page };
    }
    const title = pageTitle ?? wiki.firstpagetitle;
    const stored = waiting.find(({ data }) => data.title === title);
    // Once the site has it, a page that waited is found there. Until then it may be that somebody else was quicker:
    // who asks for it by its title wants their own.
    const found = onSite.find((one) => isTitle(one.title, title)) ?? (pageTitle ? undefined : onSite.find(isFirst));
    if (!found && !stored && options.readingStrategy === ReadingStrategy.OnlyCache) {
      // It may have been written since: the site knows.
      throw translatedError('addon.mod_wiki.errorloadingpage');
    }
    // Suppose the first page, "Home", is on the site and also waits here. Opened without a title,
    // the site's page is shown; asked for as "Home", the stored one is.
    if (found?.id && !(pageTitle && stored)) {
      return { ...shown, page: await AddonModWiki.instance.getPage(found.id, { cmId, ...options }) };
    }
    return stored ? { ...shown, stored } : { ...shown, missing: title };
  }

  /** Gives up a page that the site doesn't have. */
  protected async discard(stored: AddonModWikiStoredPage): Promise<void> {
    // Taken before the question is asked, so that the rest works on the same site even if the
    // current one changes meanwhile.
    const siteId = CoreSites.instance.getCurrentSiteId();
    if (await promiseWorks(CoreDomUtils.instance.showDeleteConfirm())) {
      // A sync under way may be sending this very page. Only after it ends does a fresh look at
      // the outbox tell whether there is still something to remove.
      await AddonModWikiSync.instance.waitForSync(stored.item, siteId);
      const isHere = await WIKI_OUTBOX.get(stored.item, stored.key!, siteId);
      if (isHere) {
        await WIKI_OUTBOX.remove(isHere, siteId);
      } else {
        void CoreDomUtils.instance.showErrorModal('addon.mod_wiki.alreadysent', true);
      }
      // Needed in both cases: the page was either removed or sent, so what is on the screen no
      // longer holds.
      await this.reload();
    }
  }

  protected override firstChoice(): Choice {
    const [groupid, userid] = [this.groupId(), this.userId()];
    // Group 5 without a user becomes `groupid` 5 and `userid` 0. With neither given there is no
    // owner at all, and `ownSubwiki` chooses, instead of a search for 0 and 0.
    const owner =
      groupid === undefined && userid === undefined ? undefined : { groupid: groupid ?? 0, userid: userid ?? 0 };
    return { pageId: this.pageId(), pageTitle: this.pageTitle(), owner };
  }

  private async openPage(page: { pageId: number } | { pageTitle: string }): Promise<void> {
    // Needs a subwiki on display. Its owner goes along because a title alone doesn't tell in which
    // part to look.
    const { groupid: groupId, userid: userId } = this.subwiki()!;
    await CoreNavigator.instance.push('AddonModWikiIndexPage', {
      cmId: this.module().id,
      courseId: this.courseId(),
      groupId,
      userId,
      ...page,
    });
  }

  private openForm(params: Record<string, string | number>): void {
    const { groupid: groupId, userid: userId } = this.subwiki()!;
    void CoreNavigator.instance.push('AddonModWikiEditPage', {
      cmId: this.module().id,
      courseId: this.courseId(),
      groupId,
      userId,
      ...params,
    });
  }
}

const isFirst = ({ firstpage }: AddonModWikiPageEntry): boolean => !!firstpage;

/** The one to begin with: where the user writes, and something is written. */
function ownSubwiki(subwikis: readonly AddonModWikiNamedSubwiki[]): AddonModWikiNamedSubwiki | undefined {
  // Tried from best to last, and the user's own part wins even with nothing in it. If none is
  // their own, one with id 0 that they may edit comes before one with id 12 that they may only
  // read: the second rule fits neither, the third takes the first.
  const me = CoreSites.instance.getCurrentSiteUserId();
  return (
    subwikis.find(({ userid }) => userid === me) ??
    subwikis.find(({ id, canedit }) => canedit && id > 0) ??
    subwikis.find(({ canedit }) => canedit) ??
    subwikis.find(({ id }) => id > 0) ??
    subwikis[0]
  );
}
