import {
  Component,
  DestroyRef,
  ElementRef,
  OnInit,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormControl, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import { CoreError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { replacePluginfileUrls, restorePluginfileUrls } from '@/services/utils/text/plugin-files';
import { wordsOf } from '@/services/sync/content-marks';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { isWebServiceError } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreNavigator, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam, numberParam, switchParam } from '@/singletons/params';
import { Translate } from '@/singletons/platform';
import { isWritten } from '../../services/titles';
import { AddonModWiki, AddonModWikiProvider } from '../../services/wiki';
import { AddonModWikiOffline, AddonModWikiStoredPage, WIKI_OUTBOX, pageChange } from '../../services/wiki-offline';
import { AddonModWikiOwner, AddonModWikiPageSource, AddonModWikiRecord, isOwnedBy } from '../../services/wiki-records';
import { AddonModWikiSync } from '../../services/wiki-sync';

/** The site keeps others out for half a minute. */
const RENEW_LOCK_MS = 10_000;

/** The form of a new page, of one that waits on the device, or of a page or section that the site has. */
@Component({
  selector: 'page-addon-mod-wiki-edit',
  imports: [
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreRichTextEditorComponent,
    IonButton,
    IonCard,
    IonContent,
    IonInput,
    IonItem,
    IonLabel,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './edit.html',
})
export class AddonModWikiEditPage implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  /** Whose part of the wiki the page is in. */
  readonly groupId = input(undefined, { transform: numberParam });
  readonly userId = input(undefined, { transform: numberParam });
  /** Of a page on the site. */
  readonly pageId = input(undefined, { transform: numberParam });
  /** The heading of the section to change; the whole page without one. */
  readonly section = input<string>();
  /** Of a new page that links wait for, or of one that waits on the device. */
  readonly pageTitle = input<string>();
  readonly isStored = input(undefined, { transform: switchParam });
  /** The screen below shows another page, which is to stay there. */
  readonly isOther = input(undefined, { transform: switchParam });

  protected readonly component = AddonModWikiProvider.COMPONENT;
  protected readonly loaded = signal(false);
  protected readonly failure = signal<unknown>(undefined);
  protected readonly editing = computed(() => !!this.pageId());
  /** The title that a link gave may be taken by now. */
  private readonly wasRefused = signal(false);
  /** Only its answer may have got lost. No page of the site gets another title: there would be two. */
  private readonly mayBeOnSite = signal(false);
  protected readonly canEditTitle = computed(
    () => !this.editing() && (!this.pageTitle() || (!!this.isStored() && !this.mayBeOnSite()) || this.wasRefused()),
  );
  /** HTML. */
  protected readonly title = signal('');
  protected readonly titleControl = new FormControl('', { nonNullable: true });
  private readonly typedTitle = toSignal(this.titleControl.valueChanges, { initialValue: '' });
  protected readonly contentControl = new FormControl('', { nonNullable: true });
  protected readonly source = signal<AddonModWikiPageSource | undefined>(undefined);
  protected readonly isPlain = computed(() => (this.source()?.contentformat ?? 'html') !== 'html');
  /** What somebody else has made of the page while this form was open. */
  protected readonly theirs = signal<string | undefined>(undefined);
  protected readonly wrongVersionLock = computed(() => this.theirs() !== undefined);
  /** One page's draft must not get into another. */
  protected readonly editorExtraParams = computed(() => {
    const { groupid, userid } = this.owner();
    const page = this.pageId() ?? 0;
    return { pageid: page, section: this.section() ?? '', title: this.pageTitle() ?? '', groupid, userid };
  });

  /** The editor keeps the text. */
  private readonly unsaved = new CoreUnsavedFields(
    () => `AddonModWikiEditPage:${this.cmId()}:${JSON.stringify(this.editorExtraParams())}`,
    () => (this.typedTitle() === this.original.title ? undefined : { title: this.typedTitle() }),
  );

  private readonly owner = computed<AddonModWikiOwner>(() => ({
    groupid: this.groupId() ?? 0,
    userid: this.userId() ?? 0,
  }));
  private readonly editor = viewChild(CoreRichTextEditorComponent);
  private readonly formElement = viewChild<ElementRef<HTMLElement>>('formElement');
  private readonly destroyRef = inject(DestroyRef);
  private readonly block = new CoreSyncPageBlock();
  private readonly siteId = CoreSites.instance.getCurrentSiteId();
  /** The version of the page that the author knows of; none where the text comes from an older draft. */
  private knownVersion?: number;
  /** What was sent without an answer: the site may have it. */
  private maybeSent?: string;
  private wiki?: AddonModWikiRecord;
  private files: readonly CoreWSFileRecord[] = [];
  private stored?: AddonModWikiStoredPage;
  /** What the form showed first. */
  private original = { title: '', content: '' };
  private isSaved = false;
  private isBelowWiki = false;
  private renewLockInterval?: ReturnType<typeof setInterval>;

  constructor() {
    askBeforeLeaving({
      hasChanges: () => this.hasDataChanged(),
      isInDrafts: () => true,
      discard: () => {
        this.unsaved.end();
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
      },
    });
    this.destroyRef.onDestroy(() => clearInterval(this.renewLockInterval));
    effect(() => {
      // A draft of yesterday knows nothing of what others have written since.
      if (this.editor()?.isOutdated() && this.editing()) {
        untracked(() => this.showTheirs());
      }
    });
  }

  ngOnInit(): void {
    const below = CoreNavigator.instance.getPageBelow();
    this.isBelowWiki = below?.name === 'AddonModWikiIndexPage' && Number(below.params['cmId']) === this.cmId();
    void this.load();
  }

  protected async load(): Promise<void> {
    this.failure.set(undefined);
    this.loaded.set(false);
    try {
      this.wiki = await AddonModWiki.instance.getWiki(this.courseId(), this.cmId());
      await (this.pageId() ? this.openPage(this.pageId()!) : this.openNewPage(this.wiki));
      this.original = { title: this.titleControl.value, content: this.contentControl.value };
      if (this.canEditTitle()) {
        this.titleControl.setValue((await this.unsaved.restore())?.title ?? this.original.title);
      }
    } catch (error) {
      this.failure.set(error);
    }
    this.loaded.set(true);
  }

  protected async save(): Promise<void> {
    const title = this.titleControl.value.trim();
    if (!this.editing() && !title) {
      void CoreDomUtils.instance.showErrorModal('addon.mod_wiki.titleshouldnotbeempty', true);
      return;
    }
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const isSent = await (this.editing() ? this.savePage() : this.saveNewPage(title));
      if (isSent === undefined) {
        return;
      }
      this.isSaved = true;
      this.unsaved.end();
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
      if (this.editing()) {
        await ignoreErrors(CoreCourse.instance.moduleMayBeDone(this.courseId(), this.cmId(), this.siteId));
      }
      CoreEvents.trigger(AddonModWikiProvider.PAGE_SAVED, { cmId: this.cmId() }, this.siteId);
      await this.close(title);
    } catch (error) {
      this.wasRefused.set(true);
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_wiki.errorsaving', true);
    } finally {
      void loading.dismiss();
    }
  }

  private hasDataChanged(): boolean {
    const { title, content } = this.original;
    return !this.isSaved && (this.titleControl.value !== title || this.contentControl.value !== content);
  }

  private async openPage(pageId: number): Promise<void> {
    const cmId = this.cmId();
    const [source, page, files] = await Promise.all([
      AddonModWiki.instance.getPageForEditing(pageId, this.section()),
      ignoreErrors(AddonModWiki.instance.getPage(pageId, { cmId })),
      ignoreErrors(AddonModWiki.instance.getFiles(this.wiki!, this.owner())),
    ]);
    this.files = files ?? [];
    this.title.set(Translate.instance.instant('addon.mod_wiki.editingpage', { $a: page?.title ?? '' }));
    this.source.set(source);
    this.knownVersion = source.version;
    this.contentControl.setValue(this.toShow(source.content));
    this.keepLock(pageId);
  }

  private keepLock(pageId: number): void {
    if (!this.destroyRef.destroyed) {
      this.renewLockInterval = setInterval(() => void ignoreErrors(this.renewLock(pageId)), RENEW_LOCK_MS);
    }
  }

  private async openNewPage(wiki: AddonModWikiRecord): Promise<void> {
    const title = this.pageTitle() ?? '';
    this.titleControl.setValue(title);
    this.title.set(
      title ? CoreTextUtils.instance.escapeHTML(title) : Translate.instance.instant('addon.mod_wiki.newpagehdr'),
    );
    if (this.isStored()) {
      await this.block.take(this.component, wiki.id);
      this.stored = await AddonModWikiOffline.instance.getPage(wiki.id, this.owner(), title, this.siteId);
      if (!this.stored) {
        throw translatedError('addon.mod_wiki.alreadysent');
      }
      const { maybeSent, earlier, refusal } = this.stored;
      this.mayBeOnSite.set(refusal === undefined && (maybeSent || earlier.length > 0));
      this.contentControl.setValue(this.stored.data.content);
    } else if (
      (await ignoreErrors(AddonModWiki.instance.getSubwikis(wiki)))?.find(isOwnedBy(this.owner()))?.canedit === false
    ) {
      // Before somebody writes what the site wouldn't take.
      throw translatedError('addon.mod_wiki.cannoteditpage');
    }
  }

  /** When somebody else has changed what the author is writing in, both texts are there from now on. */
  private async renewLock(pageId: number): Promise<void> {
    const version = await AddonModWiki.instance.renewLock(pageId, this.section());
    const former = this.source()!;
    if (version !== former.version) {
      const source = await AddonModWiki.instance.getPageForEditing(pageId, this.section());
      this.source.set(source);
      const isOwn = this.maybeSent !== undefined && this.says(this.maybeSent);
      if (source.content !== former.content && !isOwn) {
        this.showTheirs();
      } else if (this.knownVersion === former.version) {
        // Another section, or an earlier try that only lacked its answer.
        this.knownVersion = source.version;
      }
    }
  }

  private showTheirs(): void {
    this.knownVersion = undefined;
    const { content } = this.source()!;
    const { escapeHTML, replaceNewLines } = CoreTextUtils.instance;
    this.theirs.set(this.isPlain() ? replaceNewLines(escapeHTML(content), '<br>') : this.toShow(content));
  }

  /** Gives nothing when the author has to decide first. */
  private async savePage(): Promise<true | undefined> {
    const pageId = this.pageId()!;
    // It would keep others out after the page is saved.
    clearInterval(this.renewLockInterval);
    try {
      const isSaved = await this.sendPage(
        pageId,
        String(restorePluginfileUrls(this.contentControl.value, [...this.files])),
      );
      if (!isSaved) {
        this.keepLock(pageId);
        return undefined;
      }
    } catch (error) {
      this.keepLock(pageId);
      throw error;
    }
    return true;
  }

  private async sendPage(pageId: number, content: string): Promise<boolean> {
    await this.renewLock(pageId);
    if (this.maybeSent === content && this.says(content)) {
      return true;
    }
    const { version } = this.source()!;
    if (version !== this.knownVersion) {
      this.knownVersion = version;
      void CoreDomUtils.instance.showErrorModal('addon.mod_wiki.wrongversionlock', true);
      return false;
    }
    try {
      await AddonModWiki.instance.savePage(pageId, content, this.section());
    } catch (error) {
      if (isWebServiceError(error)) {
        throw error;
      }
      this.maybeSent = content;
      const hasAsked = await promiseWorks(this.renewLock(pageId));
      if (!hasAsked || this.source()!.version === version || !this.says(content)) {
        throw error;
      }
    }
    return true;
  }

  /** Whether the page is by now what the author has written. */
  private says(content: string): boolean {
    return wordsOf(this.source()!.content) === wordsOf(content);
  }

  /** Gives whether the site has it by now. */
  private async saveNewPage(title: string): Promise<boolean> {
    const wiki = this.wiki!;
    // A second page with a title would take the place of the first, here or on the site.
    const isOwnTitle = title === this.stored?.data.title;
    if (!isOwnTitle && (await isWritten(wiki, this.owner(), title, { siteId: this.siteId }))) {
      throw translatedError('addon.mod_wiki.pageexists');
    }
    const place = { wikiId: wiki.id, cmId: this.cmId(), courseId: this.courseId(), ...this.owner() };
    const change = pageChange({ ...place, title, content: this.contentControl.value });
    const form = this.block.formIn(this.formElement(), this.unsaved);
    if (!this.stored) {
      return AddonModWikiSync.instance.save(change, this.siteId, form);
    }
    await this.block.hold(WIKI_OUTBOX.put(change, this.siteId));
    if (title !== this.stored.data.title) {
      await this.block.hold(WIKI_OUTBOX.remove(this.stored, this.siteId));
    }
    form.release();
    const waiting = await AddonModWikiSync.instance.sendNow(change, this.siteId);
    if (waiting?.refusal !== undefined) {
      // It is on the device as it stands in the form.
      this.stored = waiting;
      this.original = { title, content: this.contentControl.value };
      await form.resume();
      await this.block.take(this.component, wiki.id);
      throw new CoreError(waiting.refusal);
    }
    return !waiting;
  }

  /** The page shows where its author came from, or on a screen of its own. */
  private async close(title: string): Promise<void> {
    if (this.destroyRef.destroyed) {
      return;
    }
    const isShownBelow = this.isBelowWiki && !this.isOther() && (this.editing() || title === this.pageTitle());
    const { groupid: groupId, userid: userId } = this.owner();
    await CoreNavigator.instance.back();
    if (!isShownBelow) {
      await CoreNavigator.instance.push('AddonModWikiIndexPage', {
        cmId: this.cmId(),
        courseId: this.courseId(),
        groupId,
        userId,
        ...(this.editing() ? { pageId: this.pageId() } : { pageTitle: title }),
      });
    }
  }

  private toShow(content: string): string {
    return String(replacePluginfileUrls(content, [...this.files]));
  }
}
