/** A way in which a site sends notifications: by e-mail, to the app ... */
export interface CoreNotificationProcessor {
  name: string;
  displayname: string;
}

/** How one kind of notification goes through one processor. */
export interface CoreNotificationProcessorSetting {
  name: string;
  displayname: string;
  locked: boolean;
  lockedmessage?: string;
  loggedin: { checked: boolean };
  loggedoff: { checked: boolean };
}

export interface CoreNotificationPreference {
  displayname: string;
  preferencekey: string;
  processors: CoreNotificationProcessorSetting[];
}

export interface CoreNotificationComponent {
  displayname: string;
  notifications: CoreNotificationPreference[];
}

export interface CoreNotificationComponentOfProcessor {
  displayname: string;
  notifications: (CoreNotificationPreference & { currentProcessor: CoreNotificationProcessorSetting })[];
}

/** The kinds of notification that a processor can carry, each with its settings for that processor. */
export function componentsOfProcessor(
  processorName: string,
  components: readonly CoreNotificationComponent[],
): CoreNotificationComponentOfProcessor[] {
  return components
    .map((component) => ({
      ...component,
      notifications: component.notifications.flatMap((notification) => {
        const currentProcessor = notification.processors.find(({ name }) => name === processorName);
        return currentProcessor ? [{ ...notification, currentProcessor }] : [];
      }),
    }))
    .filter(({ notifications }) => notifications.length);
}
