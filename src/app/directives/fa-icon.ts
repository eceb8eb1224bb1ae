/*
 * Binds an icon's name to the address of its picture: an effect runs again whenever the name
 * changes and sets or removes `src`, and outside production a request then tells whether the
 * address holds a picture.
 */
import { Directive, ElementRef, effect, inject, input } from '@angular/core';
import { CoreConstants } from '@/singletons/constants';
import { libraryIcon } from '@/singletons/icons';
import { CoreLogger } from '@/singletons/logger';

/** Draws the icons "fa-", "fas-", "far-" and "fab-", and reports names that don't exist while the client is developed. */
@Directive({ selector: 'ion-icon[name]' })
export class CoreFaIconDirective {
  readonly name = input<string>();

  private readonly element = inject<ElementRef<HTMLIonIconElement>>(ElementRef).nativeElement;
  private readonly logger = CoreLogger.getInstance('CoreFaIconDirective');

  constructor() {
    effect(() => {
      const name = this.name();
      if (name) {
        this.setIcon(name);
      }
    });
  }

  protected setIcon(name: string): void {
    const source = libraryIcon(name);
    if (!source) {
      // An address left from an earlier name would win over the new name in ion-icon.
      this.element.removeAttribute('src');
      return;
    }
    this.element.setAttribute('src', source);
    if (!CoreConstants.BUILD.isProduction) {
      void this.checkIcon(name, source);
    }
  }

  private async checkIcon(name: string, source: string): Promise<void> {
    // The type counts too, since a server may answer a missing file with a page and status 200.
    const found = await fetch(source).then(
      (response) => response.ok && !!response.headers.get('content-type')?.includes('svg'),
      () => false,
    );
    if (!found) {
      this.logger.error('Icon', name, 'not found');
    }
  }
}
