import { Signal, linkedSignal, signal, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { FormControl, FormGroup } from '@angular/forms';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreUnsavedFields } from '@/services/unsaved/unsaved-fields';
import { CoreTextUtils } from '@/singletons/companions';
import { AddonModWorkshop, AddonModWorkshopSaving } from './workshop';
import { AddonModWorkshopHelper } from './workshop-helper';
import { AddonModWorkshopVersion } from './version';
import { markEvaluation } from './workshop-marks';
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

  /** What the teacher has seen on the site. */
  readonly version = signal(new AddonModWorkshopVersion());

  private readonly saved = signal<Evaluation>(this.group.getRawValue());
  private readonly entered = toSignal(this.group.valueChanges, { initialValue: {} });
  /** What is decided; the text has a draft of its own. */
  readonly unsaved = new CoreUnsavedFields(
    () => `AddonModWorkshop:${this.kind}:${this.id}`,
    () => {
      this.entered();
      const [decided, original] = [decisionsOf(this.group.getRawValue()), decisionsOf(this.saved())];
      return isSame(decided, original) ? undefined : { decided, original };
    },
  );
  private id = 0;

  /** A field of the page: it needs the injection context. */
  constructor(readonly kind: 'submission' | 'assessment') {}

  /** Reads what stands there now. What the teacher has typed meanwhile stays. */
  async load(workshop: AddonModWorkshopWorkshop, id: number, given: CoreReadOptions = {}): Promise<void> {
    const options = { readingStrategy: ReadingStrategy.PreferNetwork, ...given, cmId: workshop.coursemodule };
    const { evaluation, version } = await this.read(workshop, id, { ...options, filter: false });
    if (!this.hasChanges()) {
      const choices = AddonModWorkshopHelper.instance.getGradeChoices(this.mostOf(workshop), evaluation.grade);
      this.evaluationGrades.set(choices);
      this.saved.set(evaluation);
      this.group.setValue(evaluation);
      this.version.set(version);
    }
    if (!this.id) {
      this.id = id;
      const unsaved = await this.unsaved.restore();
      // Over what somebody else has decided since, the teacher decides anew.
      if (unsaved && isSame(unsaved.original, decisionsOf(evaluation))) {
        this.group.patchValue(unsaved.decided);
      }
    }
    this.loaded.set(true);
  }

  /** @param canOverride Without that right only the rest counts. */
  hasChanges(canOverride = true): boolean {
    const { grade, text, published, weight } = this.group.getRawValue();
    const saved = untracked(this.saved);
    return (
      Number(weight) !== saved.weight ||
      published !== saved.published ||
      (canOverride && (grade !== saved.grade || text !== saved.text))
    );
  }

  /** Gives whether the site has it; fails when it refuses. */
  async save(workshop: AddonModWorkshopWorkshop, id: number, block: AddonModWorkshopSaving['block']): Promise<boolean> {
    const { grade, text, published, weight } = this.group.getRawValue();
    const { id: workshopId, course, coursemodule: cmId } = workshop;
    const feedback = CoreTextUtils.instance.formatHtmlLines(text);
    const points = grade >= 0 ? String(grade) : '';
    const more = { cmId, maxGrade: this.mostOf(workshop), version: this.version(), block };
    const isSent = await (this.kind === 'submission'
      ? AddonModWorkshop.instance.evaluateSubmission(workshopId, id, course, feedback, published, points, more)
      : AddonModWorkshop.instance.evaluateAssessment(workshopId, id, course, feedback, Number(weight), points, more));
    this.saved.set({ grade, text, published, weight: Number(weight) });
    // The page may stay, for the other form on it.
    void this.unsaved.resume();
    return isSent;
  }

  /** The teacher has given it up. */
  discard(): void {
    this.unsaved.end();
  }

  private mostOf({ grade, gradinggrade }: AddonModWorkshopWorkshop): number {
    return this.kind === 'submission' ? grade : gradinggrade;
  }

  private async read(
    workshop: AddonModWorkshopWorkshop,
    id: number,
    options: Parameters<typeof readSubmission>[1],
  ): Promise<{ evaluation: Evaluation; version: AddonModWorkshopVersion }> {
    const find = AddonModWorkshopOffline.instance.find.bind(AddonModWorkshopOffline.instance);
    const { evaluation, mark } = await (this.kind === 'submission'
      ? this.readOfSubmission(workshop, id, options)
      : this.readOfAssessment(workshop, id, options));
    const pending =
      this.kind === 'submission'
        ? await find(workshop.id, 'submission-evaluation', id)
        : await find(workshop.id, 'assessment-evaluation', id);
    const version = await AddonModWorkshopVersion.read(mark, pending);
    if (!pending) {
      return { evaluation, version };
    }
    const { grade, feedback, ...others } = pending.data;
    return {
      evaluation: {
        ...evaluation,
        grade: grade === '' ? NO_OVERRIDE : Number(grade),
        text: feedback,
        ...('published' in others ? { published: others.published } : { weight: others.weight }),
      },
      version,
    };
  }

  private async readOfSubmission(
    workshop: AddonModWorkshopWorkshop,
    id: number,
    options: Parameters<typeof readSubmission>[1],
  ): Promise<{ evaluation: Evaluation; mark: string }> {
    const { feedbackauthor, gradeover, published } = await readSubmission(id, options);
    return {
      evaluation: {
        grade: pointsOf(gradeover, workshop.grade),
        text: feedbackauthor ?? '',
        published: !!published,
        weight: 1,
      },
      mark: markEvaluation(feedbackauthor, gradeover, !!published),
    };
  }

  private async readOfAssessment(
    workshop: AddonModWorkshopWorkshop,
    id: number,
    options: Parameters<typeof readAssessment>[1],
  ): Promise<{ evaluation: Evaluation; mark: string }> {
    const { feedbackreviewer, gradinggradeover, weight } = await readAssessment(id, options);
    return {
      evaluation: {
        grade: pointsOf(gradinggradeover, workshop.gradinggrade),
        text: feedbackreviewer ?? '',
        published: false,
        weight: Number(weight),
      },
      mark: markEvaluation(feedbackreviewer, gradinggradeover, weight),
    };
  }
}

type Decisions = Pick<Evaluation, 'grade' | 'published' | 'weight'>;

function decisionsOf({ grade, published, weight }: Evaluation): Decisions {
  return { grade, published, weight: Number(weight) };
}

function isSame(one: Decisions, other: Decisions): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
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
