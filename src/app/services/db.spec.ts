/*
 * Checks how databases are opened, shared, emptied and deleted, how the app database installs
 * schemas, and how settings are stored. The handles are tested with the default client and with a
 * native one whose device refuses to open a damaged file. Where something has to outlast the app,
 * `restartClient` comes between writing and reading, so that the answer can't come from the old
 * client's memory.
 */
import { CoreApp, CoreConfig, CoreDB } from '@/singletons/companions';
import { DeviceSQLite, SQLiteDatabaseConfig, SQLiteObject } from '@/device/sqlite';
import { restartClient, setUpClient } from '@testing/client';
import { nativeApp, TestSQLite } from '@testing/device';
import type { AppDbSchema } from './app/database';

describe('the databases of the client', () => {
  setUpClient();

  it('have one handle for each name; a second one shares the file', async () => {
    const db = CoreDB.instance.getDB('Site-1');
    expect(CoreDB.instance.getDB('Site-1')).toBe(db);
    await db.createTable('a', [{ name: 'x' }]);

    // The new handle also takes the place of the first one in the map, so later requests without
    // `forceNew` get this one. It finds the table that the first handle made, which shows that
    // both work on the same file.
    const other = CoreDB.instance.getDB('Site-1', true);
    expect(other).not.toBe(db);
    await other.insertRecord('a', { x: 1 });
    expect(await db.countRecords('a')).toBe(1);
  });

  it('are empty after they were deleted', async () => {
    const db = CoreDB.instance.getDB('Site-1');
    await db.createTable('plain', [{ name: 'x' }]);
    // The name holds a space and quotes, so it has to be quoted again wherever a statement is
    // built from it. The automatic key makes SQLite add a table of its own, `sqlite_sequence`,
    // which a plain DROP TABLE refuses.
    await db.createTable('"strange ""name"', [{ name: 'id', type: 'INTEGER', primaryKey: true, autoIncrement: true }]);
    await db.execute('CREATE INDEX places ON plain (x)');

    await CoreDB.instance.deleteDB('Site-1');
    // The first call took the handle out of the map. Deleting again, or deleting a name that was
    // never opened, finds none and must pass quietly.
    await CoreDB.instance.deleteDB('Site-1');
    await CoreDB.instance.deleteDB('never opened');
    expect(CoreDB.instance.getDB('Site-1')).not.toBe(db);
    // `sqlite_master` lists tables and indexes alike, so 0 means that neither the index nor
    // SQLite's own table is left.
    expect(await CoreDB.instance.getDB('Site-1').countRecords('sqlite_master')).toBe(0);
  });

  it('can be deleted when they are damaged', async () => {
    const db = CoreDB.instance.getDB('Site-1');
    await db.createTable('a', [{ name: 'x' }]);
    await db.execute('PRAGMA writable_schema = on');
    await db.execute("UPDATE sqlite_master SET sql = 'nonsense'");
    // Makes SQLite read the edited schema again. Until then it would go on with the intact one
    // that it holds in memory, and the count below would succeed.
    await db.execute('PRAGMA writable_schema = reset');
    await expect(db.countRecords('a')).rejects.toThrow('malformed');

    await CoreDB.instance.deleteDB('Site-1');
    await CoreDB.instance.getDB('Site-1').createTable('a', [{ name: 'x' }]);
    expect(await CoreDB.instance.getDB('Site-1').countRecords('a')).toBe(0);
  });

  it('are enough for twenty sites that open at once', async () => {
    const open = async (site: number): Promise<void> => {
      const db = CoreDB.instance.getDB(`Site-${site}`);
      await db.createTable('a', [{ name: 'x' }]);
      await db.insertRecord('a', { x: site });
    };
    // All the databases are requested before the first has answered. Site 3 reading back its own
    // number shows that the writes did not get mixed up.
    await Promise.all(Array.from({ length: 20 }, (_, site) => open(site)));
    expect(await CoreDB.instance.getDB('Site-3').getField('a', 'x')).toBe(3);
  });
});

