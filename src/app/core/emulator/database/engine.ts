import sqlite3InitModule, { type Database, type PreparedStatement, type SAHPoolUtil } from '@sqlite.org/sqlite-wasm';
import type { SQLiteDBBatchStatement, SQLiteDBValue } from '@/device/sqlite';
import type { StatementOutcome } from './protocol';

type SQLite = Awaited<ReturnType<typeof sqlite3InitModule>>;

interface Prepared {
  readonly statement: PreparedStatement;
  readonly kept: boolean;
  readonly writes: boolean;
  readonly inserts: boolean;
  readonly flushed: boolean;
  columns?: string[];
}

/**
 * What can be fetched or made again: answers of sites, empty tables and their versions. Flushing each one to the disk
 * would hold up everything else; a power cut may take the last ones, in the order in which they were written.
 */
const REPLACEABLE = /^(create table|(insert or replace into|update|delete from) (wscache_|schema_versions\b))/i;
const STATEMENTS_KEPT = 200;
/** A database, its write-ahead log, and a spare one. */
const FILES_PER_DATABASE = 3;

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

  async openDatabase(name: string): Promise<void> {
    if (this.open.has(name)) {
      return;
    }
    if (this.pool) {
      await this.makeRoomFor(name);
    }
    if (!this.open.has(name)) {
      this.open.set(name, new OpenDatabase(this.sqlite, this.pool, name));
    }
  }

  database(name: string): OpenDatabase {
    const database = this.open.get(name);
    if (!database) {
      throw new Error(`The database ${name} is not open`);
    }
    return database;
  }

  /** Ends everything cleanly and frees the files. */
  close(): void {
    this.open.forEach((database) => database.close());
    this.open.clear();
    this.pool?.pauseVfs();
  }

  // The pool cannot grow while SQLite waits for a file, so there must be enough before.
  protected async makeRoomFor(name: string): Promise<void> {
    const stored = this.pool!.getFileNames().filter((file) => !/-(wal|journal)$/.test(file));
    const names = new Set([...stored, ...[...this.open.keys()].map(pathOf), pathOf(name)]);
    await this.pool!.reserveMinimumCapacity(names.size * FILES_PER_DATABASE);
  }
}

/** One open database. */
export class OpenDatabase {
  protected readonly db: Database;
  protected readonly prepared = new Map<string, Prepared>();
  protected flushing = true;

  constructor(
    protected readonly sqlite: SQLite,
    pool: SAHPoolUtil | undefined,
    name: string,
  ) {
    this.db = pool ? new pool.OpfsSAHPoolDb(pathOf(name)) : new sqlite.oo1.DB(':memory:');
    // Nobody else can reach the files, so SQLite need not look for changes before each read. It also allows a
    // write-ahead log here: with one flush for each transaction a confirmed one survives a power cut.
    this.db.exec('PRAGMA locking_mode = exclusive; PRAGMA journal_mode = wal; PRAGMA synchronous = full');
  }

  run(sql: string, params?: readonly SQLiteDBValue[]): StatementOutcome {
    const prepared = this.prepare(sql);
    const { statement, writes, inserts } = prepared;
    const { capi } = this.sqlite;
    const db = this.db.pointer!;
    try {
      if (params?.length) {
        statement.bind(params as SQLiteDBValue[]);
      }
      if (!writes) {
        return this.read(prepared);
      }
      this.flushCommits(prepared.flushed);
      // SQLite's counters keep the values of the last write that changed something.
      const before = capi.sqlite3_total_changes(db);
      statement.step();
      if (capi.sqlite3_total_changes(db) === before) {
        return { rowsAffected: 0 };
      }
      const rowsAffected = capi.sqlite3_changes(db);
      return inserts ? { rowsAffected, insertId: Number(capi.sqlite3_last_insert_rowid(db)) } : { rowsAffected };
    } catch (error) {
      throw Object.assign(error as Error, { sql });
    } finally {
      if (prepared.kept) {
        statement.resetNoThrow(true);
      } else {
        statement.finalize();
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
      if (!this.sqlite.capi.sqlite3_get_autocommit(this.db.pointer!)) {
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

  close(): void {
    this.forgetStatements();
    this.db.close();
  }

  protected flushCommits(flushing: boolean): void {
    // Inside a transaction it cannot change, and is as it has to be: all batches are flushed.
    if (flushing !== this.flushing && this.sqlite.capi.sqlite3_get_autocommit(this.db.pointer!)) {
      this.db.exec(`PRAGMA synchronous = ${flushing ? 'full' : 'normal'}`);
      this.flushing = flushing;
    }
  }

  protected read(prepared: Prepared): StatementOutcome {
    const { statement } = prepared;
    const rows: SQLiteDBValue[][] = [];
    while (statement.step()) {
      rows.push(statement.get([]) as SQLiteDBValue[]);
    }
    if (rows.length) {
      prepared.columns ??= statement.getColumnNames();
    }
    return { columns: prepared.columns, rows };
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

function pathOf(name: string): string {
  return `/${name}`;
}
