import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  Injector,
  ViewChild,
  ViewContainerRef,
  afterNextRender,
  inject,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { defineCustomElement } from '@ionic/core/components/ion-router-outlet.js';
import { IonRouterOutlet } from './framework';
import { bringFocusTo, rememberFocus } from './page-focus';

defineCustomElement();

/**
 * Where pages appear. The framework's own one comes with all its form fields (see framework.production.ts), so this one
 * stands on the same base without them.
 */
@Component({
  // eslint-disable-next-line @angular-eslint/component-selector
  selector: 'ion-router-outlet',
  template: '<ng-container #outletContent />',
  // Pages are made inside its view, and must be reached whatever they use.
  // eslint-disable-next-line @angular-eslint/prefer-on-push-component-change-detection
  changeDetection: ChangeDetectionStrategy.Eager,
  providers: [{ provide: IonRouterOutlet, useExisting: CoreRouterOutletComponent }],
})
export class CoreRouterOutletComponent extends IonRouterOutlet {
  // The base class needs it before anything is rendered.
  @ViewChild('outletContent', { read: ViewContainerRef, static: true }) override outletContent!: ViewContainerRef;

  private readonly injector = inject(Injector);
  private readonly life = inject(DestroyRef);

  override ngOnInit(): void {
    this.stackWillChange.subscribe(rememberFocus);
    // Its last page can arrive when the outlet itself is gone, as after the end of a session.
    this.stackDidChange.pipe(takeUntilDestroyed(this.life)).subscribe(({ enteringView }) =>
      // A list that was covered shows again with the next rendering.
      afterNextRender(() => bringFocusTo(enteringView.element), { injector: this.injector }),
    );
    super.ngOnInit();
  }
}
