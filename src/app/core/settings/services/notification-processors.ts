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

interface Preferences {
  components: readonly CoreNotificationComponent[];
}

/** The same preferences, but a kind of notification goes through a processor in these states, or doesn't. */
export function withProcessor<Data extends Preferences>(
  preferences: Data,
  { notification, processor }: { notification: CoreNotificationPreference; processor: CoreNotificationProcessor },
  states: readonly CoreNotificationState[],
  checked: boolean,
): Data {
  const changed = structuredClone(preferences);
  const setting = findKind(changed, notification)?.processors.find(({ name }) => name === processor.name);
  states.forEach((state) => setting && (setting[state].checked = checked));
  return changed;
}

/** The preferences that say so to the site: it keeps one list of processors for each kind and state. */
export function processorsInUse(
  preferences: Preferences,
  notification: CoreNotificationPreference,
  states: readonly CoreNotificationState[],
): Record<string, string> {
  const processors = findKind(preferences, notification)?.processors ?? [];
  const namesIn = (state: CoreNotificationState) =>
    processors.filter((processor) => processor[state].checked).map(({ name }) => name);
  return Object.fromEntries(
    states.map((state) => [`${notification.preferencekey}_${state}`, namesIn(state).join(',') || 'none']),
  );
}

function findKind(
  { components }: Preferences,
  { preferencekey }: CoreNotificationPreference,
): CoreNotificationPreference | undefined {
  return components.flatMap(({ notifications }) => notifications).find((kind) => kind.preferencekey === preferencekey);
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
