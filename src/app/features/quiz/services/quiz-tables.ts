import type { SiteDbSchema } from '@/services/sites/schemas';

export const ATTEMPTS_TABLE = 'quiz_attempts';

/** The attempts that have answers on the device which the site may not have. The answers lie with the questions. */
export const QUIZ_SCHEMA: SiteDbSchema = {
  name: 'AddonModQuizOfflineProvider',
  version: 1,
  unsentTables: [ATTEMPTS_TABLE],
  tables: [
    {
      name: ATTEMPTS_TABLE,
      columns: [
        { name: 'id', type: 'INTEGER', primaryKey: true },
        { name: 'quizid', type: 'INTEGER', notNull: true },
        { name: 'courseid', type: 'INTEGER', notNull: true },
        { name: 'uniqueid', type: 'INTEGER', notNull: true },
        { name: 'currentpage', type: 'INTEGER', notNull: true },
        // 1: handed in by the user, 2: because its time was over.
        { name: 'finished', type: 'INTEGER', notNull: true },
        // Whether the site was asked to end it, and may have done so without an answer that arrived.
        { name: 'maybesent', type: 'INTEGER', notNull: true },
      ],
    },
  ],
};
