import sqlite3InitModule, { type Database, type PreparedStatement, type SAHPoolUtil } from '@sqlite.org/sqlite-wasm';
import type { SQLiteDBBatchStatement, SQLiteDBValue } from '@/device/sqlite';
import { NO_ROOM, type StatementOutcome } from './protocol';

type SQLite = Awaited<ReturnType<typeof sqlite3InitModule>>;

/**
 * SQLite's own functions, by the addresses of databases and statements. What wraps them costs more time than they do
 * themselves, and every read of a record passes here.
 */
interface RawSQLite {
  sqlite3_bind_int(statement: number, place: number, value: number): number;
  sqlite3_step(statement: number): number;
  sqlite3_reset(statement: number): number;
  sqlite3_clear_bindings(statement: number): number;
  sqlite3_column_count(statement: number): number;
  sqlite3_column_type(statement: number, column: number): number;
  sqlite3_column_double(statement: number, column: number): number;
  sqlite3_column_text(statement: number, column: number): number;
  sqlite3_column_bytes(statement: number, column: number): number;
  sqlite3_total_changes(db: number): number;
  sqlite3_changes(db: number): number;
  sqlite3_last_insert_rowid(db: number): bigint;
}

interface Prepared {
  readonly statement: PreparedStatement;
  readonly pointer: number;
  readonly kept: boolean;
  readonly writes: boolean;
  readonly inserts: boolean;
  readonly flushed: boolean;
  columns?: string[];
}

/**
 * What can be fetched or made again: answers and files of sites, empty tables and their versions. Flushing each one to
 * the disk would hold up everything else; a power cut may take the last ones, in the order in which they were written.
 */
const REPLACEABLE =
  /^(create table|(insert or replace into|update|delete from) (wscache_|filepool_|schema_versions\b))/i;
const SQLITE_OK = 0;
// Kinds of values, and what a step of a statement says.
const SQLITE_INTEGER = 1;
const SQLITE_FLOAT = 2;
const SQLITE_NULL = 5;
const SQLITE_ROW = 100;
const SQLITE_DONE = 101;

const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
/** SQLITE_CORRUPT and SQLITE_NOTADB. */
const DAMAGED = [11, 26];
const SHORT_TEXT = 40;
const STATEMENTS_KEPT = 200;
/** A database and its write-ahead log. */
const FILES_PER_DATABASE = 2;
/** For the journal that a new database has until its log is there. */
const SPARE_FILES = 2;

/** SQLite loaded into this worker. */
export async function loadSQLite(wasmUrl: string): Promise<SQLite> {
  // Of the several ways to keep files we use one. The others would start workers of their own, or complain.
  Object.assign(globalThis, {
    sqlite3ApiConfig: { disable: { vfs: { opfs: true, 'opfs-vfs': true, 'opfs-wl': true, kvvfs: true } } },
  });
  const load = sqlite3InitModule as (options: { locateFile: () => string }) => Promise<SQLite>;
  return load({ locateFile: () => wasmUrl });
}

/** The databases of this browser, each in files of its own. Lives in a worker: all but opening is synchronous. */
export class DatabaseEngine {
  protected readonly open = new Map<string, OpenDatabase>();
  protected lastOpening: Promise<void> = Promise.resolve();
  /** A file without content takes up some room, which people's writing gets once the device is full. */
  reserve?: { truncate(size: number): void; close(): void };

  protected constructor(
    protected readonly sqlite: SQLite,
    protected readonly pool?: SAHPoolUtil,
  ) {}

  /** Fails while another tab or a dying worker still holds the files. Nothing is deleted then. */
  static async overFiles(sqlite: SQLite, directory: string): Promise<DatabaseEngine> {
    const options = {
      name: 'databases',
      directory,
      // Without it SQLite answers a failed start by deleting all databases.
      preserveOnInitFailure: true,
      forceReinitIfPreviouslyFailed: true,
    };
    return new DatabaseEngine(sqlite, await sqlite.installOpfsSAHPoolVfs(options));
  }

  static inMemory(sqlite: SQLite): DatabaseEngine {
    return new DatabaseEngine(sqlite);
  }

  /** One after the other: each must know how many files those before it took. */
  openDatabase(name: string): Promise<void> {
    const opened = this.lastOpening.then(() => this.openNext(name));
    // One that fails doesn't hold back the others.
    this.lastOpening = opened.catch(() => undefined);
    return opened;
  }

  protected async openNext(name: string): Promise<void> {
    if (this.open.has(name)) {
      return;
    }
    if (this.pool) {
      await this.makeRoomFor(name);
    }
    this.open.set(name, new OpenDatabase(this.sqlite, this.pool, name));
  }

  database(name: string): OpenDatabase {
    const database = this.open.get(name);
    if (!database) {
      throw new Error(`The database ${name} is not open`);
    }
    return database;
  }

