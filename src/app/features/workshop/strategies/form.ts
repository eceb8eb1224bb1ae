import { Directive, computed, input } from '@angular/core';
import type {
  AddonModWorkshopAnswer,
  AddonModWorkshopAssessment,
  AddonModWorkshopDimension,
  AddonModWorkshopForm,
} from '../services/workshop-records';

/** What every form of questions is given, those of plugins too. */
@Directive()
export abstract class AddonModWorkshopStrategyForm {
  readonly assessment = input.required<AddonModWorkshopAssessment & { form: AddonModWorkshopForm }>();
  /** The answers by question. What the user enters goes straight into these records. */
  readonly selectedValues = input.required<AddonModWorkshopAnswer[]>();
  /** What is wrong, by "grade_0" and the like. */
  readonly fieldErrors = input<Readonly<Record<string, string>>>({});
  readonly edit = input(false);
  readonly moduleId = input.required<number>();
  readonly courseId = input.required<number>();

  protected readonly dimensions = computed((): readonly AddonModWorkshopDimension[] => {
    const { fields, dimenssionscount } = this.assessment().form;
    return fields.slice(0, dimenssionscount);
  });
}
