import { CoreEvents } from '@/singletons/events';
import type { AddonModQuizPreflightData } from './quiz-records';

// Passwords are only known as long as the app runs and the user is signed in: nothing of this is ever stored.

const known = new Map<string, AddonModQuizPreflightData>();
let clearsAtLogout = false;

const keyOf = (quizId: number, siteId: string): string => `${siteId} ${quizId}`;

/** The site has accepted this: what waits on the device can be sent with it. */
export function rememberPreflightData(quizId: number, siteId: string, data: AddonModQuizPreflightData): void {
  if (!clearsAtLogout) {
    clearsAtLogout = true;
    CoreEvents.on(CoreEvents.LOGOUT, () => known.clear());
  }
  known.set(keyOf(quizId, siteId), { ...data });
}

export function getKnownPreflightData(quizId: number, siteId: string): AddonModQuizPreflightData {
  return { ...known.get(keyOf(quizId, siteId)) };
}

export function forgetPreflightData(quizId: number, siteId: string): void {
  known.delete(keyOf(quizId, siteId));
}
