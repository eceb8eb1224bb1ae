/*
 * Builds one form out of sections that the access rules of a quiz contribute, and hands its values
 * to whoever opened the modal. On init a component is looked up for each named rule, and the
 * template gets the sections once all lookups have ended. The sections share a single form group,
 * so sending needs to read only that one. Both ways out report to the form events before the modal
 * is dismissed.
 */
import { Component, ElementRef, OnInit, Type, inject, input, signal, viewChild } from '@angular/core';
import { FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreDomUtils, CoreSites } from '@/singletons/companions';
import { ModalController } from '@/singletons/platform';
import { AddonModQuizAccessRuleDelegate } from '../../services/access-rule-delegate';
import type { AddonModQuizQuiz } from '../../services/quiz-records';

interface AccessRuleData {
  /**
   * Undefined when the rule has no component or when it couldn't be loaded.
   */
  component?: Type<unknown>;
  data: { quiz: AddonModQuizQuiz; form: FormGroup; rule: string };
}

/** Asks for what the rules of a quiz need before an attempt. Closes with the values, or with nothing. */
@Component({
  selector: 'page-addon-mod-quiz-preflight-modal',
  imports: [
    CoreDynamicComponent,
    CoreLoadingComponent,
    CoreModalHeaderComponent,
    IonButton,
    IonContent,
    IonIcon,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './preflight.html',
  styleUrl: './preflight.css',
})
export class AddonModQuizPreflightModalPage implements OnInit {
  /** The key of the title, which is also what the button says. */
  readonly title = input.required<string>();
  readonly quiz = input.required<AddonModQuizQuiz>();
  /** The names of the rules that ask. */
  readonly rules = input.required<readonly string[]>();

  /**
   * Starts without controls. Each section receives this same group, and the controls added to it
   * end up in the values that are sent.
   */
  protected readonly preflightForm = new FormGroup({});
  protected readonly accessRulesData = signal<AccessRuleData[]>([]);
  protected readonly loaded = signal(false);

  private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('preflightFormEl');
  private readonly accessRules = inject(AddonModQuizAccessRuleDelegate);

  /**
   * Required inputs can't be read in the constructor yet; here the rules and the quiz are set.
   */
  ngOnInit(): void {
    void this.showRules();
  }

  protected sendData(event: Event): void {
    // Keeps the browser from submitting the form itself, which would reload the app.
    event.preventDefault();
    const siteId = CoreSites.instance.getCurrentSiteId();
    CoreDomUtils.instance.triggerFormSubmittedEvent(this.formElement(), false, siteId);
    void ModalController.instance.dismiss({ ...this.preflightForm.value });
  }

  protected closeModal(): void {
    CoreDomUtils.instance.triggerFormCancelledEvent(this.formElement(), CoreSites.instance.getCurrentSiteId());
    // Dismissed without data, which is how the opener tells cancelling from a sent form, even an
    // empty one.
    void ModalController.instance.dismiss();
  }

  private async showRules(): Promise<void> {
    const sections = this.rules().map(async (rule): Promise<AccessRuleData> => {
      // Caught for each rule separately: one failed lookup would otherwise reject Promise.all, and
      // the form would never be shown as loaded.
      const component = await this.accessRules.getPreflightComponent(rule).catch(() => undefined);
      return { component, data: { quiz: this.quiz(), form: this.preflightForm, rule } };
    });
    // The sections keep the order of the rules, whichever lookup ends first.
    this.accessRulesData.set(await Promise.all(sections));
    this.loaded.set(true);
  }
}
