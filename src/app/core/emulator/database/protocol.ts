import type { SQLiteDBBatchStatement, SQLiteDBValue } from '@/device/sqlite';

/** What one statement gives: rows when it reads, its effect when it writes. */
export interface StatementOutcome {
  columns?: string[];
  rows?: SQLiteDBValue[][];
  rowsAffected?: number;
  insertId?: number;
}

/** What the page asks of the worker that holds the databases. `db` is the name of an open database. */
export type DatabaseCall =
  | { type: 'ping' }
  | { type: 'open'; db: string }
  | { type: 'run'; db: string; sql: string; params?: readonly SQLiteDBValue[] }
  | { type: 'batch'; db: string; statements: readonly SQLiteDBBatchStatement[] }
  | { type: 'empty'; db: string }
  /** Closes and deletes all databases whose names begin so. Nobody may use them any more. */
  | { type: 'remove'; prefix: string }
  | { type: 'close' };

export type DatabaseRequest = DatabaseCall & { id: number };

export interface DatabaseErrorReport {
  message: string;
  /** SQLite's own result code. */
  code?: number;
  /** The statement that failed, without its values. */
  sql?: string;
}

/** SQLITE_IOERR, which is what SQLite makes of a file that can't grow, and SQLITE_FULL. */
export const NO_ROOM = [10, 13];

export type DatabaseReply =
  { id: number; outcome?: StatementOutcome | StatementOutcome[] } | { id: number; error: DatabaseErrorReport };

/** What the worker tells by itself while it starts. */
export type DatabaseNews =
  /** Another tab of this browser holds the databases. */
  | { state: 'elsewhere' }
  /** They are open here. Not lasting: this window has no storage, all is gone when it closes. */
  | { state: 'open'; lasting: boolean }
  | { state: 'failed' | 'full'; error: DatabaseErrorReport };

/** Held by the worker that has the databases open. */
export const DATABASE_LOCK = 'databases';
