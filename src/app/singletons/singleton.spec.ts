/*
 * Checks that a companion gives the injector's own instance, that a replacement holds until it is
 * cleared, and that companions of one token share no instance.
 */
import { TestBed } from '@angular/core/testing';
import { Injectable, Injector } from '@angular/core';
import { CoreSingletonsFactory, makeSingleton, setSingletonsInjector } from './singleton';

@Injectable({ providedIn: 'root' })
class Lamp {}

describe('companions', () => {
  it('give the instance that the injector gives, once there is an injector', () => {
    // Other tests have run on this page: only a factory of its own has no injector yet.
    const factory = new CoreSingletonsFactory();
    class TestLamp extends factory.makeSingleton(Lamp) {}
    expect(() => TestLamp.instance).toThrow("Can't resolve a singleton instance without an injector");

    // The failed read stored nothing, so the same companion can resolve now.
    factory.setInjector(TestBed.inject(Injector));
    expect(TestLamp.instance).toBe(TestBed.inject(Lamp));

    const replacement = new Lamp();
    TestLamp.setInstance(replacement);
    expect(TestLamp.instance).toBe(replacement);
    TestLamp.setInstance();
    expect(TestLamp.instance).toBe(TestBed.inject(Lamp));
  });

  it('keep their instances apart', () => {
    // Each `makeSingleton` call closes over its own `serviceInstance`; the replacement set on
    // `First` therefore never reaches `Second`, though both have the token `Lamp`.
    class First extends makeSingleton(Lamp) {}
    class Second extends makeSingleton(Lamp) {}
    First.setInstance({});
    setSingletonsInjector(TestBed.inject(Injector));
    expect(Second.instance).toBe(TestBed.inject(Lamp));
  });
});