  /** One operation. If it finds no room it is done once more with the reserve, unless it can be done another time. */
  withReserve<Outcome>(name: string, operation: (database: OpenDatabase) => Outcome): Outcome {
    const database = this.database(name);
    try {
      return operation(database);
    } catch (error) {
      const { resultCode = 0, sql = '' } = error as { resultCode?: number; sql?: string };
      if (!this.reserve || !NO_ROOM.includes(resultCode & 0xff) || REPLACEABLE.test(sql)) {
        throw error;
      }
      this.reserve.truncate(0);
      database.emptyLog();
      return operation(database);
    }
  }

  /** Drops all tables of a database, also when it is damaged. */
  async emptyDatabase(name: string): Promise<void> {
    try {
      await this.openDatabase(name);
      this.database(name).empty();
    } catch (error) {
      const { resultCode = 0 } = error as { resultCode?: number };
      if (!DAMAGED.includes(resultCode & 0xff)) {
        throw error;
      }
      // Nothing in it can be reached any more, and it was to go anyway.
      this.remove(name);
      await this.openDatabase(name);
    }
  }

  removeDatabases(prefix: string): void {
    [...this.open.keys()].filter((name) => name.startsWith(prefix)).forEach((name) => this.remove(name));
  }

  protected remove(name: string): void {
    this.open.get(name)?.close();
    this.open.delete(name);
    ['', '-wal', '-journal'].forEach((suffix) => this.pool?.unlink(pathOf(name) + suffix));
  }

  /** Ends everything cleanly and frees the files. */
  close(): void {
    this.open.forEach((database) => database.close());
    this.open.clear();
    this.reserve?.close();
    this.pool?.pauseVfs();
  }

  // The pool cannot grow while SQLite waits for a file, so there must be enough before.
  protected async makeRoomFor(name: string): Promise<void> {
    const stored = this.pool!.getFileNames().filter((file) => !/-(wal|journal)$/.test(file));
    const names = new Set([...stored, ...[...this.open.keys()].map(pathOf), pathOf(name)]);
    await this.pool!.reserveMinimumCapacity(names.size * FILES_PER_DATABASE + SPARE_FILES);
  }
}

/** One open database. */
export class OpenDatabase {
  protected readonly db: Database;
  protected readonly pointer: number;
  protected readonly raw: RawSQLite;
  protected readonly prepared = new Map<string, Prepared>();
  protected flushing = true;

  constructor(
    protected readonly sqlite: SQLite,
    pool: SAHPoolUtil | undefined,
    name: string,
  ) {
    this.db = pool ? new pool.OpfsSAHPoolDb(pathOf(name)) : new sqlite.oo1.DB(':memory:');
    this.pointer = this.db.pointer!;
    this.raw = sqlite.wasm.exports as RawSQLite;
    // Nobody else can reach the files, so SQLite need not look for changes before each read. It also allows a
    // write-ahead log here: with one flush for each transaction a confirmed one survives a power cut.
    this.db.exec('PRAGMA locking_mode = exclusive; PRAGMA journal_mode = wal; PRAGMA synchronous = full');
  }

  run(sql: string, params?: readonly SQLiteDBValue[]): StatementOutcome {
    try {
      return this.runPrepared(this.prepare(sql), params);
    } catch (error) {
      throw Object.assign(error as Error, { sql });
    }
  }

  protected runPrepared(prepared: Prepared, params?: readonly SQLiteDBValue[]): StatementOutcome {
    try {
      params?.forEach((value, index) => this.bind(prepared, index + 1, value));
      return prepared.writes ? this.write(prepared) : this.read(prepared);
    } finally {
      if (prepared.kept) {
        this.raw.sqlite3_reset(prepared.pointer);
        if (params?.length) {
          this.raw.sqlite3_clear_bindings(prepared.pointer);
        }
      } else {
        prepared.statement.finalize();
      }
    }
  }

  /** One transaction. Nothing gets between, since nothing here waits. */
  batch(statements: readonly SQLiteDBBatchStatement[]): StatementOutcome[] {
    this.flushCommits(true);
    this.run('BEGIN IMMEDIATE');
    try {
      const outcomes = statements.map((statement) =>
        typeof statement === 'string' ? this.run(statement) : this.run(statement[0], statement[1]),
      );
      this.run('COMMIT');
      return outcomes;
    } catch (error) {
      // After some failures, a full disk for one, SQLite has rolled back by itself.
      if (!this.sqlite.capi.sqlite3_get_autocommit(this.pointer)) {
        this.run('ROLLBACK');
      }
      throw error;
    }
  }

  /** Drops all tables. */
  empty(): void {
    const { rows = [] } = this.run(
      String.raw`SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\_%' ESCAPE '\' AND name NOT LIKE '\_%' ESCAPE '\'`,
    );
    if (!rows.length) {
      return;
    }
    this.batch(rows.map(([name]) => `DROP TABLE "${String(name).replaceAll('"', '""')}"`));
    // Dropped rows stay readable in the file until their place is written again: tokens and messages among them.
    this.run('VACUUM');
    this.run('PRAGMA wal_checkpoint(TRUNCATE)');
  }

