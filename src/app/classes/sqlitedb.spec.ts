/*
 * Checks the handle at three levels: what statements do to stored rows, which SQL text the
 * builders give, and which calls reach a device plugin. The first group fills a table before each
 * test and reads changes back through the same handle, so its writes and reads confirm each other.
 * The second compares text and bound values without making a table. The last one swaps in a plugin
 * that records its calls, which shows their exact order and arguments.
 */
import { SQLite } from '@/singletons/platform';
import { CoreDB } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { SQLiteDB, type SQLiteDBStatement, type TableSchema } from './sqlitedb';

/**
 * The empty unique key must vanish from the statement, as `UNIQUE ()` is not valid SQL. `note` has
 * no type, so a number stays a number, and its default carries its own SQL quotes.
 */
const PEOPLE: TableSchema = {
  name: 'people',
  columns: [
    { name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true },
    { name: 'name', type: 'TEXT', notNull: true },
    { name: 'age', type: 'INTEGER', check: 'age < 200' },
    { name: 'note', default: "'none'" },
  ],
  uniqueKeys: [['name', 'age'], []],
};

describe('a database handle', () => {
  setUpClient();
  let db: SQLiteDB;

  beforeEach(async () => {
    db = CoreDB.instance.getDB('school');
    await db.createTablesFromSchema([PEOPLE]);
    // Bo's null age and Çelik's and D'Arcy's shared 25 give the conditions something to tell
    // apart. The quote and the emoji in the last name must come back unchanged through a bound
    // value. The first three rows leave out `note` and get its default.
    await db.insertRecords('people', [
      { id: 1, name: 'Ana', age: 30 },
      { id: 2, name: 'Bo', age: null },
      { id: 3, name: 'Çelik', age: 25 },
      { id: 4, name: "D'Arcy ✍🏽", age: 25, note: 1.5 },
    ]);
  });

  // Keeps the order of the rows, so the expectations check order as well as content.
  const ids = async (rows: Promise<object[]>): Promise<unknown[]> =>
    (await rows).map((row) => (row as { id: number }).id);

  it('finds the rows whose fields have the given values, null included', async () => {
    expect(await ids(db.getRecords('people', { age: null }))).toEqual([2]);
    expect(await ids(db.getRecords('people', { age: 25, name: 'Çelik' }))).toEqual([3]);
    expect(await ids(db.getRecords('people', {}))).toEqual([1, 2, 3, 4]);
    expect(await ids(db.getAllRecords('people'))).toEqual([1, 2, 3, 4]);
    // With null in the list the condition becomes `age IS NULL OR age = ?`, which finds Bo and
    // Ana. A null bound inside `IN` would match nothing.
    expect(await ids(db.getRecordsList('people', 'age', [null, 30]))).toEqual([1, 2]);
    expect(await ids(db.getRecordsList('people', 'age', [null]))).toEqual([2]);
    expect(await ids(db.getRecordsList('people', 'age', []))).toEqual([]);
    expect(await db.getRecord('people', { id: 4 })).toEqual({ id: 4, name: "D'Arcy ✍🏽", age: 25, note: 1.5 });
  });

  // Sorted downwards the ids are 4, 3, 2, 1. From 2 with count 0 becomes `LIMIT 2, -1`, which
  // gives all that follow: 2 and 1. Negative numbers are raised to 0, so the last case has no
  // LIMIT at all.
  it.each([
    [0, 1, [4]],
    [1, 2, [3, 2]],
    [2, 0, [2, 1]],
    [-1, -1, [4, 3, 2, 1]],
  ])('gives sorted rows from %i on, at most %i', async (from, count, expected) => {
    expect(await ids(db.getRecords('people', {}, 'id DESC', '*', from, count))).toEqual(expected);
  });

  it('tells a missing row from an empty value', async () => {
    const missing = 'No records found.';
    await expect(db.getRecord('people', { id: 9 })).rejects.toThrow(missing);
    await expect(db.getField('people', 'name', { id: 9 })).rejects.toThrow(missing);
    await expect(db.recordExists('people', { id: 9 })).rejects.toThrow(missing);
    await expect(db.tableExists('persons')).rejects.toThrow(missing);
    await db.tableExists('people');
    // An aggregate gives one row even when it has nothing to add up. Bo's age is null, so the sum
    // is a null in a row that exists, and the call resolves instead of failing.
    expect(await db.getFieldSql('SELECT SUM(age) FROM people WHERE id = ?', [2])).toBeNull();
    expect(await db.countRecords('people', { id: 9 })).toBe(0);
    // Ages 30, 25 and 25 count; Bo's null is not greater than 20.
    expect(await db.countRecordsSelect('people', 'age > ?', [20])).toBe(3);
  });

  it('replaces a row of the same key, and leaves absent fields to their defaults', async () => {
    // Replacing removes the old row whole, so Ana's age of 30 doesn't survive: the two undefined
    // fields are left out of the statement and get null and 'none'.
    expect(await db.insertRecord('people', { id: 1, name: 'Ann', age: undefined, note: undefined })).toBe(1);
    expect(await db.getRecord('people', { id: 1 })).toEqual({ id: 1, name: 'Ann', age: null, note: 'none' });
    // Without an id the key continues after the highest one used, 4.
    expect(await db.insertRecord('people', { name: 'New' })).toBe(5);
  });

  // The steps build on each other: the deletions at the end add up to the four rows, 2 and then 2,
  // and leave nothing for the last call.
  it('counts the rows that an update or a deletion changed', async () => {
    expect(await db.updateRecords('people', { note: 'x' }, { age: 25 })).toBe(2);
    expect(await db.updateRecords('people', { note: 'y' }, { age: 99 })).toBe(0);
    // Once the undefined field is removed there is nothing to set, so no statement runs.
    expect(await db.updateRecords('people', { note: undefined })).toBe(0);
    expect(await db.updateRecords('people', { note: 'z' })).toBe(4);
    expect(await db.updateRecordsWhere('people', { note: 'w' }, 'age > ?', [26])).toBe(1);
    // An empty list must delete nothing, whereas the empty conditions two steps below match every
    // row.
    expect(await db.deleteRecordsList('people', 'id', [])).toBe(0);
    expect(await db.deleteRecordsList('people', 'id', [1, 2])).toBe(2);
    expect(await db.deleteRecords('people', {})).toBe(2);
    expect(await db.deleteRecords('people')).toBe(0);
  });

  it('stores all records of a batch or none', async () => {
    const good = { id: 7, name: 'Eve', age: 20 };
    // The first record is valid and would be stored alone; the null name of the second one undoes
    // it too, which leaves the four rows from the setup.
    await expect(db.insertRecords('people', [good, { id: 8, name: null, age: 1 }, good])).rejects.toThrow('NOT NULL');
    expect(await db.countRecords('people')).toBe(4);

    await db.insertRecords('people', []);
    await expect(db.insertRecords('people', good as never)).rejects.toThrow('should be an array');

    // The next statement is not part of the failed transaction.
    await db.insertRecord('people', good);
    expect(await db.countRecords('people')).toBe(5);
  });

  it('lets nothing between the statements of a batch', async () => {
    // The batch is not awaited here, so that the insertion below starts while it is under way. Its
    // `catch` is attached at once and turns the expected failure into a value.
    const half = db.executeBatch(['DELETE FROM people', 'INSERT INTO nowhere VALUES (1)']).catch(() => 'failed');
    const other = db.insertRecord('people', { id: 9, name: 'Written meanwhile' });
    expect(await half).toBe('failed');
    await other;
    // The deletion is undone, giving 4 rows, and the separate insertion adds one. Had it run
    // inside the batch's transaction, it would have been undone as well, leaving 4.
    expect(await db.countRecords('people')).toBe(5);
  });

  it('copies rows into another table, all or none', async () => {
    await db.createTableFromSchema({ ...PEOPLE, name: 'copies' });
    await db.insertRecordsFrom('copies', 'people', { age: 25 });
    expect(await ids(db.getAllRecords('copies'))).toEqual([3, 4]);
    // Copying uses a plain INSERT, not a replacing one. Rows 3 and 4 are already there, so the
    // statement fails and rows 1 and 2 are not kept either.
    await expect(db.insertRecordsFrom('copies', 'people')).rejects.toThrow('UNIQUE');
    expect(await db.countRecords('copies')).toBe(2);
  });

  it('sees the columns of a table that was made anew', async () => {
    // Creation skips a table that exists, so the old one has to go first for the new columns to
    // take effect.
    await db.dropTable('people');
    await db.createTable('people', [{ name: 'id' }, { name: 'house', default: 0 }]);
    await db.insertRecord('people', { id: 'a' });
    expect(await db.getRecord('people', {})).toEqual({ id: 'a', house: 0 });
  });
});

