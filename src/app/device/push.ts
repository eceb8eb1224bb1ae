export interface PushChannel {
  id: string;
  /** The name that the system shows. */
  description: string;
  importance: number;
}

/** Push notifications: the groups in which Android shows them. */
export abstract class DevicePush {
  /** Doing it again with the same id renames the channel. */
  abstract createChannel(channel: PushChannel): Promise<void>;
}
