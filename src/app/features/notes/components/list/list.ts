/*
 * Shows the notes of a course, of one kind at a time, and merges what the site knows with what
 * waits on the device. readNotes() builds all three kinds in one go, CoreScreenData holds the
 * result, and the computed signals pick from it, so that choosing another kind reads nothing.
 * Deleting, restoring, adding and syncing change the stored data first and then read the list
 * again; no row is altered in place.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreDeleteButtonComponent } from '@/components/delete-button/delete-button';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUser, CoreUserProfile } from '@/features/user';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { nounInSentence } from '@/services/lang/nouns';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors, promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { AddonNotesAddPage } from '../../pages/add/add';
import { AddonNotes, AddonNotesNote, AddonNotesOfCourse, AddonNotesPublishState } from '../../services/notes';
import { AddonNotesOffline } from '../../services/notes-offline';
import { AddonNotesSync, AddonNotesSyncProvider } from '../../services/notes-sync';

/**
 * A row for a note of the site or for one that only the device has. For an unsent note, refusal
 * says why the site turned the note down; for a note of the site, why it turned down the deletion.
 */
interface ListedNote extends AddonNotesNote {
  /** Notes of the site and of the device are numbered apart. */
  key: string;
  userfullname?: string;
  profileimageurl?: string;
  offline: boolean;
  deleted: boolean;
  refusal?: string;
}

/**
 * Has one array for each kind, even if empty, beside facts that hold for all three.
 */
interface ListedNotes extends Record<AddonNotesPublishState, ListedNote[]> {
  hasOffline: boolean;
  /** Why only those that wait to be sent are there. */
  failure?: unknown;
  /** The only person whom they are about. */
  user?: CoreUserProfile;
}

