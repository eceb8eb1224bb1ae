import { Directive, ElementRef, OnInit, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreUtils } from '@/singletons/companions';
import { followOnClick } from './link/follow';

/** Opens the address of a link, item or button outside the app's own page. */
@Directive({ selector: '[core-link]' })
export class CoreLinkDirective implements OnInit {
  /** The client's own screens are tried first. */
  readonly capture = input<unknown>();
  /** Over the app instead of in the system's browser. Read once. */
  readonly inApp = input<unknown>();
  /** Whether the page opens signed in: "yes", "no", or "check" for pages of the current site. */
  readonly autoLogin = input<string>();

  private readonly element = inject<ElementRef<Element>>(ElementRef).nativeElement;
  private readonly content = inject(IonContent, { optional: true });

  ngOnInit(): void {
    const { isTrueOrOne } = CoreUtils.instance;
    const given = this.inApp();
    const inApp = given === undefined || given === null ? undefined : isTrueOrOne(given);

    followOnClick(this.element, () => ({
      capture: isTrueOrOne(this.capture()),
      inApp,
      autoLogin: this.autoLogin() ?? this.element.getAttribute('auto-login') ?? undefined,
      content: this.content,
    }));
  }
}
