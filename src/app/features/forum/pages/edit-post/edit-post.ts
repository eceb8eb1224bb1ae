/*
 * Holds one post in an editable copy while the user rewrites it, and closes the modal in one of
 * three ways: with the text as data, with no data, or with the role KEEPS_OTHER_TEXT. The copy
 * lives in replyData, which is filled from the post input and measured against the original input.
 * The flag isSaved ties the ways out together: it is set before a closing that needs no question,
 * and both the leave check and ionViewWillLeave read it.
 */
import { Component, ElementRef, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreFileUploader } from '@/services/file-uploader';
import { askBeforeLeaving } from '@/services/leave-checks';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { ModalController, Translate } from '@/singletons/platform';
import { AddonModForumPostFormComponent } from '../../components/post-form/post-form';
import { AddonModForumHelper } from '../../services/forum-helper';
import { KEEPS_OTHER_TEXT } from '../../services/edit-post';
import type { AddonModForumEditedPost, AddonModForumPost, AddonModForumRecord } from '../../services/forum-records';

/** The modal in which a post of the site is changed. It gives back what was written; whoever opened it sends that. */
@Component({
  selector: 'addon-mod-forum-edit-post',
  imports: [
    AddonModForumPostFormComponent,
    CoreFilesComponent,
    CoreFormatTextDirective,
    CoreModalHeaderComponent,
    CoreNoticeComponent,
    IonButton,
    IonCard,
    IonContent,
    TranslatePipe,
  ],
  templateUrl: './edit-post.html',
  styleUrl: './edit-post.css',
})
export class AddonModForumEditPostPage implements OnInit {
  /** As the form starts. */
  readonly post = input.required<AddonModForumEditedPost>();
  /** What was kept already, on the site or on the device. */
  readonly original = input.required<AddonModForumEditedPost>();
  /** What somebody else has made of it meanwhile. */
  readonly other = input<AddonModForumPost>();
  readonly component = input.required<string>();
  readonly componentId = input.required<number>();
  readonly forum = input<AddonModForumRecord>();

  /**
   * Only a placeholder until ngOnInit, because required inputs can't be read yet while the fields
   * are set up.
   */
  protected readonly replyData = signal<AddonModForumEditedPost>({ id: 0, subject: '', message: null, files: [] });
  protected readonly canSave = computed(() => AddonModForumHelper.instance.canSend(this.replyData()));
  private readonly formElement = viewChild.required<ElementRef<HTMLElement>>('formElement');
  private isSaved = false;

  constructor() {
    // The comparison is with original, not with post. After a failed save the form is opened again
    // with the user's text as post, and that text must still count as unsaved.
    askBeforeLeaving({
      hasChanges: () =>
        !this.isSaved && AddonModForumHelper.instance.hasPostDataChanged(this.replyData(), this.original()),
      discard: () => void CoreFileUploader.instance.clearTmpFiles(this.replyData().files),
    });
  }

  ngOnInit(): void {
    // The list of files gets its own copy. post and original can be the same object, so a file
    // added to a shared list would show up on both sides of the comparison and go unnoticed.
    this.replyData.set({ ...this.post(), files: [...this.post().files] });
  }

  /** However it closes, unless it was saved: the draft of the editor goes. */
  ionViewWillLeave(): void {
    if (!this.isSaved) {
      CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), CoreSites.instance.getCurrentSiteId());
    }
  }

  protected reply(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    // This comes before the closing: otherwise the leave check would still see changes, and
    // ionViewWillLeave would report a cancelled form after the submitted one.
    this.isSaved = true;
    this.closeModal(this.replyData());
  }

  /** The user gives up the own text for that of somebody else. */
  protected async keepOther(): Promise<void> {
    const question: string = Translate.instance.instant('addon.mod_forum.confirmdiscard');
    const discard: string = Translate.instance.instant('core.discard');
    if (await promiseWorks(CoreDomUtils.instance.showConfirm(question, undefined, discard))) {
      // Reported here because isSaved, set next, keeps ionViewWillLeave from doing it.
      CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), CoreSites.instance.getCurrentSiteId());
      this.isSaved = true;
      // There is no data here, just as in a plain close, so the role is what tells the opener to
      // drop the own text.
      void ModalController.instance.dismiss(undefined, KEEPS_OTHER_TEXT);
    }
  }

  protected closeModal(data?: AddonModForumEditedPost): void {
    if (data) {
      // Without data nothing is reported here; isSaved is still false then, and ionViewWillLeave
      // reports the form as cancelled.
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, CoreSites.instance.getCurrentSiteId());
    }
    void ModalController.instance.dismiss(data);
  }
}
