import { signal } from '@angular/core';
import { translatedError } from '@/classes/translated-error';
import type { CoreGradesActivityItem, CoreGradesActivitySettings } from '@/features/grades';
import type { CoreMenuItem } from '@/services/utils/utils/lists';
import { formatFloat, unformatFloat } from '@/services/utils/utils/values';
import type { AddonModAssignAssign, AddonModAssignFeedback } from './assign-records';

export interface AddonModAssignOutcome {
  name: string;
  /** Its item in the gradebook; without one it can't be chosen here. */
  itemNumber?: number;
  options: CoreMenuItem[];
  /** The gradebook doesn't take another one. */
  disabled: boolean;
}

/** What stands in the form. */
export interface AddonModAssignEnteredGrade {
  grade: string | number;
  chosen: readonly number[];
  applyToAll: boolean;
  addAttempt: boolean;
}

/** What a teacher decides about one person's work. It lives as long as the view, whether its tab was opened or not. */
export class AddonModAssignGradeForm {
  readonly method: string;
  readonly maxGrade: number;
  readonly scale?: CoreMenuItem[];
  readonly outcomes: AddonModAssignOutcome[];
  /** The gradebook doesn't take another grade. */
  readonly disabled: boolean;
  /** Points, or the place in the scale; null: none. */
  readonly gradebookGrade: number | null;

  /** What is typed, or the value of the chosen word of the scale. */
  readonly grade = signal<string | number>('');
  /** The chosen values of the outcomes, in their order. */
  readonly chosen = signal<readonly number[]>([]);
  readonly applyToAll = signal(true);
  readonly addAttempt = signal(false);

  private saved = '';
  private savedOutcomes: readonly number[] = [];

  constructor(
    private readonly assign: AddonModAssignAssign,
    settings: CoreGradesActivitySettings,
    gradebook: readonly CoreGradesActivityItem[],
    feedback: AddonModAssignFeedback | undefined,
  ) {
    this.method = settings.method;
    this.maxGrade = settings.maxGrade;
    this.scale = settings.scale;
    const own = gradebook.find(({ itemnumber }) => itemnumber === 0);
    this.disabled = isLocked(own);
    this.gradebookGrade = own?.graderaw ?? null;
    const items = settings.outcomes.map(({ id }) =>
      gradebook.find(({ itemnumber, outcomeid }) => itemnumber && outcomeid === id),
    );
    this.outcomes = settings.outcomes.map(({ name, options }, index) => ({
      name,
      options,
      itemNumber: items[index]?.itemnumber ?? undefined,
      disabled: isLocked(items[index]),
    }));

    this.chosen.set(items.map((item) => Number(item?.graderaw ?? 0)));
    this.showGrade(feedback?.grade?.grade ?? '');
    this.markSaved();
  }

  /** Shows what the teacher decided before, without a network. */
  restore(form: Record<string, string>, userId: number): void {
    this.showGrade(form['grade']);
    this.chosen.update((chosen) =>
      chosen.map((value, index) => Number(form[outcomeField(this.outcomes[index].itemNumber, userId)] ?? value)),
    );
    this.applyToAll.set(form['applytoall'] === '1');
    this.addAttempt.set(form['addattempt'] === '1');
    this.markSaved();
  }

  entered(): AddonModAssignEnteredGrade {
    return {
      grade: this.grade(),
      chosen: this.chosen(),
      applyToAll: this.applyToAll(),
      addAttempt: this.addAttempt(),
    };
  }

  /** Goes on with what was entered in a form before this one. */
  takeOver({ grade, chosen, applyToAll, addAttempt }: AddonModAssignEnteredGrade): void {
    this.grade.set(grade);
    this.chosen.update((own) => own.map((value, index) => chosen[index] ?? value));
    this.applyToAll.set(applyToAll);
    this.addAttempt.set(addAttempt);
  }

  chooseOutcome(index: number, value: number): void {
    this.chosen.update((chosen) => chosen.with(index, value));
  }

  /** What stands in the form is what is stored. */
  markSaved(): void {
    this.saved = this.state();
    this.savedOutcomes = this.chosen();
  }

  hasChanges(): boolean {
    return this.state() !== this.saved;
  }

  /** The items in the gradebook of the outcomes that were chosen anew. */
  changedOutcomes(): number[] {
    return this.outcomes.flatMap(({ itemNumber }, index) =>
      itemNumber !== undefined && this.chosen()[index] !== this.savedOutcomes[index] ? itemNumber : [],
    );
  }

  /** The fields of the site's form. Fails when the grade isn't one. */
  read(userId: number): Record<string, string> {
    const outcomes = this.outcomes.flatMap((outcome, index) =>
      outcome.itemNumber === undefined
        ? []
        : [[outcomeField(outcome.itemNumber, userId), String(this.chosen()[index])]],
    );
    return {
      grade: this.readGrade(),
      addattempt: this.addAttempt() ? '1' : '0',
      applytoall: this.assign.teamsubmission && this.applyToAll() ? '1' : '0',
      ...Object.fromEntries(outcomes),
    };
  }

  private readGrade(): string {
    if (this.scale) {
      return String(this.grade() || -1);
    }
    const points = unformatFloat(this.grade(), true);
    if (points === '') {
      return '';
    }
    if (points === false || points < 0 || points > this.maxGrade) {
      throw translatedError('addon.mod_assign.invalidgrade', { $a: formatFloat(this.maxGrade) });
    }
    return String(points);
  }

  /** @param grade As the site sends it: "84.50000", "-1.00000" for none. */
  private showGrade(grade: string): void {
    const value = grade === '' || Number(grade) < 0 ? undefined : Number(grade);
    this.grade.set(this.scale ? (value ?? -1) : formatFloat(value));
  }

  private state(): string {
    return JSON.stringify({ ...this.entered(), grade: String(this.grade()).trim() });
  }
}

export function outcomeField(itemNumber: number | undefined, userId: number): string {
  return `outcome_${itemNumber}[${userId}]`;
}

function isLocked(item: CoreGradesActivityItem | undefined): boolean {
  return !!item?.gradeislocked || !!item?.gradeisoverridden;
}
