import type { CoreSite } from '@/classes/site';
import type { CoreLogger } from '@/singletons/logger';
import { SCHEMA_VERSIONS_TABLE_NAME, readSchemaVersions } from '../app/database';
import { SiteDbSchema, siteSchemas } from './schemas';

/** Brings the databases of sites up to date. */
export class CoreSiteMigrations {
  /** Schemas that arrived after the start, from plugins of sites. */
  protected readonly pluginsSiteSchemas = new Map<string, SiteDbSchema>();
  protected readonly siteSchemasMigration = new Map<string, Promise<void>>();

  constructor(protected readonly logger: CoreLogger) {}

  migrateSiteSchemas(site: CoreSite): Promise<void> {
    if (!site.id) {
      return Promise.resolve();
    }
    const siteId = site.id;
    let migration = this.siteSchemasMigration.get(siteId);
    if (!migration) {
      this.logger.debug(`Migrating all schemas of ${siteId}`);
      // Removed after a failure too, so that the next call tries again.
      migration = this.applySiteSchemas(site, siteSchemas).finally(() => this.siteSchemasMigration.delete(siteId));
      this.siteSchemasMigration.set(siteId, migration);
    }
    return migration;
  }

  async applySiteSchemas(site: CoreSite, schemas: ReadonlyMap<string, SiteDbSchema>): Promise<void> {
    const versions = await readSchemaVersions(site.getDb());

    await Promise.all(
      [...schemas.values()].map(async (schema) => {
        const oldVersion = versions.get(schema.name) ?? 0;
        if (oldVersion >= schema.version || (schema.siteId && schema.siteId !== site.id)) {
          return;
        }
        this.logger.debug(
          `Migrating schema '${schema.name}' of ${site.id} from version ${oldVersion} to ${schema.version}`,
        );
        await this.applySiteSchema(site, schema, oldVersion);
      }),
    );
  }

  async applySiteSchema(site: CoreSite, schema: SiteDbSchema, oldVersion: number): Promise<void> {
    if (!site.id) {
      return;
    }
    const db = site.getDb();
    if (schema.tables) {
      await db.createTablesFromSchema(schema.tables);
    }
    await schema.migrate?.(db, oldVersion, site.id);
    await db.insertRecord(SCHEMA_VERSIONS_TABLE_NAME, { name: schema.name, version: schema.version });
  }

  /** Adds the schema of a plugin to one site. */
  async registerSiteSchema(site: CoreSite, schema: SiteDbSchema): Promise<void> {
    schema.siteId = site.getId();
    try {
      await this.applySiteSchemas(site, new Map([[schema.name, schema]]));
    } finally {
      this.pluginsSiteSchemas.set(schema.name, schema);
    }
  }

  getSiteTableSchemasToClear(site: CoreSite): string[] {
    return [...siteSchemas.values(), ...this.pluginsSiteSchemas.values()]
      .filter((schema) => !schema.siteId || schema.siteId === site.id)
      .flatMap((schema) => schema.canBeCleared ?? []);
  }
}
