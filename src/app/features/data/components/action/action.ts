/*
 * Decides what a single action named in a template offers for an entry, and carries out a tap on
 * it. The name of the action, the rights and the state of the entry lead to one button or to none,
 * and this is worked out again whenever an input changes. Looking and editing only open another
 * page. Deleting, restoring and approving start their work and hand its promise to one shared
 * method, which shows that something is going on and reports a failure. The picture of the author
 * is apart from this and is looked up once, at the start.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreCommentsComponent } from '@/features/comments';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import { CoreUser, CoreUserProfile } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils } from '@/singletons/companions';
import { deleteEntry, setApproved, undoDelete } from '../../services/change-entry';
import type { AddonModDataEntry, AddonModDataRecord } from '../../services/data-records';
import { openEditPage, openEntryPage } from '../../services/open-pages';

interface Button {
  /** The key of its name. */
  title: string;
  icon: string;
  /**
   * Typed as unknown because some taps give a promise and others nothing.
   */
  tap: () => unknown;
}

/** What a template can offer for an entry, beside the fields of it: its author, its dates, and what can be done to it. */
@Component({
  selector: 'addon-mod-data-action',
  imports: [
    CoreCommentsComponent,
    CoreFormatDatePipe,
    CoreTagListComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonButton,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './action.html',
  styleUrl: './action.css',
})
export class AddonModDataActionComponent implements OnInit {
  readonly action = input.required<string>();
  readonly entry = input<AddonModDataEntry>();
  readonly mode = input.required<'list' | 'show'>();
  readonly database = input.required<AddonModDataRecord>();
  /** Whether the user decides which entries the others see. */
  readonly canApprove = input(false);
  /** The group whose entries are shown. */
  readonly group = input(0);

  protected readonly tagsEnabled = CoreTag.instance.areTagsAvailable();
  /**
   * Stays undefined until the user has been found, and for every action but 'userpicture'.
   */
  protected readonly userPicture = signal<CoreUserProfile | undefined>(undefined);

  /** Nothing where the user can't do it: one template serves everybody. */
  protected readonly button = computed<Button | undefined>(() => {
    const entry = this.entry();
    if (!entry) {
      return undefined;
    }
    // An entry with a negative number exists only on the device, so the site has nothing yet that
    // could be approved. Number -3 gives false even for a teacher, while number 12 depends on the
    // right and on whether the database asks for approval.
    const canDecide = this.canApprove() && entry.id > 0 && !!this.database().approval;
    switch (this.action()) {
      case 'more':
        return { title: 'addon.mod_data.more', icon: 'search', tap: () => this.viewEntry(entry) };
      // An entry marked as deleted has to be restored before it can be edited again.
      case 'edit':
        return entry.canmanageentry && !entry.deleted
          ? { title: 'core.edit', icon: 'cog', tap: () => this.editEntry(entry) }
          : undefined;
      case 'delete':
        return entry.canmanageentry
          ? entry.deleted
            ? { title: 'core.restore', icon: 'undo', tap: () => this.undoDelete(entry) }
            : { title: 'core.delete', icon: 'trash', tap: () => this.deleteEntry(entry) }
          : undefined;
      case 'approve':
        return canDecide && !entry.approved
          ? { title: 'addon.mod_data.approve', icon: 'thumbs-up', tap: () => this.approveEntry(entry) }
          : undefined;
      case 'disapprove':
        return canDecide && entry.approved
          ? { title: 'addon.mod_data.disapprove', icon: 'thumbs-down', tap: () => this.disapproveEntry(entry) }
          : undefined;
      // 'userpicture' ends here too: it is no button.
      default:
        return undefined;
    }
  });

  ngOnInit(): void {
    const { userid } = this.entry() ?? {};
    // The user is looked up only for the action that shows the picture, not again for each button
    // of the same entry.
    if (this.action() === 'userpicture' && userid) {
      void CoreUser.instance.findUser(userid, this.database().course).then((user) => this.userPicture.set(user));
    }
  }

  private viewEntry({ id, offset }: AddonModDataEntry): void {
    openEntryPage(this.database(), { entryId: id, offset, group: this.group() });
  }

  private editEntry({ id }: AddonModDataEntry): void {
    openEditPage(this.database(), { entryId: id });
  }

  private async deleteEntry(entry: AddonModDataEntry): Promise<void> {
    // The dialog answers with a promise, which becomes true or false here. The work begins only
    // after a yes, and `deleteEntry` below is the imported function, not this method.
    if (await promiseWorks(CoreDomUtils.instance.showDeleteConfirm('addon.mod_data.confirmdeleterecord'))) {
      await this.change(deleteEntry(this.database(), entry), 'addon.mod_data.errordeleting');
    }
  }

  private undoDelete(entry: AddonModDataEntry): Promise<void> {
    return this.change(undoDelete(this.database(), entry), 'addon.mod_data.errordeleting');
  }

  private approveEntry(entry: AddonModDataEntry): Promise<void> {
    return this.change(setApproved(this.database(), entry, true), 'addon.mod_data.errorapproving');
  }

  private disapproveEntry(entry: AddonModDataEntry): Promise<void> {
    return this.change(setApproved(this.database(), entry, false), 'addon.mod_data.errorapproving');
  }

  /**
   * The work has already begun when it gets here, since the callers start it while they build the
   * argument. A failure ends in an alert, so the promise of this method still resolves, and the
   * loading window goes away in both cases.
   */
  private async change(work: Promise<void>, defaultMessage: string): Promise<void> {
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      await work;
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, defaultMessage, true);
    } finally {
      void loading.dismiss();
    }
  }
}
