import { CoreEvents } from '@/singletons/events';

// Passwords of lessons are only known as long as the app runs and the user is signed in: nothing of this is ever stored.

const known = new Map<string, string>();
let clearsAtLogout = false;

const keyOf = (lessonId: number, siteId: string): string => `${siteId} ${lessonId}`;

/** The lesson has accepted it. */
export function rememberPassword(lessonId: number, siteId: string, password: string): void {
  if (!clearsAtLogout) {
    clearsAtLogout = true;
    CoreEvents.on(CoreEvents.LOGOUT, () => known.clear());
  }
  known.set(keyOf(lessonId, siteId), password);
}

export function getKnownPassword(lessonId: number, siteId: string): string | undefined {
  return known.get(keyOf(lessonId, siteId));
}