/** The notes of a course, one kind at a time, with those that wait to be sent. */
@Component({
  selector: 'addon-notes-list',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreDateDayOrTimePipe,
    CoreDeleteButtonComponent,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
    CoreNoticeComponent,
    CoreNotSentComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonCard,
    IonContent,
    IonFab,
    IonFabButton,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSelect,
    IonSelectOption,
    TranslatePipe,
  ],
  templateUrl: './list.html',
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class AddonNotesListComponent implements OnInit {
  readonly courseId = input.required<number>();
  /** Only the notes about this person. */
  readonly userId = input<number>();

  protected readonly type = signal<AddonNotesPublishState>('course');
  protected readonly listed = new CoreScreenData((options) => this.readNotes(options), 'addon.notes.errorload');
  protected readonly notesLoaded = this.listed.isLoaded;
  protected readonly notes = computed(() => this.listed.data()?.[this.type()] ?? []);
  /**
   * Once there is data, only its own failure counts, which may stand beside unsent notes. Before
   * that, it is the failure of the reading itself.
   */
  protected readonly failure = computed(() => {
    const notes = this.listed.data();
    return notes ? notes.failure : this.listed.failure();
  });
  protected readonly nounInSentence = nounInSentence;
  protected readonly hasOffline = computed(() => !!this.listed.data()?.hasOffline);
  protected readonly canDeleteNotes = signal(false);
  protected readonly showDelete = signal(false);
  protected readonly user = computed(() => this.listed.data()?.user);
  protected readonly refreshIcon = signal('refresh');
  protected readonly syncIcon = signal('sync');
  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();

  constructor() {
    // Syncs of other courses are passed over, as they change nothing in this list.
    listenToSite<{ courseId: number }>(
      AddonNotesSyncProvider.AUTO_SYNCED,
      ({ courseId }) => courseId === this.courseId() && void this.listed.reload(),
    );
  }

  ngOnInit(): void {
    void AddonNotes.instance.isDeleteEnabled().then((canDelete) => this.canDeleteNotes.set(canDelete));
    // An error of this sync is swallowed, since the notes can be listed without it.
    void this.listed.open(() => ignoreErrors(AddonNotesSync.instance.syncIfNeeded(this.courseId())));
  }

  protected async pulled(event: RefresherCustomEvent): Promise<void> {
    await this.refreshNotes(false, event.target);
  }

  protected async refreshNotes(sync: boolean, refresher?: HTMLIonRefresherElement): Promise<void> {
    this.refreshIcon.set('spinner');
    this.syncIcon.set('spinner');
    try {
      if (sync) {
        // Reports its own errors and doesn't throw, so the refresh below follows a failed sync
        // too.
        await this.synchronize();
      }
      await this.listed.refresh();
    } finally {
      // Runs after a failure as well, or the icons would stay spinners and the pulled refresher
      // would stay open.
      this.refreshIcon.set('refresh');
      this.syncIcon.set('sync');
      void refresher?.complete();
    }
  }

  protected toggleDelete(): void {
    this.showDelete.update((shown) => !shown);
  }

  protected async deleteNote(note: ListedNote): Promise<void> {
    // A confirmation that is turned down comes as a rejected promise, here read as no.
    if (!(await promiseWorks(CoreDomUtils.instance.showDeleteConfirm('addon.notes.deleteconfirm')))) {
      return;
    }
    await this.change(async () => {
      // The id of an unsent note is its number in the outbox, that of another its number on the
      // site. The same number can occur in both, so the two must not be mixed up.
      if (note.offline) {
        await AddonNotesSync.instance.discardNote(note.id, this.courseId());
      } else {
        await AddonNotes.instance.deleteNote(note, this.courseId());
      }
    });
  }

  protected async undoDeleteNote(note: ListedNote): Promise<void> {
    await this.change(async () => {
      // A sync may be sending this very deletion. If its entry has gone afterwards,
      // undoDeleteNote() finds nothing and changes nothing, and the list read next shows how
      // things stand.
      await AddonNotesSync.instance.waitForSync(this.courseId());
      await AddonNotesOffline.instance.undoDeleteNote(note.id);
    });
  }

  protected async addNote(): Promise<void> {
    // Resolves with the kind of the note when it was sent or stored, and with nothing when the
    // page was just closed.
    const type = await openModal<AddonNotesPublishState>(
      AddonNotesAddPage,
      { userId: this.userId(), courseId: this.courseId() },
      Translate.instance.instant('addon.notes.addnewnote'),
    );
    if (type) {
      // Where the new note stands.
      this.type.set(type);
    }
    // Others that waited may have gone with it, or with one that the site refused.
    await this.listed.reload();
  }

  /**
   * Runs a change behind a loading overlay. The list is read again even if the work failed,
   * because part of it may have been done, and the overlay stays until then so that nobody acts on
   * rows that are out of date.
   */
  private async change(work: () => Promise<void>): Promise<void> {
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      await work();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
    await this.listed.reload();
    void loading.dismiss();
  }

  private async synchronize(): Promise<void> {
    try {
      const { warnings } = await AddonNotesSync.instance.syncNotes(this.courseId());
      // The sync went through, but has something to tell, so this is shown without stopping the
      // refresh.
      if (warnings.length) {
        void CoreDomUtils.instance.showErrorModal(CoreTextUtils.instance.buildMessage(warnings));
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
    }
  }

  private async readNotes(options: CoreReadOptions): Promise<ListedNotes> {
    // Taken once before the first wait, so that all the questions below are about the same course
    // and person.
    const [courseId, userId] = [this.courseId(), this.userId()];
    const [unsent, deleted, hasOffline] = await Promise.all([
      AddonNotesOffline.instance.getNotes(courseId, userId),
      AddonNotesOffline.instance.getDeletedNotes(courseId),
      AddonNotesOffline.instance.hasOfflineData(courseId, userId),
    ]);
    // Stands in when the site can't be read but unsent notes can be shown: the three lists then
    // hold only those.
    let known: AddonNotesOfCourse = { site: [], course: [], personal: [] };
    let failure: unknown;
    try {
      known = await AddonNotes.instance.getNotes(courseId, userId, options);
    } catch (error) {
      // Who doesn't find the note that they just wrote writes it again.
      if (!unsent.length || options.readingStrategy !== undefined) {
        // Without unsent notes there is nothing to show instead, and a reading with a strategy of
        // its own must report that it failed. So one unsent note and no strategy give a list with
        // a failure in it, while no unsent note gives an error.
        throw error;
      }
      failure = error;
    }
    const about = [
      ...unsent.map((note) => note.userId),
      ...Object.values(known).flatMap((notes) => notes.map(({ userid }) => userid)),
    ];
    // With a person given, only they are looked up, also when there are no notes about them, as
    // the result carries their profile. Otherwise it is everybody whom a note is about, and an id
    // may be there more than once.
    const people = await CoreUser.instance.findUsers(userId ? [userId] : about, courseId, options);
    // Somebody who can't be found still gets a label, made from their id.
    const nameOf = (id: number): string =>
      people.get(id)?.fullname ?? Translate.instance.instant('addon.notes.userwithid', { id });
    // Unsent notes come first, in the order of writing, then those of the site, newest first. A
    // missing time counts as 0: times 100, none and 300 are listed as 300, 100, none. Sorting
    // makes a copy, so the array from getNotes() keeps its order. Keys stay apart for equal ids,
    // as unsent5 and 5. Whether a note is deleted is asked with has(), because a deletion that
    // wasn't refused is in the map with undefined as its value.
    const list = (type: AddonNotesPublishState): ListedNote[] =>
      [
        ...unsent
          .filter(({ publishState }) => publishState === type)
          .map((note) => ({
            key: `unsent${note.id}`,
            id: note.id,
            userid: note.userId,
            content: CoreTextUtils.instance.plainToHtml(note.text),
            usermodified: this.currentUserId,
            offline: true,
            deleted: false,
            refusal: note.refusal,
          })),
        ...known[type]
          .toSorted((one, other) => (other.lastmodified ?? 0) - (one.lastmodified ?? 0))
          .map((note) => ({
            ...note,
            key: String(note.id),
            offline: false,
            deleted: deleted.has(note.id),
            refusal: deleted.get(note.id),
          })),
      ].map((note) => ({
        ...note,
        userfullname: nameOf(note.userid),
        profileimageurl: people.get(note.userid)?.profileimageurl,
      }));
    const user = userId ? people.get(userId) : undefined;
    return { site: list('site'), course: list('course'), personal: list('personal'), hasOffline, failure, user };
  }
}
