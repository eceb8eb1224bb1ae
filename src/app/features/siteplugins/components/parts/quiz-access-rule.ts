import { Component, ElementRef, computed, input, viewChild } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import type { AddonModQuizQuiz } from '@/features/quiz';
import { CoreDomUtils } from '@/singletons/companions';
import { askedFields } from '../../services/asked-fields';
import { CoreSitePluginsPartComponent } from './part';

/** What a rule that a plugin of the site brings asks before an attempt. */
@Component({
  selector: 'core-site-plugins-quiz-access-rule',
  imports: [CoreSitePluginsPartComponent],
  template: `
    <fieldset #fields (input)="takeOver()" (change)="takeOver()">
      <core-site-plugins-part
        registry="AddonModQuizAccessRuleDelegate"
        [type]="type()"
        [data]="{ quiz: quiz(), form: form() }"
        (created)="takeOver()"
      />
    </fieldset>
  `,
  // The form around it has room at its sides, and so have the texts of plugins.
  styles: 'fieldset { min-width: 0; margin: 0 calc(-1 * var(--core-space-4)); padding: 0; border: 0 }',
})
export class CoreSitePluginsQuizAccessRuleComponent {
  readonly quiz = input.required<AddonModQuizQuiz>();
  readonly form = input.required<FormGroup>();
  /** The name of the rule: "quizaccess_boat". */
  readonly rule = input.required<string>();

  protected readonly type = computed(() => this.rule().replace(/^quizaccess_/, ''));
  private readonly fields = viewChild.required<ElementRef<HTMLFieldSetElement>>('fields');
  private names: readonly string[] = [];

  /** What is entered goes with the answers to the other rules. */
  protected takeOver(): void {
    const form = this.form();
    const values = CoreDomUtils.instance.readForm(this.fields().nativeElement);
    this.names.filter((name) => !(name in values)).forEach((name) => form.removeControl(name));
    this.names = Object.keys(values);
    this.names.forEach((name) => form.setControl(name, new FormControl(values[name])));
    askedFields.set(this.rule(), this.names);
  }
}
