import { Directive, ElementRef, effect, inject, input } from '@angular/core';
import { setAssetPath } from 'ionicons/components';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';

// Where the framework's own icons are loaded from by their names.
setAssetPath(new URL('assets/icons/', document.baseURI).href);

const FOLDER = 'assets/fonts/font-awesome/';
const LIBRARIES: Readonly<Record<string, string>> = { fa: 'solid', fas: 'solid', far: 'regular', fab: 'brands' };

/** Names of older icon sets that screens and plugins of sites still use. */
const ALIASES: Readonly<Record<string, string>> = {
  'fa-calendar-times-o': 'far-calendar-times',
  'fa-circle-o': 'far-circle',
  'fa-close': 'fa-times',
  'fa-header': 'fa-heading',
  'fa-newspaper-o': 'far-newspaper',
  'fa-remove': 'fa-times',
  'fa-sign-in': 'fa-sign-in-alt',
  'fa-sign-out': 'fa-sign-out-alt',
  'arrow-dropdown': 'caret-down',
  'arrow-dropleft': 'caret-back',
  'arrow-dropright': 'caret-forward',
  'arrow-dropup': 'caret-up',
  'checkmark-circle-outline': 'checkmark-circle-outline',
  photos: 'images',
};

/** Makes every icon element know the icons "fa-", "far-" and "fab-" besides those of the screens framework. */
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
    const source = iconSource(name);
    if (!source) {
      this.element.removeAttribute('src');
      return;
    }
    this.element.setAttribute('src', source);
    if (!CoreConstants.BUILD.isProduction) {
      void this.checkIcon(name, source);
    }
  }

  private async checkIcon(name: string, source: string): Promise<void> {
    const found = await fetch(source).then(
      (response) => response.ok && !!response.headers.get('content-type')?.includes('svg'),
      () => false,
    );
    if (!found) {
      this.logger.error('Icon', name, 'not found');
    }
  }
}

/** The file of an icon; nothing if the framework draws it by its name. */
function iconSource(name: string): string | undefined {
  const current = ALIASES[name] ?? name.replace(/^(ios|md)-/, '');
  const dash = current.indexOf('-');
  const library = dash > 0 ? LIBRARIES[current.slice(0, dash)] : undefined;
  if (library) {
    return `${FOLDER}${library}/${current.slice(dash + 1)}.svg`;
  }
  return current === name ? undefined : `assets/icons/svg/${current}.svg`;
}
