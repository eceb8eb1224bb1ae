import { CoreDB } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import type { SQLiteDB, TableSchema } from './sqlitedb';

const PEOPLE: TableSchema = {
  name: 'people',
  columns: [
    { name: 'id', type: 'INTEGER', primaryKey: true },
    { name: 'name', type: 'TEXT', notNull: true },
    { name: 'age', type: 'INTEGER' },
    { name: 'note' },
  ],
};

describe('a database handle', () => {
  setUpClient();
  let db: SQLiteDB;

  beforeEach(async () => {
    db = CoreDB.instance.getDB('school');
    await db.createTablesFromSchema([PEOPLE]);
    await db.insertRecords('people', [
      { id: 1, name: 'Ana', age: 30 },
      { id: 2, name: 'Bo', age: null },
      { id: 3, name: 'Çelik', age: 25 },
      { id: 4, name: "D'Arcy ✍🏽", age: 25 },
    ]);
  });

  async function ids(rows: Promise<{ id: number }[]>): Promise<number[]> {
    return (await rows).map((row) => row.id);
  }

  it('finds the rows whose fields have the given values, null included', async () => {
    expect(await ids(db.getRecords('people', { age: null }))).toEqual([2]);
    expect(await ids(db.getRecords('people', { age: 25, name: 'Çelik' }))).toEqual([3]);
    expect(await ids(db.getRecords('people', {}))).toEqual([1, 2, 3, 4]);
    expect(await ids(db.getAllRecords('people'))).toEqual([1, 2, 3, 4]);
    expect(await db.getRecord('people', { id: 4 })).toEqual({ id: 4, name: "D'Arcy ✍🏽", age: 25, note: null });
  });
});
