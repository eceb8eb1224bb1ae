/*
 * Holds an assessment while it is written or read: answers, weight, feedback and files, with a
 * copy of how they stood when opened or last saved. An editor comes only from open(), which reads
 * assessment, form and waiting change together and prefers what waits. Input goes straight into
 * the answer records and the file list, so hasChanges() compares texts and copies instead of
 * relying on signals. check() marks what is missing, but save() doesn't call it, so that is up to
 * the caller. Both report through showErrors(), which notes the value at each error so that
 * forgetErrors() can drop it once that value changes.
 */
import { WritableSignal, signal } from '@angular/core';
import { FormControl } from '@angular/forms';
import { CoreFileUploader, CoreFileUploaderFile } from '@/services/file-uploader';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { markFiles } from '@/services/sync/content-marks';
import { replacePluginfileUrls, restorePluginfileUrls } from '@/services/utils/text/plugin-files';
import { Translate } from '@/singletons/platform';
import { commentToHtml, commentToText, describeAnswers, readAnswers, writeAnswers } from './assessment-form';
import type { AddonWorkshopAssessmentStrategyHandler } from './strategy-delegate';
import { AddonModWorkshopVersion } from './version';
import { AddonModWorkshop, AddonModWorkshopSaving } from './workshop';
import { AddonModWorkshopHelper } from './workshop-helper';
import { markAssessmentOnSite } from './workshop-marks';
import { AddonModWorkshopAssessmentChange, AddonModWorkshopOffline } from './workshop-offline';
import type {
  AddonModWorkshopAnswer,
  AddonModWorkshopAssessment,
  AddonModWorkshopForm,
  AddonModWorkshopWorkshop,
} from './workshop-records';
import { AddonModWorkshopSync } from './workshop-sync';

/**
 * Compared with overallfeedbackmode: 0 means no feedback, 1 that it may be given, and 2 that it
 * must be.
 */
const REQUIRED = 2;

/** An assessment while its reviewer writes it, or as it is read. */
export class AddonModWorkshopAssessmentEditor {
  readonly feedback = new FormControl('', { nonNullable: true });
  readonly weight = signal(1);
  /** What is wrong, by "grade_0" and the like. */
  readonly errors = signal<Readonly<Record<string, string>>>({});

  /**
   * Notifies only when writeAnswers() replaces the whole list. Input changes the records inside
   * it, which the signal doesn't notice.
   */
  private readonly given: WritableSignal<AddonModWorkshopAnswer[]>;
  private original = '';
  private originalFiles: readonly CoreFileUploaderFile[] = [];
  /** What stood at each error when it was found. */
  private wrong: Readonly<Record<string, unknown>> = {};

  private constructor(
    private readonly workshop: AddonModWorkshopWorkshop,
    private readonly handler: AddonWorkshopAssessmentStrategyHandler | undefined,
    readonly assessment: AddonModWorkshopAssessment & { form: AddonModWorkshopForm },
    answers: AddonModWorkshopAnswer[],
    /** The user changes it in place. */
    readonly files: CoreFileUploaderFile[],
    private readonly keptFiles: readonly string[],
    readonly version: AddonModWorkshopVersion,
  ) {
    this.given = signal(answers);
    this.feedback.setValue(assessment.feedbackauthor ?? '');
    this.weight.set(Number(assessment.weight));
    // Has to come last, or the values set above would count as changes by the user.
    this.markSaved();
  }

