/** The elements that are treated as frames. */
export const FRAME_TAGS = ['iframe', 'frame', 'object', 'embed'] as const;

export type CoreFrameElement = (HTMLIFrameElement | HTMLFrameElement | HTMLObjectElement | HTMLEmbedElement) & {
  src?: string;
  data?: string;
};

/** What is inside a frame. A page of another origin keeps its document to itself. */
export interface CoreFrameContent {
  window?: Window | null;
  document?: Document | null;
}

/** The whole address that the frame was given. */
export function addressOf(element: CoreFrameElement | undefined): string {
  return element?.src || element?.data || '';
}

/** Not asked with `instanceof`: frames inside frames are elements of another window. */
function addressAttribute(element: CoreFrameElement): 'data' | 'src' {
  return element.tagName.toLowerCase() === 'object' ? 'data' : 'src';
}

export function loadInFrame(element: CoreFrameElement, url: string): void {
  element.setAttribute(addressAttribute(element), url);
}

/** The web view refuses what belongs to another origin. */
function ifAllowed<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

/** Whatever of the content can be reached. Never fails. */
export function contentOf(element: CoreFrameElement): CoreFrameContent {
  const frame = element as Partial<HTMLIFrameElement>;
  let contentWindow = ifAllowed(() => frame.contentWindow);
  let contentDocument: Document | null | undefined = ifAllowed(() => frame.contentDocument ?? contentWindow?.document);
  contentWindow ??= contentDocument?.defaultView;

  if (!contentWindow && frame.getSVGDocument) {
    contentDocument = ifAllowed(() => frame.getSVGDocument?.());
    contentWindow = contentDocument?.defaultView;
  }
  return { window: contentWindow, document: contentDocument };
}
