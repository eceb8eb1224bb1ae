/** What each kind can be recorded as, best first. */
const FALLBACK_TYPES = {
  audio: ['audio/mp4', 'audio/webm', 'audio/ogg'],
  video: ['video/mp4', 'video/webm'],
};

/** Records a stream of the browser. */
export class CoreStreamRecording {
  private readonly recorder: MediaRecorder;

  constructor(stream: MediaStream, kind: 'audio' | 'video', mimetype?: string) {
    const type = [mimetype, ...FALLBACK_TYPES[kind]].find((wanted) => wanted && MediaRecorder.isTypeSupported(wanted));
    this.recorder = new MediaRecorder(stream, { mimeType: type });
  }

  /** Without its codecs. It differs from the wanted type when the browser can't record that one. */
  get mimetype(): string {
    return this.recorder.mimeType.split(';')[0];
  }

  /** Completes with the data when the recording has ended, by `stop` or because the microphone or camera is gone. */
  record(): Promise<Blob> {
    const chunks: Blob[] = [];
    this.recorder.ondataavailable = ({ data }) => void chunks.push(data);
    this.recorder.start();
    return new Promise((resolve) => {
      this.recorder.onstop = () => resolve(new Blob(chunks, { type: this.mimetype }));
    });
  }

  stop(): void {
    if (this.recorder.state !== 'inactive') {
      this.recorder.stop();
    }
  }
}