  /** As the site has it, or as it waits on the device. */
  static async open(
    workshop: AddonModWorkshopWorkshop,
    assessmentId: number,
    handler: AddonWorkshopAssessmentStrategyHandler | undefined,
    edit: boolean,
  ): Promise<AddonModWorkshopAssessmentEditor> {
    // Who edits gets the unfiltered text, because it is sent back on saving, and filtered output
    // would then replace the source.
    const options = edit ? { filter: false, readingStrategy: ReadingStrategy.PreferNetwork } : {};
    const [assessment, { form, answers, site }, pending] = await Promise.all([
      AddonModWorkshop.instance.getAssessment(workshop, assessmentId, options),
      AddonModWorkshop.instance.getAssessmentForm(workshop, assessmentId, options),
      AddonModWorkshopOffline.instance.find(workshop.id, 'assessment', assessmentId),
    ]);
    const shown = AddonModWorkshopHelper.instance.applyToAssessment(workshop, assessment, pending ? [pending] : []);
    // Belongs to what the site has, so it is made from the assessment as read, not from the one
    // with the waiting change applied.
    const onSite = await markAssessmentOnSite(site, assessment);
    // What the site refused is there for who can still change it, not for who reads what the site has.
    const waiting = pending && (edit || pending.refusal === undefined) ? pending : undefined;
    // Waiting answers are kept as an object, but readAnswers() takes a list: { a: '1' } becomes [{
    // name: 'a', value: '1' }].
    const written = waiting
      ? readAnswers({
          current: Object.entries(waiting.data.answers).map(([name, value]) => ({ name, value })),
          dimenssionscount: form.dimenssionscount,
        })
      : answers;
    // A waiting change without a filesId didn't touch the files, so those of the site stand.
    const files = waiting?.filesId
      ? await AddonModWorkshopOffline.instance.getFiles(waiting)
      : assessment.feedbackattachmentfiles;
    // The fields after "shown" override it. A waiting weight of 0 is kept, while an undefined one,
    // from a reviewer who doesn't decide it, falls back to that of the site. The editor gets its
    // own copy of the files, so that changing them leaves the assessment record alone.
    return new AddonModWorkshopAssessmentEditor(
      workshop,
      handler,
      {
        ...shown,
        form,
        feedbackauthor: waiting
          ? replacePluginfileUrls(waiting.data.feedback ?? '', assessment.feedbackcontentfiles)
          : assessment.feedbackauthor,
        feedbackattachmentfiles: files,
        weight: waiting?.data.weight ?? assessment.weight,
      },
      edit ? written.map((answer) => prepareAnswer(answer, handler?.parts)) : written,
      [...files],
      await markFiles(assessment.feedbackattachmentfiles),
      await AddonModWorkshopVersion.read(onSite, waiting),
    );
  }

  /** By question. What the user enters goes straight into these records. */
  get answers(): AddonModWorkshopAnswer[] {
    return this.given();
  }

  /** The site has it already, or it waits on the device. */
  get isAssessed(): boolean {
    return AddonModWorkshopHelper.instance.showGrade(this.assessment.grade) || !!this.assessment.offline;
  }

  /** All but the feedback, for a draft. */
  answersAsText(): string {
    return JSON.stringify([this.answers, this.weight()]);
  }

  writeAnswers(text: string): void {
    // Takes only what answersAsText() gave. The saved state isn't touched, so a draft that differs
    // from it counts as a change.
    const [answers, weight] = JSON.parse(text) as [AddonModWorkshopAnswer[], number];
    this.given.set(answers);
    this.weight.set(weight);
  }

  hasChanges(): boolean {
    // Files are compared apart from the rest, as they aren't part of state().
    return (
      this.state() !== this.original || CoreFileUploader.instance.areFileListDifferent(this.files, this.originalFiles)
    );
  }

  /** Says at each question what is missing. Gives whether nothing is. */
  check(): boolean {
    // Only the first part of a strategy has to be filled in. Without a handler nothing is asked
    // for here.
    const [needed] = this.handler?.parts ?? [];
    const missing = this.answers.flatMap((answer, index) => {
      const value = needed ? answer[needed] : true;
      // Blank text is missing, but a number 0 is an answer. With "grade" as the needed part, an
      // empty second answer gives the error "grade_1".
      const isGiven = typeof value === 'string' ? !!value.trim() : value !== undefined;
      return isGiven || !this.isAsked(index, needed) ? [] : [`${needed}_${index}`];
    });
    if (this.isFeedbackRequired && !AddonModWorkshopHelper.instance.hasText(this.feedback.value)) {
      missing.push('feedbackauthor');
    }
    const message: string = Translate.instance.instant('addon.mod_workshop.answermissing');
    // Called with an empty list too, which clears the errors of an earlier check.
    this.showErrors(missing.map((name) => [name, message]));
    return !missing.length;
  }

  /** What the user has changed since may be right now. */
  forgetErrors(): void {
    const errors = Object.entries(this.errors());
    // An error found at an undefined grade goes as soon as a grade is chosen, and stays while
    // nothing is.
    const left = errors.filter(([name]) => this.valueOf(name) === this.wrong[name]);
    // Each set() with a new object would notify whoever reads the errors, so it is left out when
    // none has gone.
    if (left.length < errors.length) {
      this.errors.set(Object.fromEntries(left));
    }
  }

