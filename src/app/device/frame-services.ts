/** A script that the web view adds to every frame it loads, whatever the frame's origin. */
export interface FrameScript {
  id: string;
  /** Absolute path of the file. */
  file: string;
  /** Without it, when the document begins. */
  injectionTime?: 'end';
}

/** What the web view of iOS offers on the app's window, since pages can't reach into frames of other origins there. */
export interface FrameServices {
  userScripts?: { addScript(script: FrameScript): Promise<void> };
  frameCookies?: { setCookie(cookie: { name: string; value: string; domain: string }): Promise<void> };
}
