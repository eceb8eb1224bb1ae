import type { CorePageStack } from '@/core/content-links/services/delegate';
import { CoreNavigator } from '@/singletons/companions';

/** Opens an event. One that only the device has is still being written. */
export function openEventPage(eventId: number, courseId: number | null, pages: CorePageStack = CoreNavigator.instance) {
  if (eventId < 0) {
    openEditPage({ eventId, courseId }, pages);
  } else {
    void pages.push('AddonCalendarEventPage', { id: eventId });
  }
}

/** Opens the form for an event; without an id for a new one. */
export function openEditPage(
  { courseId, ...params }: { eventId?: number; courseId?: number | null; timestamp?: number },
  pages: CorePageStack = CoreNavigator.instance,
): void {
  void pages.push('AddonCalendarEditEventPage', { ...params, ...(courseId && { courseId }) });
}