describe('the pieces of statements', () => {
  setUpClient();
  // A function, since the body of `describe` runs while tests are collected, before any of them
  // starts.
  const db = (): SQLiteDB => CoreDB.instance.getDB('pieces');

  // `autoIncrement` without `primaryKey` leaves no trace, and the empty unique key and the foreign
  // key without columns are dropped. Defaults of 0 and null are both written, because only
  // undefined means no default.
  it('declare a table with all its constraints', () => {
    expect(
      db().buildCreateTableSql(
        'marks',
        [
          { name: 'id', type: 'INTEGER', autoIncrement: true, unique: true },
          { name: 'mark', notNull: true, check: 'mark > 0', default: 0 },
          { name: 'user', default: null },
        ],
        ['id', 'mark'],
        [['mark', 'user'], []],
        [
          { columns: ['user'], table: 'people', foreignColumns: ['id'], actions: 'ON DELETE CASCADE' },
          { columns: [], table: 'nobody' },
        ],
        'mark < 11',
      ),
    ).toBe(
      'CREATE TABLE IF NOT EXISTS marks (id INTEGER UNIQUE, mark NOT NULL CHECK (mark > 0) DEFAULT 0, ' +
        'user DEFAULT null, PRIMARY KEY (id, mark), UNIQUE (mark, user), CHECK (mark < 11), ' +
        'FOREIGN KEY (user) REFERENCES people (id) ON DELETE CASCADE)',
    );
  });

  // Each case builds its piece from a handle passed in when the test runs. Nulls never appear
  // among the parameters: they turn into `IS NULL`, so the number of placeholders equals the
  // number of bound values.
  it.each<[string, (db: SQLiteDB) => SQLiteDBStatement, SQLiteDBStatement]>([
    ['no conditions', (db) => db.whereClause(), { sql: '1 = 1', params: [] }],
    ['a null', (db) => db.whereClause({ a: null, b: 5 }), { sql: 'a IS NULL AND b = ?', params: [5] }],
    ['no values', (db) => db.whereClauseList('a', []), { sql: '1 = 2', params: [] }],
    [
      'values with nulls',
      (db) => db.whereClauseList('a', [null, 3, null, 4]),
      { sql: 'a IS NULL OR a IN (?,?)', params: [3, 4] },
    ],
    ['equal to none', (db) => db.getInOrEqual([]), { sql: '', params: [] }],
    ['null for none', (db) => db.getInOrEqual([], false, null), { sql: ' IS NOT NULL', params: [] }],
    ['0 for none', (db) => db.getInOrEqual([], true, 0), { sql: '= ?', params: [0] }],
    ['not one', (db) => db.getInOrEqual('x', false), { sql: '<> ?', params: ['x'] }],
    ['not several', (db) => db.getInOrEqual([1, 2], false), { sql: 'NOT IN (?,?)', params: [1, 2] }],
  ])('say %s', (_, build, expected) => {
    expect(build(db())).toEqual(expected);
  });
});

