/*
 * Measures what it costs to reach the database from the page, first for a single read and then for
 * a large batch. Each benchmark hands compare the work done through CoreDB and a counterpart with
 * less around it, and returns the result to be held against atMost. The counterpart of the batch
 * builds its rows inside a worker of its own, so only the SQL and a number are sent there.
 */
import { browserDatabases } from '@/core/emulator/database/databases';
import { CoreDB } from '@/singletons/companions';
import { Benchmark, compare } from './benchmark';

const ROWS = 1000;
const table = 'answers';
/**
 * The table must exist before it is emptied. Both run before each batch, since ids 0 to 999 would
 * otherwise clash with the primary keys of the round before.
 */
const setUp = [
  `CREATE TABLE IF NOT EXISTS ${table} (id INTEGER PRIMARY KEY, answer TEXT, time INTEGER)`,
  `DELETE FROM ${table}`,
];

export const benchmarks: Benchmark[] = [
  {
    name: 'reading one record, against an empty round trip to the worker',
    atMost: 2,
    measure: async () => {
      const db = CoreDB.instance.getDB('bench');
      await db.execute(setUp[0]);
      await db.insertRecord(table, { id: 1, answer: 'Answer 1', time: 1 });

      const many = async (work: () => Promise<unknown>): Promise<void> => {
        // One after another, so that the fifty waits add up instead of overlapping.
        for (let i = 0; i < 50; i++) await work();
      };
      return compare(
        () => many(() => db.getRecord(table, { id: 1 })),
        () => many(() => browserDatabases.call({ type: 'ping' })),
      );
    },
  },
  {
    name: `inserting ${ROWS} records in one batch, against the same statements inside the worker`,
    atMost: 1.5,
    measure: async () => {
      const db = CoreDB.instance.getDB('bench');
      const insert = `INSERT INTO ${table} VALUES (?, ?, ?)`;
      // The name carries the page's base address, from which the worker finds its SQLite file.
      const worker = new Worker(new URL('./database.worker', import.meta.url), {
        type: 'module',
        name: document.baseURI,
      });
      const inside = (): Promise<void> =>
        new Promise((resolve, reject) => {
          // The handlers are replaced in every call, so one call must be over before the next
          // begins.
          worker.onmessage = () => resolve();
          worker.onerror = (event) => reject(new Error(event.message));
          worker.postMessage({ setUp, insert, rows: ROWS });
        });
      const through = async (): Promise<void> => {
        for (const sql of setUp) await db.execute(sql);
        await db.executeBatch(Array.from({ length: ROWS }, (_, id) => [insert, [id, `Answer ${id}`, Date.now()]]));
      };
      const ratio = await compare(through, inside);
      worker.terminate();
      return ratio;
    },
  },
];
