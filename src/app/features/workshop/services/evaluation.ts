import { Signal, linkedSignal, signal } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreTextUtils } from '@/singletons/companions';
import { AddonModWorkshop, AddonModWorkshopSaving } from './workshop';
import { AddonModWorkshopHelper } from './workshop-helper';
import { markEvaluation, markOfChange } from './workshop-marks';
import { AddonModWorkshopOffline } from './workshop-offline';
import type { AddonModWorkshopGradeChoice, AddonModWorkshopWorkshop } from './workshop-records';
import { readAssessment, readSubmission } from './workshop-ws';

/** The computed grade counts. */
const NO_OVERRIDE = -1;

interface Evaluation {
  /** Points; below 0 for the computed grade. */
  grade: number;
  /** HTML, in all its languages. */
  text: string;
  published: boolean;
  weight: number;
}

/** What a teacher decides about a submission or an assessment, while it is edited. */
export class AddonModWorkshopEvaluationForm {
  readonly group = new FormGroup({
    grade: new FormControl(NO_OVERRIDE, { nonNullable: true }),
    text: new FormControl('', { nonNullable: true }),
    published: new FormControl(false, { nonNullable: true }),
    weight: new FormControl(1, { nonNullable: true }),
  });
  readonly evaluationGrades = signal<readonly AddonModWorkshopGradeChoice[]>([]);
  /** There is something to edit. */
  readonly loaded = signal(false);

  private original: Evaluation = this.group.getRawValue();
  /** What the teacher has seen on the site. */
  private basedOn = '';
  /** What was on its way to the site then, or has been saved since. */
  private sentBefore: string[] = [];

  constructor(private readonly kind: 'submission' | 'assessment') {}

  /** Reads what stands there now. What the teacher has typed meanwhile stays. */
  async load(workshop: AddonModWorkshopWorkshop, id: number, given: CoreReadOptions = {}): Promise<void> {
    const options = { readingStrategy: ReadingStrategy.PreferNetwork, ...given, cmId: workshop.coursemodule };
    const { evaluation, basedOn, sentBefore = [] } = await this.read(workshop, id, { ...options, filter: false });
    if (!this.hasChanges()) {
      const choices = AddonModWorkshopHelper.instance.getGradeChoices(this.mostOf(workshop), evaluation.grade);
      this.evaluationGrades.set(choices);
      this.original = evaluation;
      this.group.setValue(evaluation);
      this.basedOn = basedOn;
      this.sentBefore = sentBefore;
    }
    this.loaded.set(true);
  }

  /** @param canOverride Without that right only the rest counts. */
  hasChanges(canOverride = true): boolean {
    const { grade, text, published, weight } = this.group.getRawValue();
    return (
      Number(weight) !== this.original.weight ||
      published !== this.original.published ||
      (canOverride && (grade !== this.original.grade || text !== this.original.text))
    );
  }

  /** Gives whether the site has it; fails when it refuses. */
  async save(workshop: AddonModWorkshopWorkshop, id: number, block: AddonModWorkshopSaving['block']): Promise<boolean> {
    const { grade, text, published, weight } = this.group.getRawValue();
    const { id: workshopId, course, coursemodule: cmId } = workshop;
    const feedback = CoreTextUtils.instance.formatHtmlLines(text);
    const points = grade >= 0 ? String(grade) : '';
    const { basedOn, sentBefore } = this;
    const seen = { cmId, basedOn, sentBefore, maxGrade: this.mostOf(workshop), block };
    const isSent = await (this.kind === 'submission'
      ? AddonModWorkshop.instance.evaluateSubmission(workshopId, id, course, feedback, published, points, seen)
      : AddonModWorkshop.instance.evaluateAssessment(workshopId, id, course, feedback, Number(weight), points, seen));
    this.original = { grade, text, published, weight: Number(weight) };
    const percent = grade >= 0 ? (100 * grade) / seen.maxGrade : null;
    const saved = markEvaluation(feedback, percent, this.kind === 'submission' ? published : Number(weight));
    this.sentBefore = [...sentBefore, saved];
    return isSent;
  }

  private mostOf({ grade, gradinggrade }: AddonModWorkshopWorkshop): number {
    return this.kind === 'submission' ? grade : gradinggrade;
  }

  private async read(
    workshop: AddonModWorkshopWorkshop,
    id: number,
    options: Parameters<typeof readSubmission>[1],
  ): Promise<{ evaluation: Evaluation; basedOn: string; sentBefore?: string[] }> {
    const find = AddonModWorkshopOffline.instance.find.bind(AddonModWorkshopOffline.instance);
    const onSite = await (this.kind === 'submission'
      ? this.readOfSubmission(workshop, id, options)
      : this.readOfAssessment(workshop, id, options));
    const pending =
      this.kind === 'submission'
        ? await find(workshop.id, 'submission-evaluation', id)
        : await find(workshop.id, 'assessment-evaluation', id);
    if (!pending) {
      return onSite;
    }
    const { grade, feedback, ...others } = pending.data;
    return {
      evaluation: {
        ...onSite.evaluation,
        grade: grade === '' ? NO_OVERRIDE : Number(grade),
        text: feedback,
        ...('published' in others ? { published: others.published } : { weight: others.weight }),
      },
      basedOn: pending.refusal === undefined ? others.basedOn : onSite.basedOn,
      sentBefore: [await markOfChange(pending)],
    };
  }

  private async readOfSubmission(
    workshop: AddonModWorkshopWorkshop,
    id: number,
    options: Parameters<typeof readSubmission>[1],
  ): Promise<{ evaluation: Evaluation; basedOn: string }> {
    const { feedbackauthor, gradeover, published } = await readSubmission(id, options);
    return {
      evaluation: {
        grade: pointsOf(gradeover, workshop.grade),
        text: feedbackauthor ?? '',
        published: !!published,
        weight: 1,
      },
      basedOn: markEvaluation(feedbackauthor, gradeover, !!published),
    };
  }

  private async readOfAssessment(
    workshop: AddonModWorkshopWorkshop,
    id: number,
    options: Parameters<typeof readAssessment>[1],
  ): Promise<{ evaluation: Evaluation; basedOn: string }> {
    const { feedbackreviewer, gradinggradeover, weight } = await readAssessment(id, options);
    return {
      evaluation: {
        grade: pointsOf(gradinggradeover, workshop.gradinggrade),
        text: feedbackreviewer ?? '',
        published: false,
        weight: Number(weight),
      },
      basedOn: markEvaluation(feedbackreviewer, gradinggradeover, weight),
    };
  }
}

function pointsOf(percent: number | null | undefined, most: number): number {
  // Sites keep five digits.
  return typeof percent === 'number' ? Number(((percent * most) / 100).toFixed(5)) : NO_OVERRIDE;
}

/**
 * Whether a form is there. The phase may end while somebody writes in it: the site will say so, but what they have written
 * must not vanish from the screen.
 */
export function whileWritten(isAllowed: () => boolean, hasChanges: () => boolean): Signal<boolean> {
  return linkedSignal<boolean, boolean>({
    source: isAllowed,
    computation: (allowed, before) => allowed || (!!before?.value && hasChanges()),
  }).asReadonly();
}
