import type { SQLiteDBBatchStatement, SQLiteDBResult, SQLiteDBValue, SQLiteObject } from '@/device/sqlite';
import { CoreObject } from '@/singletons/object';
import { Platform, SQLite } from '@/singletons/platform';
import { CoreError } from './errors';
import { conditionsSql, createTableSql, insertSql, oneOfSql, placeholders } from './sqlitedb/sql';
import type {
  SQLiteDBConditions,
  SQLiteDBData,
  SQLiteDBRecord,
  SQLiteDBStatement,
  TableColumnSchema,
  TableForeignKeySchema,
  TableSchema,
} from './sqlitedb/types';

export type { SQLiteDBBatchStatement, SQLiteDBResult, SQLiteDBValue } from '@/device/sqlite';
export type * from './sqlitedb/types';

/**
 * An open database. Names of tables and fields, sort texts and conditions written as text go into the statements as
 * they are, so they come from the client's own constants. Values are always bound.
 *
 * Operations that start together may end in any order; only a batch is one unit.
 */
export class SQLiteDB {
  protected db?: SQLiteObject;
  protected promise!: Promise<void>;

  constructor(readonly name: string) {
    this.init();
  }

  getName(): string {
    return this.name;
  }

  /** Opens the database. A failure is final: every operation then fails with it. */
  protected init(): void {
    this.promise = this.openPlugin();
    // Whoever uses the handle meets the failure; until then nobody waits for it.
    this.promise.catch(() => undefined);
  }

  private async openPlugin(): Promise<void> {
    await Platform.instance.ready();
    this.db = await SQLite.instance.create({ name: this.name, location: 'default' });
  }

  ready(): Promise<void> {
    return this.promise;
  }

  /** Needed only after `close`. */
  async open(): Promise<void> {
    await this.ready();
    await this.db?.open();
  }

  async close(): Promise<void> {
    await this.ready();
    await this.db?.close();
  }

  /** For the statements that no other operation builds. */
  async execute(sql: string, params?: readonly SQLiteDBValue[]): Promise<SQLiteDBResult> {
    await this.ready();
    return this.db!.executeSql(sql, params);
  }

  /** Runs the statements in their order, in one transaction: all take effect, or none. */
  async executeBatch(statements: readonly SQLiteDBBatchStatement[]): Promise<SQLiteDBResult[] | void> {
    await this.ready();
    await this.db!.sqlBatch(statements);
  }

  // Tables

  buildCreateTableSql(
    name: string,
    columns: TableColumnSchema[],
    primaryKeys?: string[],
    uniqueKeys?: string[][],
    foreignKeys?: TableForeignKeySchema[],
    tableCheck?: string,
  ): string {
    return createTableSql({ name, columns, primaryKeys, uniqueKeys, foreignKeys, tableCheck });
  }

  /** Makes the table unless it is there; one that is there never changes. */
  async createTable(
    name: string,
    columns: TableColumnSchema[],
    primaryKeys?: string[],
    uniqueKeys?: string[][],
    foreignKeys?: TableForeignKeySchema[],
    tableCheck?: string,
  ): Promise<void> {
    await this.execute(this.buildCreateTableSql(name, columns, primaryKeys, uniqueKeys, foreignKeys, tableCheck));
  }

  async createTableFromSchema(table: TableSchema): Promise<void> {
    await this.execute(createTableSql(table));
  }

  async createTablesFromSchema(tables: TableSchema[]): Promise<void> {
    await Promise.all(tables.map((table) => this.createTableFromSchema(table)));
  }

  async dropTable(name: string): Promise<void> {
    await this.execute(`DROP TABLE IF EXISTS ${name}`);
  }

  /** Fails when there is no such table. */
  async tableExists(name: string): Promise<void> {
    await this.recordExists('sqlite_master', { type: 'table', tbl_name: name });
  }

  // Pieces of statements

  whereClause(conditions?: SQLiteDBConditions): SQLiteDBStatement {
    return conditionsSql(conditions);
  }

  whereClauseList(field: string, values?: readonly (SQLiteDBValue | undefined)[]): SQLiteDBStatement {
    return oneOfSql(field, values);
  }

  /**
   * What follows a field name to say that it holds (or doesn't hold) one of the items. For an empty list the text is
   * empty too, and the field name alone is then true for every value but 0: stop before it, or say with `onEmptyItems`
   * which value counts instead.
   */
  getInOrEqual(
    items: SQLiteDBValue | readonly SQLiteDBValue[],
    equal = true,
    onEmptyItems?: SQLiteDBValue,
  ): SQLiteDBStatement {
    let params = Array.isArray(items) ? [...items] : [items as SQLiteDBValue];
    if (!params.length) {
      if (onEmptyItems === undefined) {
        return { sql: '', params };
      }
      if (onEmptyItems === null) {
        return { sql: equal ? ' IS NULL' : ' IS NOT NULL', params };
      }
      params = [onEmptyItems];
    }
    if (params.length === 1) {
      return { sql: equal ? '= ?' : '<> ?', params };
    }
    return { sql: `${equal ? '' : 'NOT '}IN (${placeholders(params.length)})`, params };
  }

