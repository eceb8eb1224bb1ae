/*
 * Runs the benchmark's batch on a database engine that is opened once per worker, and answers each
 * message when its statements are done.
 */
import { DatabaseEngine, loadSQLite } from '@/core/emulator/database/engine';
import type { SQLiteDBBatchStatement } from '@/device/sqlite';

// The same statements without the way to the worker: they are made here.
const engine = open();

async function open(): Promise<DatabaseEngine> {
  // The worker's name is the page's base address, so the path is resolved as the page would do it.
  const opened = await DatabaseEngine.overFiles(await loadSQLite(new URL('sqlite/sqlite3.wasm', name).href), 'bench');
  await opened.openDatabase('bench');
  return opened;
}

addEventListener('message', async ({ data }: MessageEvent<{ setUp: string[]; insert: string; rows: number }>) => {
  // An early message waits here until the database is open.
  const database = (await engine).database('bench');
  data.setUp.forEach((sql) => database.run(sql));
  const statements = Array.from({ length: data.rows }, (_, id): SQLiteDBBatchStatement => [
    data.insert,
    [id, `Answer ${id}`, Date.now()],
  ]);
  database.batch(statements);
  postMessage('done');
});
