/*
 * Captures a picture, a video or sound and dismisses its modal with the result or an error.
 * Setting up either creates a file into which the device records sound, or asks the browser for a
 * stream. What the browser captures stays in memory as a blob until `done` writes it to the
 * temporary folder, or hands a picture over as a data URL. `isCapturing` and `hasCaptured` tell
 * how far the user has come; `isKept` and `isClosed` decide what is asked, ignored or removed when
 * the page goes.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, OnDestroy, OnInit, computed, input, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@/components/loading/loading';
import type { DeviceEntry, DeviceFileEntry } from '@/device/file';
import type { DeviceRecording } from '@/device/media';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { askBeforeLeaving } from '@/services/leave-checks';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreDomUtils, CoreFile, CoreMimetypeUtils } from '@/singletons/companions';
import { Media, ModalController } from '@/singletons/platform';
import { CoreAudioDrawer } from './audio-drawer';
import { describeCapture, freeCapturePath } from './capture-file';
import { CoreChronoComponent } from './chrono';
import { CoreStreamRecording } from './recording';
import type { CoreCaptureRequest, CoreCaptureType } from './types';

const CANCELED = 3;

/** Takes a picture, or records a video or sound, and closes with it. */
@Component({
  selector: 'page-core-emulator-capture-media',
  imports: [
    CoreChronoComponent,
    CoreEmptyBoxComponent,
    CoreFaIconDirective,
    CoreLoadingComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: 'capture-media.html',
  styleUrl: 'capture-media.css',
})
export class CoreEmulatorCaptureMediaPage implements OnInit, OnDestroy {
  readonly type = input.required<CoreCaptureType>();
  readonly maxTime = input<number>();
  readonly facingMode = input<CoreCaptureRequest['facingMode']>('environment');
  readonly mimetype = input<string>();
  readonly extension = input<string>();
  readonly quality = input(0.92);
  readonly returnDataUrl = input(false);

  protected readonly isAudio = computed(() => this.type() === 'audio');
  protected readonly isVideo = computed(() => this.type() === 'video');
  protected readonly isImage = computed(() => !this.isAudio() && !this.isVideo());
  /**
   * Whatever is neither audio nor video counts as a picture here. `done` and `dismissWithError`
   * compare the type itself with "image" instead, so another type of picture is captured in the
   * same way but answered with a record.
   */
  protected readonly kind = computed(() => (this.isAudio() ? 'audio' : this.isVideo() ? 'video' : 'image'));
  protected readonly title = computed(() => `core.capture${this.kind()}`);
  protected readonly actionIcon = computed(() =>
    this.isCapturing() ? 'fa-stop' : { audio: 'fa-microphone', video: 'fa-video', image: 'fa-camera' }[this.kind()],
  );

  protected readonly readyToCapture = signal(false);
  protected readonly isCapturing = signal(false);
  protected readonly hasCaptured = signal(false);
  protected readonly resetChrono = signal(false);
  /** The key of a text that says why nothing can be captured. */
  protected readonly problem = signal('');
  protected readonly stream = signal<MediaStream | null>(null);
  /** A camera needs a moment; a picture taken before would be empty. */
  protected readonly hasPicture = signal(false);
  protected readonly mediaUrl = signal('');

  /** The device records sound by itself, straight into a file. */
  protected isNativeAudioCapture = false;
  private fileExtension?: string;
  private mediaBlob?: Blob;
  /** The recording that is shown or kept next; a discarded one may still end. */
  private recorded?: Promise<Blob>;
  private recording?: CoreStreamRecording;
  private audioDrawer?: CoreAudioDrawer;
  private mediaFile?: DeviceRecording;
  private fileEntry?: DeviceFileEntry;
  /**
   * Set only for sound that the device records; a path made by `writeMedia` doesn't get here, so
   * `ngOnDestroy` never removes that file.
   */
  private filePath?: string;
  /**
   * True once a result has been handed over: from then on, leaving needs no question and the file
   * of the device must stay.
   */
  private isKept = false;
  private isClosed = false;

  private readonly liveView = viewChild<ElementRef<HTMLVideoElement>>('liveView');
  private readonly picture = viewChild<ElementRef<HTMLCanvasElement>>('picture');
  private readonly wave = viewChild<ElementRef<HTMLCanvasElement>>('wave');
  private readonly player = viewChild<ElementRef<HTMLMediaElement>>('player');

  constructor() {
    askBeforeLeaving({ hasChanges: () => !this.isKept && (this.isCapturing() || this.hasCaptured()) });
  }

  ngOnInit(): void {
    // Inputs have no value yet in the constructor, and reading a required one there would throw.
    this.isNativeAudioCapture = this.isAudio() && CoreApp.instance.isMobile();
    void this.setUp();
  }

  ngOnDestroy(): void {
    // Has to come before the recording is stopped: its blob arrives later, and `keepWhenEnded`
    // would otherwise create an object URL that nobody revokes.
    this.isClosed = true;
    this.recording?.stop();
    this.mediaFile?.release();
    this.audioDrawer?.close();
    this.freeStream();
    this.player()?.nativeElement.pause();
    this.forgetMedia();
    if (this.filePath && !this.isKept) {
      void ignoreErrors(CoreFile.instance.removeFile(this.filePath));
    }
  }

  /**
   * Clears the problem first, so that it can run again after a failure.
   */
  protected async setUp(): Promise<void> {
    this.problem.set('');
    try {
      await (this.isNativeAudioCapture ? this.setUpDeviceRecording() : this.setUpBrowserCapture());
      this.readyToCapture.set(true);
    } catch (error) {
      this.fail(error);
    }
  }

  private async setUpDeviceRecording(): Promise<void> {
    // The system alone decides the format here; the extension and the type that were asked for
    // play no part.
    this.fileExtension = CoreApp.instance.isIOS() ? 'wav' : 'aac';
    this.filePath = await freeCapturePath(this.kind(), this.fileExtension);
    this.fileEntry = await CoreFile.instance.createFile(this.filePath);
    this.mediaFile = Media.instance.create(this.fileEntry.toURL());
  }

  private async setUpBrowserCapture(): Promise<void> {
    // These sizes are wishes: with "ideal", a camera that can't reach them is still accepted.
    const size = this.isImage() ? { width: { ideal: 1920 }, height: { ideal: 1080 } } : { width: { ideal: 1280 } };
    const stream = await navigator.mediaDevices.getUserMedia({
      video: !this.isAudio() && { facingMode: this.facingMode(), ...size },
      audio: !this.isImage(),
    });
    // Stored before the check below, since `freeStream` stops the tracks of the stream that it
    // finds in this signal.
    this.stream.set(stream);
    if (this.isClosed) {
      // The user left while the browser asked him for the camera.
      this.freeStream();
      return;
    }

    this.fileExtension = this.extension();
    if (!this.isImage()) {
      this.recording = new CoreStreamRecording(stream, this.isAudio() ? 'audio' : 'video', this.mimetype());
      // Parameters after the semicolon don't count. If "video/mp4;codecs=avc1" was asked for and
      // the recording is "video/webm", the extension is taken from "video/webm"; if it is
      // "video/mp4", the requested extension stays.
      if (this.mimetype() && this.mimetype()?.split(';')[0] !== this.recording.mimetype) {
        this.fileExtension = CoreMimetypeUtils.instance.getExtension(this.recording.mimetype);
      }
    }
    const wave = this.wave();
    if (wave) {
      this.audioDrawer = new CoreAudioDrawer(stream, wave.nativeElement);
      this.audioDrawer.start();
    }
  }

  private freeStream(): void {
    this.stream()
      ?.getTracks()
      .forEach((track) => track.stop());
  }

  private fail(error: unknown): void {
    // Stopping the tracks gives the camera or the microphone back; another `setUp` asks for a new
    // stream.
    this.freeStream();
    this.problem.set(this.explain(error));
  }

  /**
   * The browser tells its reasons by the name of the error. "NotAllowedError" gives
   * "core.capturemicrophonenotallowed" for sound, and "NotFoundError" gives "core.capturenocamera"
   * for a video. Any other failure, also one of the device's recorder, gets the general text.
   */
  private explain(error: unknown): string {
    const device = this.isAudio() ? 'microphone' : 'camera';
    switch ((error as Error | undefined)?.name) {
      case 'NotAllowedError':
      case 'SecurityError':
        return `core.capture${device}notallowed`;
      case 'NotFoundError':
        return `core.captureno${device}`;
      default:
        return 'core.capturenotstarted';
    }
  }

  protected async actionClicked(): Promise<void> {
    if (this.isCapturing()) {
      this.stopCapturing();
    } else if (this.isImage()) {
      await this.takePicture();
    } else {
      this.startCapturing();
    }
  }

  private async takePicture(): Promise<void> {
    const view = this.liveView()?.nativeElement;
    const canvas = this.picture()?.nativeElement;
    if (!view || !canvas) {
      return;
    }
    const loading = await CoreDomUtils.instance.showModalLoading();
    try {
      // The picture takes the resolution of the stream, not the size at which the view is shown.
      canvas.width = view.videoWidth;
      canvas.height = view.videoHeight;
      canvas.getContext('2d')?.drawImage(view, 0, 0, canvas.width, canvas.height);
      const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, this.mimetype(), this.quality()));
      // The browser gives null when it can't make an image, for instance from a canvas without
      // width; the page then stays ready for another try.
      if (blob) {
        this.keepMedia(blob);
        this.hasCaptured.set(true);
      }
    } finally {
      void loading.dismiss();
    }
  }

  private startCapturing(): void {
    try {
      // Only one of these two lines does anything: the device's recorder and the stream recording
      // are never both set up. For the device, `recorded` stays undefined and `keepWhenEnded`
      // returns without a blob.
      this.mediaFile?.startRecord();
      this.recorded = this.recording?.record();
    } catch (error) {
      // The microphone or the camera has gone since: nobody should speak to a clock that runs for nothing.
      this.readyToCapture.set(false);
      this.audioDrawer?.close();
      this.audioDrawer = undefined;
      this.fail(error);
      return;
    }
    // Only after both calls above have succeeded, so that a failed start never looks like a
    // running recording.
    this.isCapturing.set(true);
    this.resetChrono.set(false);
    void this.keepWhenEnded(this.recorded);
  }

  private async keepWhenEnded(recorded?: Promise<Blob>): Promise<void> {
    const blob = await recorded;
    // The promise itself tells recordings apart. If the user discards one that is still ending and
    // starts the next, `recorded` is already another promise, and the late blob of the first is
    // dropped.
    if (!blob || recorded !== this.recorded || this.isClosed) {
      return;
    }
    if (this.isCapturing()) {
      // The camera or the microphone has gone by itself.
      this.stopCapturing();
    }
    this.keepMedia(blob);
  }

  /**
   * Sound of the device can be played at once from its file. For the browser, `stop` only asks for
   * the end: the blob follows through `keepWhenEnded`, so `hasCaptured` can be true a moment
   * before there is any media.
   */
  protected stopCapturing(): void {
    this.isCapturing.set(false);
    this.hasCaptured.set(true);
    if (this.mediaFile && this.fileEntry) {
      this.mediaFile.stopRecord();
      this.mediaUrl.set(CoreFile.instance.convertFileSrc(this.fileEntry.toURL()));
    }
    this.liveView()?.nativeElement.pause();
    this.audioDrawer?.stop();
    this.recording?.stop();
  }

  protected discard(): void {
    this.player()?.nativeElement.pause();
    // `play` may reject, and there is no view at all when sound is recorded; neither may disturb
    // the way back.
    void ignoreErrors(Promise.resolve(this.liveView()?.nativeElement.play()));
    this.audioDrawer?.start();
    this.hasCaptured.set(false);
    this.isCapturing.set(false);
    this.resetChrono.set(true);
    // Disowns a recording whose blob may still be on its way; without this, `keepWhenEnded` would
    // bring the discarded media back.
    this.recorded = undefined;
    this.forgetMedia();
  }

  protected async done(): Promise<void> {
    const canvas = this.picture()?.nativeElement;
    // The canvas still holds the picture, so no file is needed. Where there is no canvas,
    // `returnDataUrl` has no effect.
    if (this.returnDataUrl() && canvas) {
      this.dismissWithData(canvas.toDataURL(this.mimetype(), this.quality()));
      return;
    }
    // The blob of a recording that has just been stopped may not have arrived yet. The device
    // needs none, as its sound is already in the file.
    if (!this.mediaBlob && !this.isNativeAudioCapture) {
      void CoreDomUtils.instance.showErrorModal('core.capturenotready', true);
      return;
    }

    const loading = await CoreDomUtils.instance.showModalLoading();
    let result: unknown;
    try {
      // Media of the browser reaches the disk only here, so that discarded attempts leave no
      // files.
      const file = this.fileEntry ?? (await this.writeMedia());
      result = this.type() === 'image' ? file.toURL() : [await describeCapture(file, this.fileExtension)];
    } catch (error) {
      void CoreDomUtils.instance.showErrorModal(error);
      // The page stays open with its media after an error, and the user can try again; `finally`
      // still takes the loading message away.
      return;
    } finally {
      await loading.dismiss();
    }
    this.dismissWithData(result);
  }

  private async writeMedia(): Promise<DeviceEntry> {
    const path = await freeCapturePath(this.kind(), this.fileExtension);
    return CoreFile.instance.writeFile(path, this.mediaBlob!);
  }

  protected cancel(): void {
    this.dismissWithError(CANCELED, 'Canceled.', 'Camera cancelled');
  }

  protected dismissWithData(data: unknown): void {
    // Must be set before the dismissal, because the question about leaving and `ngOnDestroy` both
    // read it.
    this.isKept = true;
    void ModalController.instance.dismiss(data, 'success');
  }

  /** Whoever asks the camera for a picture gets a text, everybody else a record. */
  protected dismissWithError(code: number, message: string, cameraMessage?: string): void {
    const error = this.type() === 'image' ? cameraMessage || message : { code, message };
    void ModalController.instance.dismiss(error, 'error');
  }

  private keepMedia(blob: Blob): void {
    this.mediaBlob = blob;
    // The URL keeps the blob in memory until `forgetMedia` revokes it.
    this.mediaUrl.set(URL.createObjectURL(blob));
  }

  private forgetMedia(): void {
    // Only a blob has an object URL to revoke; for sound of the device, `mediaUrl` is the address
    // of a file.
    if (this.mediaBlob) {
      URL.revokeObjectURL(this.mediaUrl());
      this.mediaBlob = undefined;
    }
    this.mediaUrl.set('');
  }
}
