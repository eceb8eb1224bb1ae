/*
 * Hosts the form for one reply and joins it to AddonModForumReplyForm, the injected service that
 * holds the draft and does the sending. The draft therefore outlives this component, which comes
 * and goes with its post. Sending hands the place to the service, reports through posted, and
 * waits for form.shown before the overlay goes and a refusal is shown.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  OnInit,
  afterNextRender,
  computed,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDomUtils } from '@/singletons/companions';
import { AddonModForumHelper } from '../../services/forum-helper';
import type { AddonModForumPost, AddonModForumRecord } from '../../services/forum-records';
import { AddonModForumReplyForm, AddonModForumReplyPlace } from '../../services/reply-form';
import { AddonModForumPostFormComponent } from '../post-form/post-form';

/** Writes a reply, or changes one that waits on the device. */
@Component({
  selector: 'addon-mod-forum-reply-form',
  imports: [AddonModForumPostFormComponent, IonButton, IonCheckbox, IonItem, TranslatePipe],
  templateUrl: './reply-form.html',
  styleUrl: './reply-form.css',
})
export class AddonModForumReplyFormComponent implements OnInit {
  /** The post in which it stands. */
  readonly post = input.required<AddonModForumPost>();
  /**
   * Read at the moment of sending, so the latest value of the input counts.
   */
  readonly place = input.required<AddonModForumReplyPlace>();
  readonly forum = input<AddonModForumRecord>();
  readonly canReplyPrivately = input(false);

  /** The reply was sent or stored. */
  readonly posted = output<void>();

  protected readonly form = inject(AddonModForumReplyForm);
  protected readonly replyData = this.form.replyData;
  protected readonly canSend = computed(() => AddonModForumHelper.instance.canSend(this.replyData()));
  private readonly formElement = viewChild.required<ElementRef<HTMLElement>>('formElement');

  /**
   * Both inject and afterNextRender need the injection context that exists during construction.
   */
  constructor() {
    afterNextRender(() => {
      // Its fields have their sizes in the second frame. Before that, the form seems to fit in everywhere.
      const show = (): void => this.formElement().nativeElement.scrollIntoView({ block: 'nearest' });
      requestAnimationFrame(() => requestAnimationFrame(show));
    });

    // Keyboards go on where they opened the form.
    const opener = document.activeElement;
    // The browser moves focus to the body when the focused element is removed. Focus on another
    // element means that the user has already gone on, and it is left there.
    inject(DestroyRef).onDestroy(() => {
      if (document.activeElement === document.body && opener instanceof HTMLElement) {
        opener.focus({ preventScroll: true });
      }
    });
  }

  ngOnInit(): void {
    // Reading a required query without a result throws, so the element must exist by the time this
    // runs.
    this.form.element = this.formElement();
  }

  protected async reply(): Promise<void> {
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      const refusal = await this.form.reply(this.place());
      // The event comes before the wait because a listener may replace form.shown during it, as
      // holdOverlay of the discussion page does. The next line then waits for the new promise, not
      // for that of an earlier reply.
      this.posted.emit();
      await this.form.shown;
      if (refusal) {
        void CoreDomUtils.instance.showErrorModal(refusal);
      }
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_forum.errorpost', true);
    } finally {
      // Runs after a refusal and an error too, so the overlay can't stay behind.
      void loading.dismiss();
    }
  }
}
