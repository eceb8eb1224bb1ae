import { CoreCanceledError } from '@/classes/errors';
import { openModalForOutcome } from '@/singletons/modal';
import { Translate } from '@/singletons/platform';
import type { CoreCaptureRequest, CoreCaptureType, CoreCapturedMedia } from './capture-media/types';

export type { CoreCaptureRequest, CoreCapturedMedia } from './capture-media/types';

/** What most devices can show. The screen takes another format where the browser can't record these. */
const FORMATS: Readonly<Record<CoreCaptureType, Pick<CoreCaptureRequest, 'mimetype' | 'extension'>>> = {
  image: { mimetype: 'image/jpeg', extension: 'jpg' },
  captureimage: { mimetype: 'image/jpeg', extension: 'jpg' },
  video: { mimetype: 'video/mp4', extension: 'mp4' },
  audio: { mimetype: 'audio/mp4', extension: 'm4a' },
};

/** Lets the user take a picture; completes with its address. */
export function takePicture(request: Omit<CoreCaptureRequest, 'type'> = {}): Promise<string> {
  return capture<string>({ ...request, type: 'image' });
}

/** Lets the user take a picture, or record a video or sound; completes with its file. */
export async function captureMedia(request: CoreCaptureRequest): Promise<CoreCapturedMedia> {
  const [file] = await capture<CoreCapturedMedia[]>(request);
  return file;
}

async function capture<Result>(request: CoreCaptureRequest): Promise<Result> {
  const { CoreEmulatorCaptureMediaPage } = await import('./capture-media/capture-media');
  const outcome = await openModalForOutcome<Result>(
    CoreEmulatorCaptureMediaPage,
    { ...FORMATS[request.type], ...request },
    Translate.instance.instant(request.type === 'captureimage' ? 'core.captureimage' : `core.capture${request.type}`),
    { cssClass: 'core-modal-fullscreen' },
  );
  if (outcome?.role !== 'success' || outcome.data === undefined) {
    throw new CoreCanceledError();
  }
  return outcome.data;
}
