import { noteFirstScreen } from '@/first-screen';
import { CoreApp } from '@/singletons/companions';
import { CoreLogger } from '@/singletons/logger';
import {
  APP_SCHEMA,
  CURRENT_SITE_TABLE_NAME,
  CoreCurrentSiteRow,
  CoreSitesTableRow,
  SITES_TABLE_NAME,
} from './database';

/** The rows of the stored sites, and the one that says which is current. */
export class CoreSitesStore {
  protected readonly logger = CoreLogger.getInstance('CoreSitesStore');
  protected readonly appDB = CoreApp.instance.getDB();
  /** Never fails: after a failed install each operation meets the database's own error. */
  readonly ready = CoreApp.instance.createTablesFromSchema(APP_SCHEMA).catch(() => undefined);
  /** What the row of the current site says, where that is certain. */
  protected storedCurrent?: string;

  async row(siteId: string): Promise<CoreSitesTableRow> {
    await this.ready;
    return this.appDB.getRecord<CoreSitesTableRow>(SITES_TABLE_NAME, { id: siteId });
  }

  async rows(): Promise<CoreSitesTableRow[]> {
    await this.ready;
    return this.appDB.getAllRecords<CoreSitesTableRow>(SITES_TABLE_NAME);
  }

  async count(): Promise<number> {
    await this.ready;
    return this.appDB.countRecords(SITES_TABLE_NAME);
  }

  async save(row: CoreSitesTableRow): Promise<void> {
    await this.ready;
    await this.appDB.insertRecord(SITES_TABLE_NAME, row);
  }

  async update(siteId: string, changes: Partial<CoreSitesTableRow>): Promise<void> {
    await this.ready;
    await this.appDB.updateRecords(SITES_TABLE_NAME, changes, { id: siteId });
  }

  async remove(siteId: string): Promise<void> {
    await this.ready;
    await this.appDB.deleteRecords(SITES_TABLE_NAME, { id: siteId });
    await this.overwriteDeleted();
  }

  /** The account stays, but nobody can act in its name until the user signs in again. */
  async forgetTokens(siteId: string, info: string | undefined): Promise<void> {
    await this.update(siteId, { token: '', privateToken: '', info, loggedOut: 1 });
    await this.overwriteDeleted();
  }

  /** Deleted values stay readable in the files of the database until their place is written again. */
  protected async overwriteDeleted(): Promise<void> {
    try {
      await this.appDB.execute('VACUUM');
      await this.appDB.execute('PRAGMA wal_checkpoint(TRUNCATE)');
    } catch (error) {
      // On a full device there is no room for the new copy. The account is gone all the same.
      this.logger.warn('What was deleted may stay in the files for a while', error);
    }
  }

  /** Fails when nobody is signed in. */
  async currentSiteId(): Promise<string> {
    await this.ready;
    const { siteId } = await this.appDB.getRecord<CoreCurrentSiteRow>(CURRENT_SITE_TABLE_NAME, { id: 1 });
    this.storedCurrent = siteId;
    return siteId;
  }

  /** The account that is current. Fails when nobody is signed in, or when it is gone. */
  async currentRow(): Promise<CoreSitesTableRow> {
    await this.ready;
    const row = await this.appDB.getRecordSelect<CoreSitesTableRow>(
      SITES_TABLE_NAME,
      `id = (SELECT siteId FROM ${CURRENT_SITE_TABLE_NAME} WHERE id = 1)`,
    );
    this.storedCurrent = row.id;
    return row;
  }

  async setCurrent(siteId: string): Promise<void> {
    noteFirstScreen('menu');
    if (siteId === this.storedCurrent) {
      // Each start opens the site that is current already, and would wait for the write.
      return;
    }
    this.storedCurrent = undefined;
    await this.ready;
    await this.appDB.insertRecord(CURRENT_SITE_TABLE_NAME, { id: 1, siteId });
    this.storedCurrent = siteId;
  }

  async clearCurrent(): Promise<void> {
    noteFirstScreen('sites');
    this.storedCurrent = undefined;
    await this.ready;
    await this.appDB.deleteRecords(CURRENT_SITE_TABLE_NAME, { id: 1 });
    // A sign-in that was still being written down has set it again meanwhile.
    this.storedCurrent = undefined;
  }
}
