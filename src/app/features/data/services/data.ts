import { Injectable } from '@angular/core';
import { CoreActivityAnswers, CoreActivityReadOptions } from '@/core/courses/services/activity-answers';
import { CoreActivityRecords } from '@/core/courses/services/activity-records';
import { CoreCourse } from '@/core/courses/services/course';
import { CoreCourseViews } from '@/core/courses/services/module-views';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreStatusAnswer, checkStatus } from '@/services/utils/utils/ws-errors';
import { CoreSites } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import type {
  AddonModDataAccess,
  AddonModDataCriterion,
  AddonModDataField,
  AddonModDataRecord,
  AddonModDataRefusal,
  AddonModDataSearch,
  AddonModDataSingleEntry,
  AddonModDataSiteEntries,
  AddonModDataSiteEntry,
  AddonModDataValue,
} from './data-records';

interface ListOptions extends CoreActivityReadOptions {
  /** 0 for everybody. */
  groupId?: number;
  /** The number of a field, or one of the site's own orders. */
  sort?: number;
  order?: 'ASC' | 'DESC';
  /** From 0. */
  page?: number;
  perPage?: number;
}

/** Databases and their entries, as the site has them. */
@Injectable({ providedIn: 'root' })
export class AddonModDataProvider {
  static readonly COMPONENT = 'mod_data';
  /** How many entries a page of the list has. */
  static readonly PER_PAGE = 25;
  /** The user has changed an entry, here or on the site. Carries an `AddonModDataEntryChangedData`. */
  static readonly ENTRY_CHANGED = 'addon_mod_data_entry_changed';

  private readonly databases = new CoreActivityRecords<AddonModDataRecord>(
    'mod_data_get_databases_by_courses',
    'databases',
  );
  private readonly answers = new CoreActivityAnswers(AddonModDataProvider.COMPONENT);

  getDatabase(courseId: number, cmId: number, options?: CoreReadOptions): Promise<AddonModDataRecord> {
    return this.databases.get(courseId, cmId, options);
  }

  async getFields(dataId: number, options: CoreActivityReadOptions): Promise<AddonModDataField[]> {
    const args = { databaseid: dataId };
    return (await this.answers.read<{ fields: AddonModDataField[] }>('mod_data_get_fields', args, options)).fields;
  }

  getAccessInformation(
    dataId: number,
    { groupId = 0, ...options }: CoreActivityReadOptions & { groupId?: number },
  ): Promise<AddonModDataAccess> {
    const args = { databaseid: dataId, groupid: groupId };
    return this.answers.read('mod_data_get_data_access_information', args, options);
  }

  /** One page of the entries; none after the last. */
  getEntries(dataId: number, options: ListOptions): Promise<AddonModDataSiteEntries> {
    return this.answers.read('mod_data_get_entries', toListArguments(dataId, options), options);
  }

  /** One page of what was searched for. */
  searchEntries(
    dataId: number,
    search: Pick<AddonModDataSearch, 'searchingAdvanced' | 'text' | 'advanced'>,
    options: ListOptions,
  ): Promise<AddonModDataSiteEntries> {
    const wanted = search.searchingAdvanced ? { advsearch: search.advanced.map(toPair) } : { search: search.text };
    return this.answers.read(
      'mod_data_search_entries',
      { ...toListArguments(dataId, options), ...wanted },
      // Nobody asks for it a second time without a network.
      options,
    );
  }

  getEntry(entryId: number, options: CoreActivityReadOptions): Promise<AddonModDataSingleEntry<AddonModDataSiteEntry>> {
    return this.answers.read('mod_data_get_entry', { entryid: entryId, returncontents: 1 }, options);
  }

  /** The user looks at an entry: who came by a link has seen the database too. */
  async logView({ id, course, coursemodule }: AddonModDataRecord): Promise<void> {
    const module = await CoreCourse.instance.getModule(coursemodule, course);
    await CoreCourseViews.instance.logModuleView('mod_data_view_database', { databaseid: id }, module, course);
  }

  // Changes. Each fails with the site's reason when it refuses, except for forms: their fields have reasons of their own.

  addEntry(
    dataId: number,
    groupId: number,
    values: readonly AddonModDataValue[],
    siteId?: string,
  ): Promise<AddonModDataRefusal & { newentryid: number }> {
    const data = values.map(toSiteValue);
    return this.write('mod_data_add_entry', { databaseid: dataId, groupid: groupId, data }, siteId);
  }

  updateEntry(
    entryId: number,
    values: readonly AddonModDataValue[],
    siteId?: string,
  ): Promise<AddonModDataRefusal & { updated: boolean }> {
    return this.write('mod_data_update_entry', { entryid: entryId, data: values.map(toSiteValue) }, siteId);
  }

  async deleteEntry(entryId: number, siteId?: string): Promise<void> {
    checkStatus(await this.write<CoreStatusAnswer>('mod_data_delete_entry', { entryid: entryId }, siteId));
  }

  async approveEntry(entryId: number, approve: boolean, siteId?: string): Promise<void> {
    const args = { entryid: entryId, approve: Number(approve) };
    checkStatus(await this.write<CoreStatusAnswer>('mod_data_approve_entry', args, siteId));
  }

  private async write<Reply>(method: string, args: Record<string, unknown>, siteId?: string): Promise<Reply> {
    return (await CoreSites.instance.getSite(siteId)).write<Reply>(method, args);
  }
}

export class AddonModData extends makeSingleton(AddonModDataProvider) {}

function toListArguments(
  dataId: number,
  { groupId = 0, sort, order, page = 0, perPage = AddonModDataProvider.PER_PAGE }: ListOptions,
): Record<string, unknown> {
  return {
    databaseid: dataId,
    groupid: groupId,
    returncontents: 1,
    ...(sort !== undefined && { sort }),
    ...(order && { order }),
    page,
    perpage: perPage,
  };
}

function toPair({ name, value }: AddonModDataCriterion): { name: string; value: string } {
  return { name, value: JSON.stringify(value) };
}

function toSiteValue({ value, ...place }: AddonModDataValue): Omit<AddonModDataValue, 'value'> & { value: string } {
  return { ...place, value: JSON.stringify(value) };
}
