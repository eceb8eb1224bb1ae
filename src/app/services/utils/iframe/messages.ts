/** What a script inside a frame tells the app. */
export type CoreFrameMessage =
  { action: 'window_open'; url: string; name: string } | { action: 'link_clicked'; link: CoreFrameLink };

export interface CoreFrameLink {
  href: string;
  target?: string;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}

/** The message, if it is one for the app and complete. */
export function readFrameMessage(data: unknown): CoreFrameMessage | undefined {
  if (!isRecord(data) || data['environment'] !== 'radudiduz' || data['context'] !== 'iframe') {
    return undefined;
  }
  const { action, url, name, link } = data;
  if (action === 'window_open' && typeof url === 'string') {
    return { action, url, name: typeof name === 'string' ? name : '' };
  }
  if (action === 'link_clicked' && isRecord(link) && typeof link['href'] === 'string') {
    const target = typeof link['target'] === 'string' ? link['target'] : '';
    return { action, link: { href: link['href'], target } };
  }
  return undefined;
}

/** Whether a message comes from a frame, at any depth, that the app's page shows now. */
export function comesFromOwnFrame(source: MessageEventSource | null): boolean {
  let sender = source as Window | null;
  while (sender && sender !== sender.parent) {
    sender = sender.parent;
    if (sender === window) {
      return true;
    }
  }
  return false;
}
