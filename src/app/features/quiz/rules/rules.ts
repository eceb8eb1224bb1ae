import type { AddonModQuizAccessRuleHandler } from '../services/access-rule-delegate';

const isEnabled = (): boolean => true;

/** The rules that the app knows by itself. Most ask nothing: the site sees to them. */
export const accessRules: readonly AddonModQuizAccessRuleHandler[] = [
  {
    name: 'quizaccess_password',
    isEnabled,
    getPreflightComponent: async () => (await import('./password')).AddonModQuizAccessPasswordComponent,
    isPreflightCheckRequired: (_situation, { quizpassword }) => !quizpassword,
  },
  {
    name: 'quizaccess_offlineattempts',
    isEnabled,
    getPreflightComponent: async () => (await import('./offline-attempts')).AddonModQuizAccessOfflineAttemptsComponent,
    // What was answered on another device since then would be lost.
    isPreflightCheckRequired: ({ quiz, attempt, offline, prefetch }) =>
      offline && !!attempt && !attempt.finishedOffline && !prefetch && !!quiz.syncTimeReadable,
    fixedPreflightData: { confirmdatasaved: '1' },
  },
  {
    name: 'quizaccess_timelimit',
    isEnabled,
    getPreflightComponent: async () => (await import('./time-limit')).AddonModQuizAccessTimeLimitComponent,
    isPreflightCheckRequired: ({ attempt }) => !attempt,
  },
  { name: 'quizaccess_openclosedate', isEnabled },
  { name: 'quizaccess_numattempts', isEnabled },
  { name: 'quizaccess_delaybetweenattempts', isEnabled },
  { name: 'quizaccess_ipaddress', isEnabled },
];
