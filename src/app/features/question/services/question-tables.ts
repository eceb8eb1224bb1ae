import type { SiteDbSchema } from '@/services/sites/schemas';

export const ANSWERS_TABLE = 'question_answers';
export const FILES_TABLE = 'question_files';

/** Answers that the site may not have yet. They are nowhere else, so they must not be cleared to free space. */
export const QUESTION_SCHEMA: SiteDbSchema = {
  name: 'CoreQuestionOfflineProvider',
  version: 1,
  tables: [
    {
      name: ANSWERS_TABLE,
      columns: [
        { name: 'component', type: 'TEXT', notNull: true },
        { name: 'attemptid', type: 'INTEGER', notNull: true },
        // What the names of its fields begin with.
        { name: 'question', type: 'TEXT', notNull: true },
        { name: 'answers', type: 'TEXT', notNull: true },
      ],
      primaryKeys: ['component', 'attemptid', 'question'],
    },
    {
      // Beside the answers: what is saved while the user types knows nothing of files.
      name: FILES_TABLE,
      columns: [
        // The field that takes the files; no other question of the site has it.
        { name: 'field', type: 'TEXT', primaryKey: true },
        { name: 'files', type: 'TEXT', notNull: true },
      ],
    },
  ],
};
