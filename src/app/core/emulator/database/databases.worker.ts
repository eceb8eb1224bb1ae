import { DatabaseEngine, loadSQLite } from './engine';
import {
  DATABASE_LOCK,
  type DatabaseErrorReport,
  type DatabaseNews,
  type DatabaseReply,
  type DatabaseRequest,
  type StatementOutcome,
} from './protocol';

// The one place where SQLite runs. A message is one operation, and the operations of open databases run without a
// pause, in the order in which they were sent.

/** A tab that was closed in the middle of its work frees its databases within two seconds. */
const GRACE_MS = 3000;
const FREEING_MS = 5000;
/** In bytes: as long as a log gets before its content moves to the database. */
const RESERVE = 4_000_000;
const RESERVE_NAME = 'reserve';
const STORAGE = new URL(name).hash.slice(1);
const DIRECTORY = `databases${STORAGE}`;

let release: () => void = () => undefined;
const engine = start();
engine.catch((error: unknown) => {
  tell({ state: isFull(error) ? 'full' : 'failed', error: report(error) });
});

addEventListener('message', async ({ data }: MessageEvent<DatabaseRequest>) => {
  let reply: DatabaseReply;
  try {
    reply = { id: data.id, outcome: (await answer(await engine, data)) ?? undefined };
  } catch (error) {
    reply = { id: data.id, error: report(error) };
  }
  postMessage(reply);
});

function answer(
  engine: DatabaseEngine,
  request: DatabaseRequest,
): StatementOutcome | StatementOutcome[] | Promise<void> | void {
  switch (request.type) {
    case 'run':
      return engine.withReserve(request.db, (database) => database.run(request.sql, request.params));
    case 'batch':
      return engine.withReserve(request.db, (database) => database.batch(request.statements));
    case 'open':
      return engine.openDatabase(request.db);
    case 'empty':
      return engine.emptyDatabase(request.db);
    case 'remove':
      return engine.removeDatabases(request.prefix);
    case 'close':
      engine.close();
      return release();
    case 'ping':
  }
}

async function start(): Promise<DatabaseEngine> {
  const loading = loadSQLite(new URL('sqlite/sqlite3.wasm', name).href);
  const lasting = await canKeepFiles();
  if (lasting) {
    await ownDatabases();
  }
  const sqlite = await loading;
  const engine = lasting ? await openFiles(sqlite) : DatabaseEngine.inMemory(sqlite);
  tell({ state: 'open', lasting });
  if (lasting) {
    // The start doesn't wait for it. On a device that is full already, what is there of it must do.
    keepReserve(engine).catch(() => undefined);
  }
  return engine;
}

/** False only where the browser has or allows no storage. Any other trouble must not look like an empty app. */
async function canKeepFiles(): Promise<boolean> {
  if (
    !navigator.locks ||
    !navigator.storage?.getDirectory ||
    !('createSyncAccessHandle' in FileSystemFileHandle.prototype)
  ) {
    return false;
  }
  try {
    await navigator.storage.getDirectory();
    return true;
  } catch (error) {
    if (error instanceof DOMException && error.name === 'SecurityError') {
      return false;
    }
    throw error;
  }
}

/** Waits until no other tab holds the databases; they are ours until this worker ends. */
function ownDatabases(): Promise<void> {
  return new Promise((resolve, reject) => {
    const grace = setTimeout(() => tell({ state: 'elsewhere' }), GRACE_MS);
    const owned = () => {
      clearTimeout(grace);
      resolve();
      return new Promise<void>((done) => (release = done));
    };
    navigator.locks.request(DATABASE_LOCK + STORAGE, owned).catch(reject);
  });
}

async function openFiles(sqlite: Awaited<ReturnType<typeof loadSQLite>>): Promise<DatabaseEngine> {
  const until = Date.now() + FREEING_MS;
  for (;;) {
    try {
      return await DatabaseEngine.overFiles(sqlite, DIRECTORY);
    } catch (error) {
      // A worker that was just ended may still hold the files.
      if (Date.now() > until) {
        throw error;
      }
      if (isFull(error)) {
        // Its room is enough to open them.
        await (await getFolder()).removeEntry(RESERVE_NAME).catch(() => undefined);
      }
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
}

async function keepReserve(engine: DatabaseEngine): Promise<void> {
  const file = await (await getFolder()).getFileHandle(RESERVE_NAME, { create: true });
  engine.reserve = await file.createSyncAccessHandle();
  engine.reserve.truncate(RESERVE);
}

async function getFolder(): Promise<FileSystemDirectoryHandle> {
  return (await navigator.storage.getDirectory()).getDirectoryHandle(DIRECTORY, { create: true });
}

/** Opening files fails so too: they get some room in advance. */
function isFull(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'QuotaExceededError';
}

function tell(news: DatabaseNews): void {
  postMessage(news);
}

function report(error: unknown): DatabaseErrorReport {
  if (!(error instanceof Error)) {
    return { message: String(error) };
  }
  const { resultCode, sql } = error as { resultCode?: number; sql?: string };
  return { message: error.message, code: resultCode, sql };
}
