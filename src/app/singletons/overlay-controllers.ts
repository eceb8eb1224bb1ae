import { EnvironmentInjector, InjectionToken, Type, createEnvironmentInjector, inject } from '@angular/core';

/** What the screens framework's overlay controllers have in common. */
export interface OverlayController<Options, Overlay> {
  create(options: Options): Promise<Overlay>;
  dismiss(data?: unknown, role?: string, id?: string): Promise<boolean>;
  getTop(): Promise<Overlay | undefined>;
}

/**
 * The framework's controllers bring their components along, a quarter of the first download. Nobody needs a dialog
 * before the first screen is there, so each controller arrives with its first use.
 */
export function lazyOverlayController<Options, Overlay>(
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
        create: async (options) => (await controller()).create(options),
        dismiss: async (data, role, id) => (await controller()).dismiss(data, role, id),
        getTop: async () => (loading ? (await loading).getTop() : undefined),
      };
    },
  });
}