  getSqlInsertQuery<T extends SQLiteDBData<T>>(table: string, data: T): SQLiteDBStatement {
    this.formatDataToInsert(data);
    return insertSql(table, data);
  }

  /** Removes the absent fields from the record itself. */
  formatDataToInsert<T extends SQLiteDBData<T>>(data: T): void {
    CoreObject.removeUndefined(data ?? {});
  }

  formatDataToSQLParams<T extends SQLiteDBData<T>>(data: T): SQLiteDBValue[] {
    return Object.values(data);
  }

  // Reading rows

  getRecords<T extends object = SQLiteDBRecord>(
    table: string,
    conditions?: SQLiteDBConditions,
    sort = '',
    fields = '*',
    limitFrom = 0,
    limitNum = 0,
  ): Promise<T[]> {
    const where = this.whereClause(conditions);
    return this.getRecordsSelect<T>(table, where.sql, where.params, sort, fields, limitFrom, limitNum);
  }

  /** The rows whose field holds one of the values. */
  getRecordsList<T extends object = SQLiteDBRecord>(
    table: string,
    field: string,
    values: readonly (SQLiteDBValue | undefined)[],
    sort = '',
    fields = '*',
    limitFrom = 0,
    limitNum = 0,
  ): Promise<T[]> {
    const where = this.whereClauseList(field, values);
    return this.getRecordsSelect<T>(table, where.sql, where.params, sort, fields, limitFrom, limitNum);
  }

  getAllRecords<T extends object = SQLiteDBRecord>(table: string): Promise<T[]> {
    return this.getRecords<T>(table);
  }

  getRecordsSelect<T extends object = SQLiteDBRecord>(
    table: string,
    select = '',
    params: readonly SQLiteDBValue[] = [],
    sort = '',
    fields = '*',
    limitFrom = 0,
    limitNum = 0,
  ): Promise<T[]> {
    const order = sort ? ` ORDER BY ${sort}` : '';
    return this.getRecordsSql<T>(
      `SELECT ${fields} FROM ${table}${wherePart(select)}${order}`,
      params,
      limitFrom,
      limitNum,
    );
  }

  /** The statement must not have a LIMIT of its own. */
  async getRecordsSql<T extends object = SQLiteDBRecord>(
    sql: string,
    params?: readonly SQLiteDBValue[],
    limitFrom?: number,
    limitNum?: number,
  ): Promise<T[]> {
    const [from, num] = this.normaliseLimitFromNum(limitFrom, limitNum);
    // A count below 0 means all that follow.
    const limit = from || num ? ` LIMIT ${from}, ${num || -1}` : '';
    const { rows } = await this.execute(sql + limit, params);
    return Array.from({ length: rows.length }, (_, index) => rows.item(index) as T);
  }

  protected normaliseLimitFromNum(limitFrom = 0, limitNum = 0): [from: number, num: number] {
    return [Math.max(limitFrom, 0), Math.max(limitNum, 0)];
  }

  // Reading one row; without a match these fail with "No records found."

  getRecord<T extends object = SQLiteDBRecord>(
    table: string,
    conditions?: SQLiteDBConditions,
    fields = '*',
  ): Promise<T> {
    const where = this.whereClause(conditions);
    return this.getRecordSelect<T>(table, where.sql, where.params, fields);
  }

  getRecordSelect<T extends object = SQLiteDBRecord>(
    table: string,
    select = '',
    params: readonly SQLiteDBValue[] = [],
    fields = '*',
  ): Promise<T> {
    return this.getRecordSql<T>(`SELECT ${fields} FROM ${table}${wherePart(select)}`, params);
  }

  async getRecordSql<T extends object = SQLiteDBRecord>(sql: string, params?: readonly SQLiteDBValue[]): Promise<T> {
    const [record] = await this.getRecordsSql<T>(sql, params, 0, 1);
    if (!record) {
      throw new CoreError('No records found.');
    }
    return record;
  }

  getField<V extends SQLiteDBValue = SQLiteDBValue>(
    table: string,
    field: string,
    conditions?: SQLiteDBConditions,
  ): Promise<V> {
    const where = this.whereClause(conditions);
    return this.getFieldSelect<V>(table, field, where.sql, where.params);
  }