describe('a database of the device', () => {
  // Refuses to open the listed names until they are deleted. Opening works again only if the
  // deletion really got through to the device.
  class DamagedSQLite extends TestSQLite {
    damaged = ['Site-1'];

    override async create(config: SQLiteDatabaseConfig): Promise<SQLiteObject> {
      if (this.damaged.includes(config.name)) {
        throw new Error('file is not a database');
      }
      return super.create(config);
    }

    override async deleteDatabase(config: SQLiteDatabaseConfig): Promise<void> {
      this.damaged = this.damaged.filter((name) => name !== config.name);
      await super.deleteDatabase(config);
    }
  }

  setUpClient(nativeApp('android'), { provide: DeviceSQLite, useClass: DamagedSQLite });

  it('can be deleted when it is too damaged to be opened', async () => {
    await expect(CoreDB.instance.getDB('Site-1').countRecords('sqlite_master')).rejects.toThrow('not a database');
    // Waiting for the handle to be ready fails here, so `deleteDB` skips closing it but still
    // deletes the file and forgets the handle.
    await CoreDB.instance.deleteDB('Site-1');
    expect(await CoreDB.instance.getDB('Site-1').countRecords('sqlite_master')).toBe(0);
  });
});

describe('the app database', () => {
  setUpClient();

  // The table is the same in each version; tests vary just the number and the migration.
  function schema(version: number, migrate?: AppDbSchema['migrate']): AppDbSchema {
    return { name: 'Shelf', version, tables: [{ name: 'books', columns: [{ name: 'title' }] }], migrate };
  }

  it('installs each version of a schema once', async () => {
    const migrations: number[] = [];
    const migrate = async (_: unknown, oldVersion: number): Promise<void> => void migrations.push(oldVersion);
    await CoreApp.instance.createTablesFromSchema(schema(1, migrate));
    await CoreApp.instance.getDB().insertRecord('books', { title: 'Atlas' });

    await restartClient();
    await CoreApp.instance.createTablesFromSchema(schema(1, migrate));
    // Goes from 1 to 3 in a single migration, which is told the old version 1. The request for 2
    // after it is below what is installed and does nothing, so the list stays at 0 and 1.
    await CoreApp.instance.createTablesFromSchema(schema(3, migrate));
    await CoreApp.instance.createTablesFromSchema(schema(2, migrate));
    expect(migrations).toEqual([0, 1]);
    expect(await CoreApp.instance.getDB().getField('books', 'title')).toBe('Atlas');
  });

  it('tries a failed migration again', async () => {
    const failing = CoreApp.instance.createTablesFromSchema(schema(1, () => Promise.reject(new Error('disk'))));
    await expect(failing).rejects.toThrow('disk');
    // The version is the same as in the failed attempt. It would be skipped if that attempt had
    // been recorded as installed.
    const again = vi.fn(async () => undefined);
    await CoreApp.instance.createTablesFromSchema(schema(1, again));
    expect(again).toHaveBeenCalledOnce();
  });
});

describe('app settings', () => {
  setUpClient();

  it('keep the type of their value across a restart', async () => {
    await CoreConfig.instance.set('size', 0);
    await CoreConfig.instance.set('name', 'one');
    await CoreConfig.instance.set('name', '1');
    await CoreConfig.instance.set('nothing', undefined as never);

    await restartClient();
    // A stored 0 is a value, so the default of 5 is not used. In the same way '1' stays a string,
    // and undefined comes back as null instead of giving way to the default.
    expect(await CoreConfig.instance.get('size', 5)).toBe(0);
    expect(await CoreConfig.instance.get('name')).toBe('1');
    expect(await CoreConfig.instance.get('nothing', 5)).toBeNull();
    expect(await CoreApp.instance.getDB().countRecords('core_config', { name: 'name' })).toBe(1);
  });

  it('have a default only when there is no value', async () => {
    await CoreConfig.instance.set('name', 'one');
    await CoreConfig.instance.delete('name');
    // Deleting a setting that is already gone does not fail.
    await CoreConfig.instance.delete('name');
    // False is a default like any other. Reading fails only when no default is given at all.
    expect(await CoreConfig.instance.get('name', false)).toBe(false);
    await expect(CoreConfig.instance.get('name')).rejects.toThrow('No records found.');
  });
});
