/*
 * Shows the form for one feedback plugin in a modal and hands what was entered back to whoever
 * opened it. The delegate reads the values from the form element on request, once to look for
 * unsaved changes and once when the user is done. Pressing done closes the modal with those
 * values, while closing from the header passes nothing.
 */
import { Component, ElementRef, inject, input, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { askBeforeLeaving } from '@/services/leave-checks';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { AddonModAssignFeedbackPluginComponent } from '../../components/feedback-plugin/feedback-plugin';
import type {
  AddonModAssignAssign,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
} from '../../services/assign-records';
import { AddonModAssignFeedbackDelegate } from '../../services/feedback-delegate';

/** Edits one part of the feedback. What it closes with goes to the site with the grade. */
@Component({
  selector: 'page-addon-mod-assign-edit-feedback-modal',
  imports: [AddonModAssignFeedbackPluginComponent, CoreModalHeaderComponent, IonButton, IonContent, TranslatePipe],
  template: `
    <ion-header [modalTitle]="plugin()?.name ?? ''" (close)="closeModal()" />
    <ion-content>
      @if (userId() && plugin(); as plugin) {
        <form #form name="addon-mod_assign-edit-feedback-form" (submit)="done($event)">
          <addon-mod-assign-feedback-plugin
            [assign]="assign()"
            [submission]="submission()"
            [plugin]="plugin"
            [userId]="userId()"
            [edit]="true"
          />
          <div class="core-actions">
            <ion-button (click)="done($event)">{{ 'core.done' | translate }}</ion-button>
          </div>
        </form>
      }
    </ion-content>
  `,
})
export class AddonModAssignEditFeedbackModalPage {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly submission = input<AddonModAssignSubmission>();
  /**
   * The form is drawn only when both this and userId are set. Without it there is nothing to read,
   * so nothing counts as changed.
   */
  readonly plugin = input<AddonModAssignPlugin>();
  readonly userId = input<number>();

  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('form');
  private readonly delegate = inject(AddonModAssignFeedbackDelegate);
  /**
   * Set in done before the modal is dismissed, so that the leave check doesn't ask about values
   * that are just being handed over.
   */
  private isDone = false;

  constructor() {
    askBeforeLeaving({
      hasChanges: () => !this.isDone && this.hasChanges(),
      discard: () =>
        CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), CoreSites.instance.getCurrentSiteId()),
    });
  }

  protected done(event: Event): void {
    // Keeps the browser from submitting the form itself, which would load a new page.
    event.preventDefault();
    event.stopPropagation();
    const feedback = this.read();
    this.isDone = true;
    CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, CoreSites.instance.getCurrentSiteId());
    void ModalController.instance.dismiss(feedback);
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }

  /**
   * Gives an empty record when the plugin or the form is absent.
   */
  private read(): Record<string, string> {
    const [plugin, form] = [this.plugin(), this.formElement()?.nativeElement];
    return plugin && form ? this.delegate.readForm(plugin, form) : {};
  }

  /**
   * Compares only the names the form gives. With 'a' stored and 'b' entered under the same name it
   * is true. A name without a stored value counts as changed, even when its text is empty.
   */
  private hasChanges(): boolean {
    const plugin = this.plugin();
    const before = plugin ? this.delegate.getData([plugin]) : {};
    return Object.entries(this.read()).some(([name, value]) => value !== before[name]);
  }
}
