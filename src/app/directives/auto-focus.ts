import { Directive, ElementRef, OnDestroy, OnInit, inject, input } from '@angular/core';
import { CoreDomUtils, CoreUtils } from '@/singletons/companions';

/** While a page slides in, the focus would make it jump. */
const WAIT_MS = 200;

/** Focuses an input when its screen opens, unless the user is quicker. */
@Directive({ selector: '[core-auto-focus]', host: { '(focusin)': 'giveUp()' } })
export class CoreAutoFocusDirective implements OnInit, OnDestroy {
  /** Written without a value, it counts as true. */
  readonly coreAutoFocus = input<unknown>(true, { alias: 'core-auto-focus' });

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private timer?: ReturnType<typeof setTimeout>;

  ngOnInit(): void {
    const wanted = this.coreAutoFocus();
    if (wanted === '' || CoreUtils.instance.isTrueOrOne(wanted)) {
      this.timer = setTimeout(() => void this.autoFocus(), WAIT_MS);
    }
  }

  ngOnDestroy(): void {
    this.giveUp();
  }

  protected giveUp(): void {
    clearTimeout(this.timer);
  }

  protected async autoFocus(): Promise<void> {
    CoreDomUtils.instance.focusElement(await nativeInput(this.element));
  }
}

/** The framework's inputs hold the one that takes the focus. */
async function nativeInput(element: HTMLElement): Promise<HTMLElement> {
  const { getInputElement } = element as Partial<HTMLIonInputElement>;
  return (await getInputElement?.call(element as HTMLIonInputElement)) ?? element;
}
