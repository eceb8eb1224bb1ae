import { Injectable } from '@angular/core';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModScormMode, AddonModScormUserData, MODE_BROWSE, MODE_NORMAL, MODE_REVIEW } from '../run-time/contract';
import type { AddonModScormAttempt, AddonModScormAttemptCount, AddonModScormRecord, AddonModScormSco } from './records';
import { AddonModScorm } from './scorm';
import { AddonModScormTocEntry, canLaunch, isFinished, listEntries } from './toc';

/** Which attempt is played, and how. */
export interface AddonModScormPlan {
  attempt: number;
  mode: AddonModScormMode;
  isNew: boolean;
}

const GRADE_METHODS = ['gradescoes', 'gradehighest', 'gradeaverage', 'gradesum'];
const ATTEMPT_METHODS = ['highestattempt', 'averageattempt', 'firstattempt', 'lastattempt'];

/** The rules of attempts, grades and of the ways through a package. */
@Injectable({ providedIn: 'root' })
export class AddonModScormHelperProvider {
  // Ways through the contents

  getScoFromToc(toc: readonly AddonModScormTocEntry[], scoId: number): AddonModScormTocEntry | undefined {
    return toc.find(({ id }) => id === scoId);
  }

  /** The next one that can be opened now. */
  getNextScoFromToc(toc: readonly AddonModScormTocEntry[], scoId: number): AddonModScormTocEntry | undefined {
    const place = toc.findIndex(({ id }) => id === scoId);
    return place < 0 ? undefined : toc.slice(place + 1).find(canLaunch);
  }

  getPreviousScoFromToc(toc: readonly AddonModScormTocEntry[], scoId: number): AddonModScormTocEntry | undefined {
    return toc
      .slice(
        0,
        Math.max(
          0,
          toc.findIndex(({ id }) => id === scoId),
        ),
      )
      .findLast(canLaunch);
  }

  /** Where the learner goes on, or the beginning. */
  getFirstSco(toc: readonly AddonModScormTocEntry[], mode: AddonModScormMode): AddonModScormTocEntry | undefined {
    const scoes = toc.filter(canLaunch);
    return (mode === MODE_NORMAL ? scoes.find(({ status }) => !isFinished(status)) : undefined) ?? scoes[0];
  }

  // Attempts

  /** What the learner must know of a mode, as the key of a text. Nothing when all counts. */
  getModeNote(mode: AddonModScormMode | undefined): string {
    return mode === MODE_BROWSE
      ? 'addon.mod_scorm.browsemode'
      : mode === MODE_REVIEW
        ? 'addon.mod_scorm.reviewmode'
        : '';
  }

  /** How many attempts the learner has left; one that isn't finished counts. */
  getAttemptsLeft(
    { maxattempt }: AddonModScormRecord,
    { last }: AddonModScormAttemptCount,
    incomplete: boolean,
  ): number {
    return maxattempt ? Math.max(0, maxattempt - last) + Number(incomplete && last <= maxattempt) : Infinity;
  }

  /** Whether another attempt can follow the last one: the player begins it by this, and the site gets it by this. */
  mayBegin({ maxattempt, forcenewattempt }: AddonModScormRecord, last: number, incomplete: boolean): boolean {
    return (!maxattempt || last < maxattempt) && (!incomplete || forcenewattempt === 2);
  }

  /**
   * @param incomplete Whether the last attempt isn't finished.
   * @param newAttempt Whether the learner wants to begin anew.
   */
  determineAttemptAndMode(
    scorm: AddonModScormRecord,
    { last }: AddonModScormAttemptCount,
    incomplete: boolean,
    mode: AddonModScormMode,
    newAttempt: boolean,
  ): AddonModScormPlan {
    if (mode === MODE_BROWSE) {
      // Nothing of it is stored, so it neither uses up an attempt nor changes one.
      return { attempt: Math.max(1, last), mode, isNew: false };
    }
    if (!last) {
      return { attempt: 1, mode, isNew: true };
    }
    const isWanted = newAttempt || !!scorm.forcenewattempt;
    if (mode === MODE_NORMAL && isWanted && this.mayBegin(scorm, last, incomplete)) {
      return { attempt: last + 1, mode, isNew: true };
    }
    // What is finished can only be looked at: playing it again would change its result.
    return { attempt: last, mode: incomplete ? mode : MODE_REVIEW, isNew: false };
  }

  // Grades

  /** The grade of one attempt, as the teacher wants it to be made from the scores. */
  getAttemptGrade(
    { grademethod = 1 }: AddonModScormRecord,
    scoes: readonly AddonModScormSco[],
    userData: AddonModScormUserData,
  ): number {
    const entries = listEntries(scoes, userData);
    if (grademethod === 0) {
      return entries.filter(({ status }) => status === 'completed' || status === 'passed').length;
    }
    const scores = entries.flatMap(({ score_raw }) => (score_raw === '' ? [] : Number(score_raw)));
    if (!scores.length) {
      return 0;
    }
    const sum = scores.reduce((total, score) => total + score, 0);
    return grademethod === 1 ? Math.max(...scores) : grademethod === 2 ? sum / scores.length : sum;
  }

  /** The grade that counts, of all attempts; -1 when it can't be calculated. */
  getGrade({ whatgrade = 0 }: AddonModScormRecord, attempts: readonly AddonModScormAttempt[]): number {
    const grades = attempts.map(({ grade }) => grade).filter((grade) => grade >= 0);
    if (!grades.length) {
      return -1;
    }
    switch (whatgrade) {
      case 1:
        return grades.reduce((total, grade) => total + grade, 0) / grades.length;
      case 2:
        return grades[0];
      case 3:
        return grades[grades.length - 1];
      default:
        return Math.max(...grades);
    }
  }

  /** The key of the text that tells how the grade is made. */
  getGradeMethod({ maxattempt, whatgrade = 0, grademethod = 1 }: AddonModScormRecord): string {
    return `addon.mod_scorm.${maxattempt === 1 ? GRADE_METHODS[grademethod] : ATTEMPT_METHODS[whatgrade]}`;
  }

  /** The attempts of the user with their grades. */
  async getAttempts(
    scorm: AddonModScormRecord,
    { online, offline, last }: AddonModScormAttemptCount,
    scoes: readonly AddonModScormSco[],
    given: CoreReadOptions = {},
  ): Promise<{ online: AddonModScormAttempt[]; offline: AddonModScormAttempt[] }> {
    const numbers = Array.from({ length: last }, (_, index) => index + 1);
    const attempts = await Promise.all(
      numbers
        .filter((number) => number <= online || offline.includes(number))
        .map(async (number) => {
          const options = { ...given, cmId: scorm.coursemodule, offline: number > online };
          const grade = await AddonModScorm.instance.getScormUserData(scorm.id, number, options).then(
            (userData) => this.getAttemptGrade(scorm, scoes, userData),
            () => -1,
          );
          return { number, grade };
        }),
    );
    return {
      online: attempts.filter(({ number }) => !offline.includes(number)),
      offline: attempts.filter(({ number }) => offline.includes(number)),
    };
  }
}

export class AddonModScormHelper extends makeSingleton(AddonModScormHelperProvider) {}