  /** Gives whether the site has it. Fails when it refuses, and then says at the questions what it didn't like. */
  async save(decidesWeight: boolean, block: AddonModWorkshopSaving['block']): Promise<boolean> {
    const { id, course, coursemodule } = this.workshop;
    // Makes copies, so that the user's records keep the plain text while the HTML is sent.
    const answers = this.answers.map((answer) =>
      'peercomment' in answer ? { ...answer, peercomment: commentToHtml(answer.peercomment ?? '') } : answer,
    );
    // Turns back the file addresses that open() had replaced for display.
    const feedback = this.hasFeedback
      ? restorePluginfileUrls(this.feedback.value, this.assessment.feedbackcontentfiles)
      : undefined;
    const hasOtherFiles = CoreFileUploader.instance.areFileListDifferent(this.files, this.originalFiles);
    try {
      const isSent = await this.version.save<AddonModWorkshopAssessmentChange>(
        id,
        {
          kind: 'assessment',
          courseId: course,
          cmId: coursemodule,
          assessmentId: this.assessment.id,
          answers: writeAnswers(answers),
          feedback,
          weight: decidesWeight ? this.weight() : undefined,
          keptFiles: this.keptFiles,
        },
        {
          written: [...describeAnswers(this.assessment.form, answers), feedback ?? ''],
          files: hasOtherFiles ? this.files : undefined,
          block,
        },
      );
      // Also done when the change only waits on the device: the input is kept, so leaving needs no
      // question.
      this.markSaved();
      return isSent;
    } catch (error) {
      const refused = AddonModWorkshopSync.instance.takeRefusedAnswers(this.assessment.id);
      // Brings the names from the site into the form that valueOf() reads: "grade__idx_0" becomes
      // "grade_0", and "feedbackauthor_editor" becomes "feedbackauthor".
      this.showErrors(
        Object.entries(refused).map(([name, message]) => [name.replace('__idx', '').replace(/_editor$/, ''), message]),
      );
      // Passed on after marking the questions, so that the caller doesn't take the assessment for
      // saved.
      throw error;
    }
  }

  /** Whether reviewers say something to the author beside the answers. */
  get hasFeedback(): boolean {
    return Number(this.workshop.overallfeedbackmode) > 0;
  }

  get isFeedbackRequired(): boolean {
    return Number(this.workshop.overallfeedbackmode) === REQUIRED;
  }

  /** An aspect without choices can't get a grade. */
  private isAsked(index: number, part: string | undefined): boolean {
    // The index is the same for answers and form fields, so both lists have to keep their order.
    return this.workshop.strategy !== 'accumulative' || part !== 'grade' || !!this.assessment.form.fields[index].grades;
  }

  private showErrors(errors: readonly [string, string][]): void {
    this.errors.set(Object.fromEntries(errors));
    // Kept in step with the errors, for forgetErrors() to compare with later.
    this.wrong = Object.fromEntries(errors.map(([name]) => [name, this.valueOf(name)]));
  }

  /** @param name As that of an error. */
  private valueOf(name: string): unknown {
    // "grade_12" gives the part "grade" of the answer at index 12. A name without a number at its
    // end, like "feedbackauthor", stands for the feedback.
    const [, part, index] = /^(.+)_(\d+)$/.exec(name) ?? [];
    return part ? this.answers[Number(index)]?.[part] : this.feedback.value;
  }

  private markSaved(): void {
    this.original = this.state();
    // A copy, because the user changes the list itself and the two would never differ.
    this.originalFiles = [...this.files];
  }

  private state(): string {
    // JSON leaves out undefined parts, so { grade: undefined } and {} count as the same.
    return JSON.stringify([this.answersAsText(), this.feedback.value]);
  }
}

/** With room for all parts, so that what is empty is sent too. */
function prepareAnswer(answer: AddonModWorkshopAnswer, parts: readonly string[] = []): AddonModWorkshopAnswer {
  // The order of the spreads matters: empty parts first, then the values given, then the comment
  // as plain text. With the parts "grade" and "peercomment", { grade: '3' } keeps its grade and
  // gains a peercomment, which save() then finds and turns into HTML.
  const isCommented = 'peercomment' in answer || parts.includes('peercomment');
  return {
    ...Object.fromEntries(parts.map((part) => [part, undefined])),
    ...answer,
    ...(isCommented && { peercomment: commentToText(answer.peercomment ?? '') }),
  };
}
