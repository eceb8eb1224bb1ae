/** "image" is a picture for whoever asks the camera; "captureimage" is one for whoever captures media. */
export type CoreCaptureType = 'image' | 'captureimage' | 'video' | 'audio';

/** What the capture screen is asked for. */
export interface CoreCaptureRequest {
  type: CoreCaptureType;
  /** Longest recording, in ms. */
  maxTime?: number;
  facingMode?: 'environment' | 'user';
  mimetype?: string;
  /** Without the dot. */
  extension?: string;
  /** Of a picture, from 0 to 1. */
  quality?: number;
  /** Answers a picture as a data URL, and writes no file. */
  returnDataUrl?: boolean;
}

/** A captured file. */
export interface CoreCapturedMedia {
  name: string;
  fullPath: string;
  type?: string | null;
  lastModifiedDate: Date;
  /** In bytes. */
  size: number;
  /** Part of what a device answers; it does nothing here. */
  getFormatData(): void;
}
