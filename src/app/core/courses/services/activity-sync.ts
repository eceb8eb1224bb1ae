import type { CoreOutboxEntry } from '@/services/sync/outbox';
import { CoreOutboxPlace, CoreOutboxSync } from '@/services/sync/outbox-sync';
import { CoreCourse, CoreCourseModuleViewedData } from './course';

/** Sends what people do in one type of activity. The ticks of its course follow. */
export abstract class CoreActivityOutboxSync<
  Data extends object,
  Place extends CoreOutboxPlace = CoreOutboxPlace,
> extends CoreOutboxSync<Data, Place> {
  /** The module that a change may complete; nothing for what is done to the work of others. */
  protected abstract placeOf(entry: CoreOutboxEntry<Data>): CoreCourseModuleViewedData | undefined;

  protected override async delivered(entry: CoreOutboxEntry<Data>, siteId: string): Promise<void> {
    const place = this.placeOf(entry);
    if (place) {
      await CoreCourse.instance.moduleMayBeDone(place.courseId, place.cmId, siteId);
    }
  }
}
