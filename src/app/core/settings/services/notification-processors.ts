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

/** Whether the user is signed in to the site when the notification comes. */
export type CoreNotificationState = (typeof NOTIFICATION_STATES)[number];

export const NOTIFICATION_STATES = ['loggedin', 'loggedoff'] as const;

/** The preferences that say so to the site: it keeps one list of processors for each kind and state. */
export function processorsInUse(
  { preferencekey, processors }: CoreNotificationPreference,
  states: readonly CoreNotificationState[],
): Record<string, string> {
  const namesIn = (state: CoreNotificationState) =>
    processors.filter((processor) => processor[state].checked).map(({ name }) => name);
  return Object.fromEntries(states.map((state) => [`${preferencekey}_${state}`, namesIn(state).join(',') || 'none']));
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
