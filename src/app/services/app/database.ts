import type { SQLiteDB, TableSchema } from '@/classes/sqlitedb';
import { CoreDB } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';

export const DBNAME = 'TavlinMobile';
export const SCHEMA_VERSIONS_TABLE_NAME = 'schema_versions';

export const SCHEMA_VERSIONS_TABLE_SCHEMA: TableSchema = {
  name: SCHEMA_VERSIONS_TABLE_NAME,
  columns: [
    { name: 'name', type: 'TEXT', primaryKey: true },
    { name: 'version', type: 'INTEGER' },
  ],
};

/** The tables that one service keeps in the app database. */
export interface AppDbSchema {
  /** The class name of the service. */
  name: string;
  /** From 1 on; a higher one than the stored one makes the installation run again. */
  version: number;
  tables?: TableSchema[];
  /** Brings existing data to this version. It may find data that is already there, after a start that broke off. */
  migrate?(db: SQLiteDB, oldVersion: number): Promise<void>;
}

export interface SchemaVersionRecord {
  name: string;
  version: number;
}

/** By the names of the schemas. Only a new database lacks their table; to look for it first would hold up each start. */
export async function readSchemaVersions(db: SQLiteDB): Promise<Map<string, number>> {
  const read = () => db.getAllRecords<SchemaVersionRecord>(SCHEMA_VERSIONS_TABLE_NAME);
  const records = await read().catch(async () => {
    await db.createTableFromSchema(SCHEMA_VERSIONS_TABLE_SCHEMA);
    return read();
  });
  return new Map(records.map(({ name, version }) => [name, version]));
}

/** The database of everything that belongs to no single site. */
export class CoreAppDatabase {
  protected readonly logger = CoreLogger.getInstance('CoreAppProvider');
  readonly db = CoreDB.instance.getDB(DBNAME);
  /** Read once: a question for each service would make the start longer. */
  protected readonly installedVersions = this.readVersions();

  async install(schema: AppDbSchema): Promise<void> {
    this.logger.debug(`Apply schema to app DB: ${schema.name}`);

    const installedVersions = await this.installedVersions;
    const oldVersion = installedVersions.get(schema.name) ?? 0;
    if (oldVersion >= schema.version) {
      return;
    }

    this.logger.debug(`Migrating schema '${schema.name}' of app DB from version ${oldVersion} to ${schema.version}`);
    if (schema.tables) {
      await this.db.createTablesFromSchema(schema.tables);
    }
    await schema.migrate?.(this.db, oldVersion);
    await this.db.insertRecord(SCHEMA_VERSIONS_TABLE_NAME, { name: schema.name, version: schema.version });
    installedVersions.set(schema.name, schema.version);
  }

  protected async readVersions(): Promise<Map<string, number>> {
    try {
      return await readSchemaVersions(this.db);
    } catch (error) {
      this.logger.error('Could not read the versions of the schemas', error);
      return new Map();
    }
  }
}