describe('inside a native app', () => {
  setUpClient();

  it("a handle works on the device's SQLite, and keeps failing when that does not open", async () => {
    // No plugin has been set yet, so opening fails. The constructor doesn't throw; the failure
    // comes out at the first operation.
    await expect(new SQLiteDB('x').countRecords('people')).rejects.toThrow('not available');

    const calls: unknown[] = [];
    const rows = { length: 1, item: () => ({ id: 1 }) };
    // Each method notes its call in the shared list, and `executeSql` answers with the one row
    // that `getRecord` needs to succeed.
    const database = {
      open: async () => calls.push('open'),
      close: async () => calls.push('close'),
      executeSql: async (...args: unknown[]) => (calls.push(args), { rows, rowsAffected: 0 }),
      sqlBatch: async (statements: unknown) => calls.push(statements),
    };
    // Has to be in place before the next handle is made, because the constructor already starts
    // opening.
    SQLite.setInstance({ create: async (config) => (calls.push(config), database), deleteDatabase: async () => 0 });

    const db = new SQLiteDB('Site-1');
    expect(await db.getRecord('people', { id: 1 })).toEqual({ id: 1 });
    await db.insertRecords('people', [{ id: 2 }]);
    await db.close();
    await db.open();
    // Creating the database opens it, so 'open' shows up only after 'close'. Reading one row adds
    // `LIMIT 0, 1`, and even a single record of `insertRecords` travels as a batch.
    expect(calls).toEqual([
      { name: 'Site-1', location: 'default' },
      ['SELECT * FROM people WHERE id = ? LIMIT 0, 1', [1]],
      [['INSERT OR REPLACE INTO people (id) VALUES (?)', [2]]],
      'close',
      'open',
    ]);
  });
});
