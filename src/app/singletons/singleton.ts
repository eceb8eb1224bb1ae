import { Injector, ProviderToken } from '@angular/core';

/** Gives code that the injector doesn't build the same single instances that the injector gives everybody else. */
export class CoreSingletonsFactory {
  protected injector?: Injector;
  protected readonly companions: { setInstance(instance?: undefined): void }[] = [];

  setInjector(injector: Injector): void {
    this.injector = injector;
  }

  makeSingleton<Service>(injectionToken: ProviderToken<Service>): CoreSingleton<Service> {
    const resolve = (): Service => {
      if (!this.injector) {
        throw new Error("Can't resolve a singleton instance without an injector");
      }
      return this.injector.get(injectionToken);
    };

    let serviceInstance: Service | undefined;

    const companion = class {
      static get instance(): Service {
        return (serviceInstance ??= resolve());
      }

      static setInstance(instance?: Service): void {
        serviceInstance = instance;
      }
    };
    this.companions.push(companion);

    return companion;
  }

  forgetInstances(): void {
    this.companions.forEach((companion) => companion.setInstance());
  }
}

/** A companion: the way from anywhere to the one instance of a service. */
export interface CoreSingleton<Service> {
  new (): object;
  readonly instance: Service;
  /** Replaces the instance; an absent one makes the next read ask the injector again. */
  setInstance(instance?: Service): void;
}

const factory = new CoreSingletonsFactory();

export function setSingletonsInjector(injector: Injector): void {
  factory.setInjector(injector);
}

export function makeSingleton<Service>(injectionToken: ProviderToken<Service>): CoreSingleton<Service> {
  return factory.makeSingleton(injectionToken);
}

/** For tests, where one client follows another: every companion asks the injector again. */
export function forgetSingletonInstances(): void {
  factory.forgetInstances();
}
