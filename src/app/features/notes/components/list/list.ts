import { Component, DestroyRef, OnInit, inject, input, signal } from '@angular/core';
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
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreNotSentComponent } from '@/components/not-sent/not-sent';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFabDirective } from '@/directives/fab';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUser, CoreUserProfile } from '@/features/user';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { AddonNotesAddPage } from '../../pages/add/add';
import { AddonNotes, AddonNotesNote, AddonNotesPublishState } from '../../services/notes';
import { AddonNotesOffline } from '../../services/notes-offline';
import { AddonNotesSync, AddonNotesSyncProvider } from '../../services/notes-sync';

interface ListedNote extends AddonNotesNote {
  /** Notes of the site and of the device are numbered apart. */
  key: string;
  userfullname?: string;
  profileimageurl?: string;
  offline: boolean;
  deleted: boolean;
  refusal?: string;
}

/** The notes of a course, one kind at a time, with those that wait to be sent. */
@Component({
  selector: 'addon-notes-list',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreDateDayOrTimePipe,
    CoreEmptyBoxComponent,
    CoreFabDirective,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    CoreNavbarButtonsComponent,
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
  /** Missing until a list could be had. */
  protected readonly notes = signal<ListedNote[] | undefined>(undefined);
  protected readonly notesLoaded = signal(false);
  protected readonly hasOffline = signal(false);
  protected readonly canDeleteNotes = signal(false);
  protected readonly showDelete = signal(false);
  protected readonly user = signal<CoreUserProfile | undefined>(undefined);
  protected readonly refreshIcon = signal('refresh');
  protected readonly syncIcon = signal('sync');
  protected readonly currentUserId = CoreSites.instance.getCurrentSiteUserId();

  private readonly destroyRef = inject(DestroyRef);
  private lastLoad = 0;

  ngOnInit(): void {
    const observer = CoreEvents.on<{ courseId: number }>(
      AddonNotesSyncProvider.AUTO_SYNCED,
      ({ courseId }) => courseId === this.courseId() && void this.loadNotes(),
      CoreSites.instance.getCurrentSiteId(),
    );
    this.destroyRef.onDestroy(() => observer.off());
    void this.start();
  }

  protected typeChanged(type: AddonNotesPublishState): void {
    this.type.set(type);
    this.notesLoaded.set(false);
    void this.loadNotes();
  }

  protected async pulled(event: RefresherCustomEvent): Promise<void> {
    await this.refreshNotes(false, event.target);
  }

  protected async refreshNotes(sync: boolean, refresher?: HTMLIonRefresherElement): Promise<void> {
    this.refreshIcon.set('spinner');
    this.syncIcon.set('spinner');
    try {
      if (sync) {
        await this.synchronize();
      }
      await ignoreErrors(AddonNotes.instance.invalidateNotes(this.courseId(), this.userId()));
      await this.loadNotes();
    } finally {
      this.refreshIcon.set('refresh');
      this.syncIcon.set('sync');
      void refresher?.complete();
    }
  }

  protected toggleDelete(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    this.showDelete.update((shown) => !shown);
  }

  protected async deleteNote(event: Event, note: ListedNote): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    try {
      await CoreDomUtils.instance.showDeleteConfirm('addon.notes.deleteconfirm');
      if (note.offline) {
        // The site never had it.
        await AddonNotesOffline.instance.discardNote(note.id, this.courseId());
      } else {
        await AddonNotes.instance.deleteNote(note, this.courseId());
      }
      await this.loadNotes();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
  }

  protected async undoDeleteNote(event: Event, note: ListedNote): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    try {
      await AddonNotesOffline.instance.undoDeleteNote(note.id);
      await this.loadNotes();
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
  }

  protected async addNote(event: Event): Promise<void> {
    event.preventDefault();
    event.stopPropagation();
    const type = await openModal<AddonNotesPublishState>(
      AddonNotesAddPage,
      { userId: this.userId(), courseId: this.courseId() },
      Translate.instance.instant('addon.notes.addnewnote'),
    );
    if (type) {
      // Where the new note stands.
      this.type.set(type);
      await this.loadNotes();
    }
  }

  private async start(): Promise<void> {
    const userId = this.userId();
    const [canDelete, user] = await Promise.all([
      AddonNotes.instance.isDeleteEnabled(),
      userId ? CoreUser.instance.findUser(userId, this.courseId()) : undefined,
      this.loadNotes(),
    ]);
    this.canDeleteNotes.set(canDelete);
    this.user.set(user);
    const sent = await ignoreErrors(AddonNotesSync.instance.syncIfNeeded(this.courseId()));
    if (sent?.updated) {
      await this.loadNotes();
    }
  }

  private async synchronize(): Promise<void> {
    try {
      const { warnings } = await AddonNotesSync.instance.syncNotes(this.courseId());
      if (warnings.length) {
        void CoreDomUtils.instance.showErrorModal(CoreTextUtils.instance.buildMessage(warnings));
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errorsync', true);
    }
  }

  private async loadNotes(): Promise<void> {
    const load = ++this.lastLoad;
    try {
      const [notes, hasOffline] = await Promise.all([
        this.readNotes(this.type()),
        AddonNotesOffline.instance.hasOfflineData(this.courseId(), this.userId()),
      ]);
      if (load !== this.lastLoad) {
        return; // Another kind was chosen meanwhile.
      }
      this.notes.set(notes);
      this.hasOffline.set(hasOffline);
    } catch (error) {
      if (load === this.lastLoad) {
        void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.notes.errorload', true);
      }
    }
    if (load === this.lastLoad) {
      this.notesLoaded.set(true);
    }
  }

  private async readNotes(type: AddonNotesPublishState): Promise<ListedNote[]> {
    const [courseId, userId] = [this.courseId(), this.userId()];
    const [known, unsent, deleted] = await Promise.all([
      AddonNotes.instance.getNotes(courseId, userId),
      AddonNotesOffline.instance.getNotes(courseId, userId),
      AddonNotesOffline.instance.getDeletedNotes(courseId),
    ]);
    const notes: ListedNote[] = [
      ...unsent
        .filter(({ publishState }) => publishState === type)
        .map((note) => ({
          key: `unsent${note.id}`,
          id: note.id,
          userid: note.userId,
          content: CoreTextUtils.instance.formatHtmlLines(CoreTextUtils.instance.escapeHTML(note.text)),
          usermodified: this.currentUserId,
          offline: true,
          deleted: false,
          refusal: note.refusal,
        })),
      ...known[type].map((note) => ({
        ...note,
        key: String(note.id),
        offline: false,
        deleted: deleted.has(note.id),
        refusal: deleted.get(note.id),
      })),
    ];
    return userId ? notes : this.addPeople(notes);
  }

  private async addPeople(notes: ListedNote[]): Promise<ListedNote[]> {
    const people = await CoreUser.instance.findUsers(
      notes.map(({ userid }) => userid),
      this.courseId(),
    );
    return notes.map((note) => {
      const person = people.get(note.userid);
      const unknown: string = Translate.instance.instant('addon.notes.userwithid', { id: note.userid });
      return { ...note, userfullname: person?.fullname ?? unknown, profileimageurl: person?.profileimageurl };
    });
  }
}
