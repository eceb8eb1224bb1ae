/*
 * Turns schemas, conditions and records into SQL text for the database handle, without running
 * anything. Names, checks and defaults are written into the text, while values of conditions and
 * records become "?" and are returned beside it in the same order.
 */
import type { SQLiteDBValue } from '@/device/sqlite';
import type {
  SQLiteDBConditions,
  SQLiteDBData,
  SQLiteDBStatement,
  TableColumnSchema,
  TableForeignKeySchema,
  TableSchema,
} from './types';

/** The statement that makes the table unless it is there. */
export function createTableSql(table: TableSchema): string {
  // Column definitions come first, as SQL takes table constraints only after them. Empty keys are
  // skipped because empty brackets would break the statement.
  const clauses = [
    ...table.columns.map(columnSql),
    ...(table.primaryKeys?.length ? [`PRIMARY KEY (${table.primaryKeys.join(', ')})`] : []),
    ...(table.uniqueKeys ?? []).filter((key) => key.length).map((key) => `UNIQUE (${key.join(', ')})`),
    ...(table.tableCheck ? [`CHECK (${table.tableCheck})`] : []),
    ...(table.foreignKeys ?? []).filter((key) => key.columns.length).map(foreignKeySql),
  ];
  return `CREATE TABLE IF NOT EXISTS ${table.name} (${clauses.join(', ')})`;
}

function columnSql(column: TableColumnSchema): string {
  return [
    column.name,
    column.type,
    column.primaryKey && 'PRIMARY KEY',
    column.primaryKey && column.autoIncrement && 'AUTOINCREMENT',
    column.notNull && 'NOT NULL',
    column.unique && 'UNIQUE',
    column.check && `CHECK (${column.check})`,
    column.default !== undefined && `DEFAULT ${column.default}`,
  ]
    .filter(Boolean)
    .join(' ');
}

function foreignKeySql(key: TableForeignKeySchema): string {
  // Without named columns SQLite refers to the other table's primary key.
  const foreignColumns = key.foreignColumns?.length ? ` (${key.foreignColumns.join(', ')})` : '';
  const actions = key.actions ? ` ${key.actions}` : '';
  return `FOREIGN KEY (${key.columns.join(', ')}) REFERENCES ${key.table}${foreignColumns}${actions}`;
}

/** The condition that every field has its value, without the word WHERE. */
export function conditionsSql(conditions?: SQLiteDBConditions): SQLiteDBStatement {
  const params: SQLiteDBValue[] = [];
  const terms = Object.entries(conditions ?? {}).map(([field, value]) => {
    // `= NULL` is never true in SQL, so a null needs its own test and binds nothing.
    if (value === undefined || value === null) {
      return `${field} IS NULL`;
    }
    params.push(value);
    return `${field} = ?`;
  });
  // Never empty, so a caller can put it straight after WHERE.
  return { sql: terms.join(' AND ') || '1 = 1', params };
}

/** The condition that the field has one of the values; nothing meets it when there are none. */
export function oneOfSql(field: string, values?: readonly (SQLiteDBValue | undefined)[]): SQLiteDBStatement {
  if (!values?.length) {
    // An empty text would make the caller drop its WHERE, and a deletion by an empty list would
    // then hit every row.
    return { sql: '1 = 2', params: [] };
  }
  const params = values.filter((value) => value !== undefined && value !== null);
  const terms = [];
  // A shorter list means that nulls were taken out; however many, they give one term.
  if (params.length < values.length) {
    terms.push(`${field} IS NULL`);
  }
  if (params.length) {
    terms.push(params.length === 1 ? `${field} = ?` : `${field} IN (${placeholders(params.length)})`);
  }
  // The OR has no brackets around it, so joining it to another condition with AND requires adding
  // them.
  return { sql: terms.join(' OR '), params };
}

/** A row of the same key or the same unique value gives way to the new one. */
export function insertSql<T extends SQLiteDBData<T>>(table: string, data: T): SQLiteDBStatement {
  // Undefined fields must be gone by now, or they would be named here and miss their column's
  // default.
  const fields = Object.keys(data);
  return {
    sql: `INSERT OR REPLACE INTO ${table} (${fields.join(',')}) VALUES (${placeholders(fields.length)})`,
    params: Object.values(data) as SQLiteDBValue[],
  };
}

export function placeholders(count: number): string {
  return Array(count).fill('?').join(',');
}
