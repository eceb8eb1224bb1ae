import type { SQLiteDBValue } from '@/device/sqlite';

/** A stored row: field names and their values, in the order of the columns. */
export type SQLiteDBRecord = Record<string, SQLiteDBValue>;

/** A record to store. An absent field gets its column's default. Booleans are kept as 1 and 0. */
export type SQLiteDBData<T> = { [K in keyof T]: SQLiteDBValue | undefined };

/** Every field must have its value; an absent or null one means that the field is null. */
export type SQLiteDBConditions = Record<string, SQLiteDBValue | undefined>;

/** A statement, or a piece of one, with the values of its "?" placeholders. */
export interface SQLiteDBStatement {
  sql: string;
  params: SQLiteDBValue[];
}

export interface TableColumnSchema {
  name: string;
  /** Without a type, each value keeps the type that it was stored with. */
  type?: 'INTEGER' | 'REAL' | 'TEXT' | 'BLOB' | (string & {});
  /** This column alone is the primary key. */
  primaryKey?: boolean;
  /** Counts only together with `primaryKey`. */
  autoIncrement?: boolean;
  notNull?: boolean;
  unique?: boolean;
  /** An SQL condition that each value must meet. */
  check?: string;
  /** Written as it is: a text needs its SQL quotes. */
  default?: string | number | null;
}

export interface TableForeignKeySchema {
  columns: string[];
  table: string;
  foreignColumns?: string[];
  /** For example "ON DELETE CASCADE". */
  actions?: string;
}

/** The declaration of one table. All its texts go into SQL as they are: write them here, never take them from outside. */
export interface TableSchema {
  name: string;
  columns: TableColumnSchema[];
  /** The columns of a compound primary key. */
  primaryKeys?: string[];
  /** Each list is a set of columns whose values must be unique together. */
  uniqueKeys?: string[][];
  foreignKeys?: TableForeignKeySchema[];
  /** An SQL condition that each row must meet. */
  tableCheck?: string;
}
