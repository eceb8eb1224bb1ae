/** What each kind can be recorded as, best first. */
const FALLBACK_TYPES = {
  audio: ['audio/mp4', 'audio/webm', 'audio/ogg'],
  video: ['video/mp4', 'video/webm'],
};

/** Data is handed over this often, in ms, so that a long recording doesn't stay in memory. */
const PIECE = 1000;

/** Records a stream of the browser, as often as wanted. */
export class CoreStreamRecording {
  private recorder: MediaRecorder;

  constructor(
    private readonly stream: MediaStream,
    kind: 'audio' | 'video',
    mimetype?: string,
  ) {
    const type = [mimetype, ...FALLBACK_TYPES[kind]].find((wanted) => wanted && MediaRecorder.isTypeSupported(wanted));
    this.recorder = new MediaRecorder(stream, { mimeType: type });
  }

  /** Without its codecs. It differs from the wanted type when the browser can't record that one. */
  get mimetype(): string {
    return this.recorder.mimeType.split(';')[0];
  }

  /** Completes with the data when the recording has ended, by `stop` or because the microphone or camera is gone. */
  record(): Promise<Blob> {
    // A new one each time: the last pieces of an earlier recording may still be on their way.
    this.recorder = new MediaRecorder(this.stream, { mimeType: this.recorder.mimeType });
    const pieces: Blob[] = [];
    const ended = Promise.withResolvers<Blob>();
    this.recorder.ondataavailable = ({ data }) => void pieces.push(data);
    this.recorder.onstop = () => ended.resolve(new Blob(pieces, { type: this.mimetype }));
    this.recorder.start(PIECE);
    return ended.promise;
  }

  stop(): void {
    if (this.recorder.state !== 'inactive') {
      this.recorder.stop();
    }
  }
}
