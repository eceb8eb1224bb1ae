import { EnvironmentInjector, InjectionToken, Type, createEnvironmentInjector, inject } from '@angular/core';

/** What the screens framework's overlay controllers have in common. */
export interface OverlayController<Options, Overlay> {
  create(options: Options): Promise<Overlay>;
  dismiss(data?: unknown, role?: string, id?: string): Promise<boolean>;
  getTop(): Promise<Overlay | undefined>;
}

/** Overlays that keep the page below from being used; a toast doesn't. */
const BLOCKING = ['ion-action-sheet', 'ion-alert', 'ion-loading', 'ion-modal', 'ion-popover']
  .map((name) => `${name}:not(.overlay-hidden)`)
  .join();

/** Of two overlays that close together, the framework takes neither for the last, and the page would stay blocked. */
async function releasePage(closed: Promise<unknown>): Promise<void> {
  await closed;
  if (!document.querySelector(BLOCKING)) {
    document.querySelector('ion-router-outlet')?.removeAttribute('aria-hidden');
    document.body.classList.remove('backdrop-no-scroll');
  }
}

/**
 * The framework's controllers bring their components along, a quarter of the first download. Nobody needs a dialog
 * before the first screen is there, so each controller arrives with its first use.
 */
export function lazyOverlayController<Options, Overlay extends { onDidDismiss(): Promise<unknown> }>(
  name: string,
  load: () => Promise<Type<OverlayController<Options, Overlay>>>,
): InjectionToken<OverlayController<Options, Overlay>> {
  return new InjectionToken(name, {
    providedIn: 'root',
    factory: () => {
      const injector = inject(EnvironmentInjector);
      let loading: Promise<OverlayController<Options, Overlay>> | undefined;
      const controller = (): Promise<OverlayController<Options, Overlay>> => {
        loading ??= load().then(
          (type) => createEnvironmentInjector([type], injector).get(type),
          (error) => {
            // The network may be back at the next try.
            loading = undefined;
            throw error;
          },
        );
        return loading;
      };

      return {
        create: async (options) => {
          const overlay = await (await controller()).create(options);
          void releasePage(overlay.onDidDismiss());
          return overlay;
        },
        dismiss: async (data, role, id) => (await controller()).dismiss(data, role, id),
        getTop: async () => (loading ? (await loading).getTop() : undefined),
      };
    },
  });
}
