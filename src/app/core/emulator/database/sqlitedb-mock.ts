import { SQLiteDB, type SQLiteDBBatchStatement, type SQLiteDBResult, type SQLiteDBValue } from '@/classes/sqlitedb';
import type { SQLiteDBRecord } from '@/classes/sqlitedb';
import { translatedError } from '@/classes/translated-error';
import { CoreLogger } from '@/singletons/logger';
import { browserDatabases, SQLiteError } from './databases';
import type { DatabaseCall, StatementOutcome } from './protocol';

/** A database of the browser. It stays open: closing does nothing, and a second handle of its name shares it. */
export class SQLiteDBMock extends SQLiteDB {
  /** Tests give each client databases of its own. */
  static folder = '';

  protected static readonly logger = CoreLogger.getInstance('SQLiteDBMock');

  // Set by `init`, which runs before the fields of this class would be.
  declare protected file: string;

  protected override init(): void {
    this.file = SQLiteDBMock.folder + this.name;
    this.promise = browserDatabases.call({ type: 'open', db: this.file }).then(() => undefined);
    // Every operation meets the failure.
    this.promise.catch(() => undefined);
  }

  override async open(): Promise<void> {
    // Never closed.
  }

  override async close(): Promise<void> {
    // The file is shared with other handles of this name.
  }

  override async execute(sql: string, params?: readonly SQLiteDBValue[]): Promise<SQLiteDBResult> {
    return resultOf((await this.call({ type: 'run', db: this.file, sql, params })) as StatementOutcome);
  }

  override async executeBatch(statements: readonly SQLiteDBBatchStatement[]): Promise<SQLiteDBResult[]> {
    return ((await this.call({ type: 'batch', db: this.file, statements })) as StatementOutcome[]).map(resultOf);
  }

  /** Drops all tables: a browser's database cannot be deleted while others hold it. */
  async emptyDatabase(): Promise<void> {
    // One that is too damaged to be opened can be emptied all the same, and works again afterwards.
    await this.promise.catch(() => (this.promise = Promise.resolve()));
    await this.call({ type: 'empty', db: this.file });
  }

  protected async call(call: DatabaseCall): ReturnType<typeof browserDatabases.call> {
    await this.promise;
    try {
      return await browserDatabases.call(call);
    } catch (error) {
      // The statement without its values: tokens are among them.
      const sql = error instanceof SQLiteError ? error.sql : call.type;
      SQLiteDBMock.logger.error(`Failed in ${this.name}: ${sql}`, String(error));
      throw error instanceof SQLiteError && error.isForRoom() ? translatedError('core.databases.noroom') : error;
    }
  }
}

function resultOf({ columns = [], rows = [], rowsAffected = 0, insertId }: StatementOutcome): SQLiteDBResult {
  return {
    rows: {
      length: rows.length,
      item: (index) => {
        const record: SQLiteDBRecord = {};
        columns.forEach((column, place) => (record[column] = rows[index][place]));
        return record;
      },
    },
    rowsAffected,
    insertId,
  };
}
