/*
 * Holds the fields with which a teacher judges a submission or an assessment, and answers the page
 * when it asks for changes, discards or saves. The values live in the form model that comes in as
 * an input; this component adds the texts for its kind, the draft key and the form element that
 * the cancel and submit events need. Saving asks hasChanges first, then hands the model what the
 * sync block makes of the form, and announces the outcome as an event.
 */
import { Component, ElementRef, computed, input, viewChild } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import type { CoreSyncPageBlock } from '@/services/sync/page-block';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import type { AddonModWorkshopEvaluationForm } from '../../services/evaluation';
import { WEIGHTS } from '../../services/workshop-helper';
import type {
  AddonModWorkshopAccess,
  AddonModWorkshopGrade,
  AddonModWorkshopWorkshop,
} from '../../services/workshop-records';
import type { AddonModWorkshopOpenForm } from '../form';
import { AddonModWorkshopOtherVersionComponent } from '../other-version/other-version';

/** The keys of what stands above the fields, and where the editor keeps its draft. */
const TEXTS = {
  submission: {
    heading: 'feedbackauthor',
    calculated: 'gradecalculated',
    over: 'gradeover',
    text: 'feedbackauthor',
    draft: 'id',
  },
  assessment: {
    heading: 'assessmentsettings',
    calculated: 'gradinggradecalculated',
    over: 'gradinggradeover',
    text: 'feedbackreviewer',
    draft: 'asid',
  },
} as const;

/** What a teacher decides about a submission or an assessment. */
@Component({
  selector: 'addon-mod-workshop-evaluation',
  imports: [
    AddonModWorkshopOtherVersionComponent,
    CoreMarkRequiredComponent,
    CoreRichTextEditorComponent,
    IonCard,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonSelect,
    IonSelectOption,
    IonToggle,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './evaluation.html',
})
export class AddonModWorkshopEvaluationComponent implements AddonModWorkshopOpenForm {
  readonly form = input.required<AddonModWorkshopEvaluationForm>();
  readonly workshop = input.required<AddonModWorkshopWorkshop>();
  readonly access = input.required<AddonModWorkshopAccess>();
  /** The number of the submission or the assessment. */
  readonly itemId = input.required<number>();
  readonly calculated = input<AddonModWorkshopGrade>();

  protected readonly weights = WEIGHTS;
  protected readonly texts = computed(() => TEXTS[this.form().kind]);
  /**
   * The kind picks the name of the parameter: number 7 gives { id: 7 } for a submission and {
   * asid: 7 } for an assessment, so the two drafts differ even with equal numbers.
   */
  protected readonly draftParams = computed(() => ({ [this.texts().draft]: this.itemId() }));
  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('element');
  /**
   * Read once at creation, so the events name the site on which the form was opened, even if
   * another becomes current later.
   */
  private readonly siteId = CoreSites.instance.getCurrentSiteId();

  hasChanges(): boolean {
    // The right to override grades takes part in the answer and is passed in at every call; a
    // missing flag counts as no right.
    return this.form().hasChanges(!!this.access().canoverridegrades);
  }

  discard(): void {
    CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), this.siteId);
    this.form().discard();
  }

  async save(block: CoreSyncPageBlock): Promise<boolean> {
    if (this.hasChanges()) {
      const form = block.formIn(this.formElement(), this.form().unsaved);
      // If this rejects, the submitted event below is not triggered and the failure goes on to the
      // caller.
      const isSent = await this.form().save(this.workshop(), this.itemId(), form);
      CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
    }
    // Also reached when nothing had changed or isSent is false. No outcome here means "something
    // is missing", so the result is true or a rejection.
    return true;
  }
}
