/*
 * Opens a lesson, asking for its password for as long as openLesson yields nothing. Each round
 * tries to open the lesson before it prompts, so a lesson that opens straight away shows no
 * dialog.
 */
import { CoreCanceledError } from '@/classes/errors';
import { translatedError } from '@/classes/translated-error';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreDomUtils } from '@/singletons/companions';
import { openModal } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import { AddonModLesson } from './lesson';
import type { AddonModLessonLesson } from './lesson-records';

/** All of a lesson's record. Asks for its password until it is right; fails when the user gives up. */
export async function openLessonOrAsk(
  lesson: AddonModLessonLesson,
  options: CoreReadOptions = {},
): Promise<AddonModLessonLesson> {
  for (;;) {
    const open = await AddonModLesson.instance.openLesson(lesson, options);
    if (open) {
      return open;
    }
    const { AddonModLessonPasswordModalPage } = await import('../components/password-modal/password-modal');
    const label: string = Translate.instance.instant('core.login.password');
    const password = await openModal<string>(AddonModLessonPasswordModalPage, {}, label);
    // Undefined alone counts as giving up; an empty string is tried like any other password.
    if (password === undefined) {
      throw new CoreCanceledError();
    }
    // An accepted password returns nothing by itself: the loop goes round, and openLesson is asked
    // for the record again.
    if (!(await AddonModLesson.instance.tryPassword(lesson, password, options.siteId))) {
      const alert = await CoreDomUtils.instance.showErrorModal(translatedError('addon.mod_lesson.wrongpassword'));
      await alert?.onDidDismiss();
    }
  }
}
