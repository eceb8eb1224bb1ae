/*
 * Shows the comments on a submission as one item that can be tapped, with the plugin's name as its
 * heading. The thread is identified by the module, the submission's id and a fixed component and
 * area. Without a submission id, or where comments aren't available, nothing is drawn; the
 * template's non-null assertion on the submission relies on that condition.
 */
import { Component, computed, input, viewChild } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreComments, CoreCommentsComponent } from '@/features/comments';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../services/assign-records';

/** What student and teachers say to each other about the submission. */
@Component({
  selector: 'addon-mod-assign-submission-comments',
  imports: [CoreCommentsComponent, IonItem, IonLabel],
  template: `
    @if (commentsEnabled()) {
      <ion-item (click)="showComments($event)">
        <ion-label class="ion-text-wrap">
          <h2>{{ plugin().name }}</h2>
          <core-comments
            contextLevel="module"
            [instanceId]="assign().cmid"
            component="assignsubmission_comments"
            [itemId]="submission()!.id"
            area="submission_comments"
            [title]="plugin().name"
            [courseId]="assign().course"
          />
        </ion-label>
      </ion-item>
    }
  `,
})
export class AddonModAssignSubmissionCommentsComponent {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly submission = input<AddonModAssignSubmission>();
  readonly plugin = input.required<AddonModAssignPlugin>();

  /** There is nothing to comment on before something was handed in. */
  protected readonly commentsEnabled = computed(
    () => !!this.submission()?.id && CoreComments.instance.areCommentsAvailable(),
  );
  /**
   * Undefined as long as the condition in the template keeps the comments element out of the page.
   */
  private readonly commentsComponent = viewChild(CoreCommentsComponent);

  /**
   * Makes the whole item a target for the tap, and not just the count inside it. The event is
   * passed on so that the comments element can deal with it.
   */
  protected showComments(event: Event): void {
    this.commentsComponent()?.openComments(event);
  }
}
