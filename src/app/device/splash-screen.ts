/** The picture that covers the app while it starts. */
export abstract class DeviceSplashScreen {
  abstract hide(): void;
}
