import type { Observable } from 'rxjs';

/** The on-screen keyboard. The streams of showing carry its height in pixels. */
export abstract class DeviceKeyboard {
  abstract show(): void;

  abstract hide(): void;

  abstract onKeyboardWillShow(): Observable<number>;

  abstract onKeyboardDidShow(): Observable<number>;

  abstract onKeyboardWillHide(): Observable<void>;

  abstract onKeyboardDidHide(): Observable<void>;
}
