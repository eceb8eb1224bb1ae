/*
 * Turns the keyboard's four events into flags, a class on the body and a KEYBOARD_CHANGE event:
 * "will" events mark a movement, "did" events end it.
 */
import { CoreEvents } from '@/singletons/events';
import { Keyboard, UIZone } from '@/singletons/platform';

/** Follows the on-screen keyboard. */
export class CoreAppKeyboard {
  isShown = false;
  isOpening = false;
  isClosing = false;

  constructor() {
    const keyboard = Keyboard.instance;
    const zone = UIZone.instance;
    keyboard.onKeyboardWillShow().subscribe(() => zone.run(() => this.announce(true)));
    keyboard.onKeyboardDidShow().subscribe((height) => zone.run(() => this.changed(true, height)));
    keyboard.onKeyboardWillHide().subscribe(() => zone.run(() => this.announce(false)));
    keyboard.onKeyboardDidHide().subscribe(() => zone.run(() => this.changed(false, 0)));
  }

  /**
   * Called from outside, it changes the flags alone: no class, no event.
   */
  setShown(shown: boolean): void {
    this.isShown = shown;
    this.isOpening = false;
    this.isClosing = false;
  }

  /**
   * isShown keeps its old value until the movement ends: while opening, it is still false.
   */
  private announce(opening: boolean): void {
    this.isOpening = opening;
    this.isClosing = !opening;
  }

  private changed(shown: boolean, height: number): void {
    // Set before the event goes out, so that listeners read the new state.
    this.setShown(shown);
    document.body.classList.toggle('keyboard-is-open', shown);
    CoreEvents.trigger(CoreEvents.KEYBOARD_CHANGE, height);
  }
}