  /** Its content moves to the database, and its room can be used again. From now on that happens before it gets long. */
  emptyLog(): void {
    this.db.exec('PRAGMA wal_autocheckpoint = 50; PRAGMA wal_checkpoint');
  }

  close(): void {
    this.forgetStatements();
    this.db.close();
  }

  protected flushCommits(flushing: boolean): void {
    // Inside a transaction it cannot change, and is as it has to be: all batches are flushed.
    if (flushing !== this.flushing && this.sqlite.capi.sqlite3_get_autocommit(this.pointer)) {
      this.db.exec(`PRAGMA synchronous = ${flushing ? 'full' : 'normal'}`);
      this.flushing = flushing;
    }
  }

  protected bind({ statement, pointer }: Prepared, place: number, value: SQLiteDBValue): void {
    // Most values are ids. A place that isn't there is left to the other way, which reports it.
    const isInt = typeof value === 'number' && (value | 0) === value;
    if (!isInt || this.raw.sqlite3_bind_int(pointer, place, value) !== SQLITE_OK) {
      statement.bind(place, value);
    }
  }

  protected write({ pointer, flushed, inserts }: Prepared): StatementOutcome {
    this.flushCommits(flushed);
    // SQLite's counters keep the values of the last write that changed something.
    const before = this.raw.sqlite3_total_changes(this.pointer);
    while (this.step(pointer));
    if (this.raw.sqlite3_total_changes(this.pointer) === before) {
      return { rowsAffected: 0 };
    }
    const rowsAffected = this.raw.sqlite3_changes(this.pointer);
    return inserts
      ? { rowsAffected, insertId: Number(this.raw.sqlite3_last_insert_rowid(this.pointer)) }
      : { rowsAffected };
  }

  protected read(prepared: Prepared): StatementOutcome {
    const rows: SQLiteDBValue[][] = [];
    while (this.step(prepared.pointer)) {
      const row: SQLiteDBValue[] = [];
      const columns = this.raw.sqlite3_column_count(prepared.pointer);
      for (let column = 0; column < columns; column++) {
        row.push(this.value(prepared.pointer, column));
      }
      rows.push(row);
    }
    if (rows.length) {
      prepared.columns ??= prepared.statement.getColumnNames();
    }
    return { columns: prepared.columns, rows };
  }

  /** Whether there is a row. */
  protected step(statement: number): boolean {
    const result = this.raw.sqlite3_step(statement);
    if (result !== SQLITE_ROW && result !== SQLITE_DONE) {
      this.sqlite.oo1.DB.checkRc(this.db, result);
    }
    return result === SQLITE_ROW;
  }

  protected value(statement: number, column: number): SQLiteDBValue {
    switch (this.raw.sqlite3_column_type(statement, column)) {
      case SQLITE_NULL:
        return null;
      case SQLITE_INTEGER:
      case SQLITE_FLOAT:
        return this.raw.sqlite3_column_double(statement, column);
      default: {
        const start = this.raw.sqlite3_column_text(statement, column);
        const end = start + this.raw.sqlite3_column_bytes(statement, column);
        return decode(this.sqlite.wasm.heap8u(), start, end);
      }
    }
  }

  protected prepare(sql: string): Prepared {
    const known = this.prepared.get(sql);
    if (known) {
      // The order of the map is the order of the last use.
      this.prepared.delete(sql);
      this.prepared.set(sql, known);
      return known;
    }
    const kept = /^\s*(select|insert|replace|update|delete|begin|commit|rollback)\b/i.test(sql);
    if (!kept) {
      // It may change tables, and with them the columns that the kept statements know.
      this.forgetStatements();
    }
    const statement = this.db.prepare(sql);
    const prepared: Prepared = {
      statement,
      pointer: statement.pointer!,
      kept,
      writes: !this.sqlite.capi.sqlite3_stmt_readonly(statement.pointer!),
      inserts: /^\s*(insert|replace)\b/i.test(sql),
      flushed: !REPLACEABLE.test(sql),
    };
    if (kept) {
      this.keep(sql, prepared);
    }
    return prepared;
  }

  protected keep(sql: string, prepared: Prepared): void {
    this.prepared.set(sql, prepared);
    if (this.prepared.size > STATEMENTS_KEPT) {
      const [[oldest, { statement }]] = this.prepared;
      statement.finalize();
      this.prepared.delete(oldest);
    }
  }

  protected forgetStatements(): void {
    this.prepared.forEach(({ statement }) => statement.finalize());
    this.prepared.clear();
  }
}

function decode(memory: Uint8Array, start: number, end: number): string {
  if (end - start <= SHORT_TEXT) {
    // Names and keys: quicker done here than handed to the decoder.
    let text = '';
    for (let at = start; at < end && memory[at] < 128; at++) {
      text += String.fromCharCode(memory[at]);
    }
    if (text.length === end - start) {
      return text;
    }
  }
  return decoder.decode(memory.subarray(start, end));
}

function pathOf(name: string): string {
  return `/${name}`;
}
