export interface WebIntentActivity {
  action: string;
  url: string;
  type?: string;
}

/** Hands things to other apps; Android only. */
export abstract class DeviceWebIntent {
  /** The action that shows a URL. */
  abstract readonly ACTION_VIEW: string;

  abstract startActivity(activity: WebIntentActivity): Promise<void>;
}
