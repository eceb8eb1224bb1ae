/*
 * Shows the comment of a feedback plugin, or an editor for it when edit is on. Outside edit mode a
 * button opens a modal for changing the comment, and the result goes into the feedback draft, if
 * one is provided. Nothing is sent to the site from here. The comment shown comes from the plugin
 * input, not from the draft.
 */
import { Component, OnInit, computed, inject, input } from '@angular/core';
import { FormControl } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { openModal } from '@/singletons/modal';
import { AddonModAssignProvider } from '../services/assign';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../services/assign-records';
import type { AddonModAssignFeedbackData } from '../services/feedback-delegate';
import { AddonModAssignFeedbackDraft } from '../services/feedback-draft';
import { textOf } from '../services/plugin-records';
import { COMMENT_FIELD } from './feedback-inputs';

/** What the teacher says about the work. */
@Component({
  selector: 'addon-mod-assign-feedback-comments',
  imports: [CoreFormatTextDirective, CoreRichTextEditorComponent, IonButton, IonIcon, IonItem, IonLabel, TranslatePipe],
  template: `
    @if (edit()) {
      <ion-item lines="none">
        <core-rich-text-editor
          [control]="control"
          [placeholder]="plugin().name"
          [name]="field"
          [component]="component"
          [componentId]="assign().cmid"
          [autoSave]="true"
          contextLevel="module"
          [contextInstanceId]="assign().cmid"
          elementId="assignfeedbackcomments_editor"
          [draftExtraParams]="{ userid: userId(), action: 'grade' }"
        />
      </ion-item>
    } @else if (text() || canEdit()) {
      <ion-item>
        <ion-label class="ion-text-wrap">
          <h2>{{ plugin().name }}</h2>
          @if (text()) {
            <core-format-text
              [text]="text()"
              [component]="component"
              [componentId]="assign().cmid"
              [fullTitle]="plugin().name"
              contextLevel="module"
              [contextInstanceId]="assign().cmid"
              [courseId]="assign().course"
            />
          }
        </ion-label>
        @if (canEdit()) {
          <ion-button
            slot="end"
            fill="clear"
            color="dark"
            [attr.aria-label]="('core.edit' | translate) + ': ' + plugin().name"
            (click)="editComment()"
          >
            <ion-icon slot="icon-only" name="create" aria-hidden="true" />
          </ion-button>
        }
      </ion-item>
    }
  `,
})
export class AddonModAssignFeedbackCommentsComponent implements OnInit {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly submission = input<AddonModAssignSubmission>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  readonly userId = input<number>();
  readonly canEdit = input(false);
  /**
   * Decides between editor and display. It takes precedence over canEdit, which only adds the
   * button to the display.
   */
  readonly edit = input(false);

  protected readonly component = AddonModAssignProvider.COMPONENT;
  protected readonly field = COMMENT_FIELD;
  /**
   * Being nonNullable, it goes back to '' and not to null when reset.
   */
  protected readonly control = new FormControl('', { nonNullable: true });
  /**
   * If this is empty and canEdit is off, nothing is drawn at all, not even the plugin's name.
   */
  protected readonly text = computed(() => textOf(this.plugin()));

  /**
   * Null where no parent provides a draft. The modal then starts from the plugin itself, and its
   * result is dropped.
   */
  private readonly draft = inject(AddonModAssignFeedbackDraft, { optional: true });

  ngOnInit(): void {
    // Inputs aren't set yet in the constructor, so the text is filled in here. It happens once: a
    // later change of the plugin doesn't overwrite what is being typed.
    this.control.setValue(this.text());
  }

  protected async editComment(): Promise<void> {
    // Imported on demand, so that the code of the modal is loaded only when someone edits.
    const { AddonModAssignEditFeedbackModalPage } = await import('../pages/edit-feedback-modal/edit-feedback-modal');
    const plugin = this.plugin();
    // The modal starts from the draft's entry of the same type if there is one, so that opening it
    // a second time builds on the earlier edit and not on the stored comment.
    const edited = await openModal<AddonModAssignFeedbackData>(
      AddonModAssignEditFeedbackModalPage,
      {
        assign: this.assign(),
        submission: this.submission(),
        plugin: this.draft?.edited().find(({ type }) => type === plugin.type) ?? plugin,
        userId: this.userId(),
      },
      plugin.name,
    );
    // Closing from the header gives undefined and leaves the draft as it was. A comment that was
    // emptied still arrives as a record, which is truthy, so deleting the text counts as an edit.
    if (edited) {
      this.draft?.change(edited);
    }
  }
}
