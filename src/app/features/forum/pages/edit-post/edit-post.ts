import { Component, ElementRef, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreFileUploader } from '@/services/file-uploader';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { AddonModForumPostFormComponent } from '../../components/post-form/post-form';
import { AddonModForumHelper } from '../../services/forum-helper';
import type { AddonModForumEditedPost, AddonModForumRecord } from '../../services/forum-records';

/** The modal in which a post of the site is changed. It gives back what was written; whoever opened it sends that. */
@Component({
  selector: 'addon-mod-forum-edit-post',
  imports: [AddonModForumPostFormComponent, CoreModalHeaderComponent, IonButton, IonContent, TranslatePipe],
  templateUrl: './edit-post.html',
})
export class AddonModForumEditPostPage implements OnInit {
  /** As the form starts: after a failure with what had been written before. */
  readonly post = input.required<AddonModForumEditedPost>();
  /** As the site has it. */
  readonly original = input.required<AddonModForumEditedPost>();
  readonly component = input.required<string>();
  readonly componentId = input.required<number>();
  readonly forum = input<AddonModForumRecord>();

  protected readonly replyData = signal<AddonModForumEditedPost>({ id: 0, subject: '', message: null, files: [] });
  protected readonly canSave = computed(() => AddonModForumHelper.instance.canSend(this.replyData()));
  private readonly formElement = viewChild.required<ElementRef<HTMLElement>>('formElement');
  private isSaved = false;

  constructor() {
    askBeforeLeaving({
      hasChanges: () =>
        !this.isSaved && AddonModForumHelper.instance.hasPostDataChanged(this.replyData(), this.original()),
      discard: () => void CoreFileUploader.instance.clearTmpFiles(this.replyData().files),
    });
  }

  ngOnInit(): void {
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
    this.isSaved = true;
    this.closeModal(this.replyData());
  }

  protected closeModal(data?: AddonModForumEditedPost): void {
    if (data) {
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, CoreSites.instance.getCurrentSiteId());
    }
    void ModalController.instance.dismiss(data);
  }
}
