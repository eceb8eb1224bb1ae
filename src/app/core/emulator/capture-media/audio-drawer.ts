const SAMPLES = 1024;
/** What a sample is when nothing is heard. */
const SILENCE = 128;

/** Draws the sound of a stream as a wave. */
export class CoreAudioDrawer {
  private readonly context = new AudioContext();
  private readonly analyser = this.context.createAnalyser();
  private readonly samples = new Uint8Array(SAMPLES);
  private readonly surface: CanvasRenderingContext2D | null;
  private readonly width: number;
  private readonly height: number;
  private running = false;
  private skip = true;

  constructor(stream: MediaStream, canvas: HTMLCanvasElement) {
    this.surface = canvas.getContext('2d');
    this.width = canvas.width;
    this.height = canvas.height;
    this.analyser.fftSize = 2 * SAMPLES;
    // Only to the analyser: nobody wants to hear himself while he speaks.
    this.context.createMediaStreamSource(stream).connect(this.analyser);
  }

  start(): void {
    if (!this.running) {
      this.running = true;
      this.nextFrame();
    }
  }

  stop(): void {
    this.running = false;
  }

  /** The context keeps the sound hardware awake until it is closed. */
  close(): void {
    this.stop();
    void this.context.close();
  }

  private nextFrame(): void {
    if (!this.running) {
      return;
    }
    requestAnimationFrame(() => this.nextFrame());
    // Every other frame is enough to see that one is heard.
    this.skip = !this.skip;
    if (!this.skip) {
      this.draw();
    }
  }

  private draw(): void {
    const { surface, width, height } = this;
    if (!surface) {
      return;
    }
    this.analyser.getByteTimeDomainData(this.samples);
    surface.fillStyle = 'rgb(200, 200, 200)';
    surface.fillRect(0, 0, width, height);
    surface.lineWidth = 1;
    surface.strokeStyle = 'rgb(0, 0, 0)';
    surface.beginPath();
    this.samples.forEach((sample, index) => {
      surface.lineTo((index * width) / SAMPLES, ((sample / SILENCE) * height) / 2);
    });
    surface.lineTo(width, height / 2);
    surface.stroke();
  }
}
