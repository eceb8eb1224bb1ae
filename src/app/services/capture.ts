/** Takes a picture, or records; completes with the file's address. */
export type CoreCaptureFunction = (type: 'captureimage' | 'audio' | 'video') => Promise<{ fullPath: string }>;

/** The screen with which the device does so lies in a higher room, which puts it here at the start. */
export const captureScreen: { open?: CoreCaptureFunction } = {};
