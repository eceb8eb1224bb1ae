/** What a column can hold. */
export type SQLiteDBValue = string | number | null;

/** The rows of a statement that reads, the effect of one that writes. */
export interface SQLiteDBResult {
  readonly rows: {
    readonly length: number;
    /** The row as a map from column name to value, in the order of the columns. */
    item(index: number): Record<string, SQLiteDBValue>;
  };
  /** How many rows an INSERT, UPDATE or DELETE changed. */
  readonly rowsAffected: number;
  /** The row id of the row that the statement inserted last. */
  readonly insertId?: number;
}

/** One statement of a batch: its text alone, or with the values of its placeholders. */
export type SQLiteDBBatchStatement = string | readonly [sql: string, params: readonly SQLiteDBValue[]];

/** An open database of the device. */
export interface SQLiteObject {
  open(): Promise<unknown>;
  close(): Promise<unknown>;
  executeSql(sql: string, params?: readonly SQLiteDBValue[]): Promise<SQLiteDBResult>;
  /** Runs all statements in one transaction. */
  sqlBatch(statements: readonly SQLiteDBBatchStatement[]): Promise<unknown>;
}

export interface SQLiteDatabaseConfig {
  name: string;
  location: 'default';
}

/** The device's SQLite. */
export abstract class DeviceSQLite {
  /** Opens the database; makes it when there is none. */
  abstract create(config: SQLiteDatabaseConfig): Promise<SQLiteObject>;

  abstract deleteDatabase(config: SQLiteDatabaseConfig): Promise<unknown>;
}
