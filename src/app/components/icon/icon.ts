import { Component, ElementRef, OnChanges, SimpleChanges, inject, input, viewChild } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';

/** @deprecated Use `ion-icon` with `CoreFaIconDirective`: it knows the same names. */
@Component({
  selector: 'core-icon',
  imports: [IonIcon],
  template: '<ion-icon [name]="name()" [ios]="ios()" [md]="md()"><ng-content /></ion-icon>',
  styleUrl: 'icon.css',
})
export class CoreIconComponent implements OnChanges {
  readonly name = input('');
  /** In place of `name` where the app looks as on iOS, or as on Android. */
  readonly ios = input<string>();
  readonly md = input<string>();
  readonly color = input<string>();
  /** Already translated. Without it, the icon is left out of what is read aloud. */
  readonly label = input<string>();
  readonly slash = input<unknown>();
  readonly flipRtl = input<unknown>();
  readonly fixedWidth = input<unknown>(undefined, { alias: 'fixed-width' });

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly icon = viewChild.required(IonIcon, { read: ElementRef<HTMLElement> });

  ngOnChanges(changes: SimpleChanges): void {
    if (changes['name'] || changes['ios'] || changes['md']) {
      // The icon has taken its new name by then.
      setTimeout(() => this.updateIcon(this.icon().nativeElement));
    }
  }

  updateIcon(icon: HTMLElement): void {
    const label = this.label();
    if (label) {
      icon.setAttribute('aria-label', label);
      icon.setAttribute('title', label);
    } else {
      icon.setAttribute('aria-hidden', 'true');
      icon.setAttribute('role', 'presentation');
    }
    this.copyAttributes(icon);

    const color = this.color();
    if (color) {
      (icon as HTMLIonIconElement).color = color;
    }
    icon.classList.toggle('icon-slash', this.isTrueProperty(this.slash()));
    icon.classList.toggle('icon-flip-rtl', this.isTrueProperty(this.flipRtl()));
    icon.classList.toggle('fa-fw', this.isTrueProperty(this.fixedWidth()));
  }

  private copyAttributes(icon: HTMLElement): void {
    for (const { name, value } of this.element.attributes) {
      if (name === 'class') {
        // The icon has classes of its own: it would not be drawn without them.
        icon.classList.add(...value.split(/\s+/).filter((part) => part));
      } else if (!['name', 'ios', 'md', 'id'].includes(name)) {
        icon.setAttribute(name, value);
      }
    }
  }

  isTrueProperty(value: unknown): boolean {
    return typeof value === 'string' ? ['true', 'on', ''].includes(value.trim().toLowerCase()) : !!value;
  }
}