  getFieldSelect<V extends SQLiteDBValue = SQLiteDBValue>(
    table: string,
    field: string,
    select = '',
    params?: readonly SQLiteDBValue[],
  ): Promise<V> {
    return this.getFieldSql<V>(`SELECT ${field} FROM ${table}${wherePart(select)}`, params);
  }

  async getFieldSql<V extends SQLiteDBValue = SQLiteDBValue>(
    sql: string,
    params?: readonly SQLiteDBValue[],
  ): Promise<V> {
    return Object.values(await this.getRecordSql(sql, params))[0] as V;
  }

  async recordExists(table: string, conditions: SQLiteDBConditions): Promise<void> {
    await this.getRecord(table, conditions);
  }

  async recordExistsSelect(table: string, select = '', params: readonly SQLiteDBValue[] = []): Promise<void> {
    await this.getRecordSelect(table, select, params);
  }

  async recordExistsSql(sql: string, params?: readonly SQLiteDBValue[]): Promise<void> {
    await this.getRecordSql(sql, params);
  }

  // Counting

  countRecords(table: string, conditions?: SQLiteDBConditions): Promise<number> {
    const where = this.whereClause(conditions);
    return this.countRecordsSelect(table, where.sql, where.params);
  }

  countRecordsSelect(
    table: string,
    select = '',
    params?: readonly SQLiteDBValue[],
    countItem = "COUNT('x')",
  ): Promise<number> {
    return this.countRecordsSql(`SELECT ${countItem} FROM ${table}${wherePart(select)}`, params);
  }

  async countRecordsSql(sql: string, params?: readonly SQLiteDBValue[]): Promise<number> {
    const count = await this.getFieldSql(sql, params);
    return typeof count === 'number' && count > 0 ? count : 0;
  }

  // Writing

  /** Stores the record in place of one with the same key. Gives its row id. */
  async insertRecord<T extends SQLiteDBData<T>>(table: string, data: T): Promise<number> {
    const { sql, params } = this.getSqlInsertQuery(table, data);
    return (await this.execute(sql, params)).insertId ?? 0;
  }

  /** Stores all records, or none. */
  async insertRecords<T extends SQLiteDBData<T>>(table: string, dataObjects: readonly T[]): Promise<void> {
    if (!Array.isArray(dataObjects)) {
      throw new CoreError('Invalid parameter supplied to insertRecords, it should be an array.');
    }
    await this.executeBatch(
      dataObjects.map((data: T) => {
        const { sql, params } = this.getSqlInsertQuery(table, data);
        return [sql, params] as const;
      }),
    );
  }

  /** Copies rows from another table. A row whose key is taken fails the whole copy. */
  async insertRecordsFrom(table: string, source: string, conditions?: SQLiteDBConditions, fields = '*'): Promise<void> {
    const { sql, params } = this.whereClause(conditions);
    await this.execute(`INSERT INTO ${table} SELECT ${fields} FROM ${source} WHERE ${sql}`, params);
  }

  /** Gives the number of changed rows. Without conditions it changes all. */
  updateRecords<T extends SQLiteDBData<T>>(table: string, data: T, conditions?: SQLiteDBConditions): Promise<number> {
    const where = this.whereClause(conditions);
    return this.updateRecordsWhere(table, data, where.sql, where.params);
  }

  async updateRecordsWhere<T extends SQLiteDBData<T>>(
    table: string,
    data: T,
    where?: string,
    whereParams: readonly SQLiteDBValue[] = [],
  ): Promise<number> {
    this.formatDataToInsert(data);
    const fields = Object.keys(data ?? {});
    if (!fields.length) {
      return 0;
    }
    const sql = `UPDATE ${table} SET ${fields.map((field) => `${field} = ?`).join(', ')}${wherePart(where)}`;
    const params = this.formatDataToSQLParams(data);
    return (await this.execute(sql, where ? [...params, ...whereParams] : params)).rowsAffected;
  }

  /** Gives the number of deleted rows. Without conditions it deletes all. */
  async deleteRecords(table: string, conditions?: SQLiteDBConditions): Promise<number> {
    if (!conditions) {
      return (await this.execute(`DELETE FROM ${table}`)).rowsAffected;
    }
    const where = this.whereClause(conditions);
    return this.deleteRecordsSelect(table, where.sql, where.params);
  }

  deleteRecordsList(table: string, field: string, values: readonly (SQLiteDBValue | undefined)[]): Promise<number> {
    const where = this.whereClauseList(field, values);
    return this.deleteRecordsSelect(table, where.sql, where.params);
  }

  async deleteRecordsSelect(table: string, select = '', params?: readonly SQLiteDBValue[]): Promise<number> {
    return (await this.execute(`DELETE FROM ${table}${wherePart(select)}`, params)).rowsAffected;
  }
}

function wherePart(select?: string): string {
  return select ? ` WHERE ${select}` : '';
}
