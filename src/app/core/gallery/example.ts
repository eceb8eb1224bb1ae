/*
 * Shows the gallery example that the address names, and applies darkness, direction and text size
 * to the whole document. The buttons change no state here: show() writes query parameters, these
 * come back as inputs, and the effect carries them over to the body and the root element.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, DOCUMENT, Type, effect, inject, input, resource, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreInit } from '@/singletons/companions';
import { EXAMPLES } from './examples';

/** One piece in all its states. The address says how: `?dark=1&dir=rtl&text=200`. */
@Component({
  selector: 'page-gallery-example',
  imports: [CorePageHeaderComponent, IonButton, IonContent, IonIcon, NgComponentOutlet],
  template: `
    <ion-header [pageTitle]="name()" parentPath="/gallery">
      <ion-button aria-label="Dark" (click)="show({ dark: dark() ? null : 1 })">
        <ion-icon slot="icon-only" name="contrast" aria-hidden="true" />
      </ion-button>
      <ion-button aria-label="Right to left" (click)="show({ dir: dir() ? null : 'rtl' })">
        <ion-icon slot="icon-only" name="swap-horizontal" aria-hidden="true" />
      </ion-button>
      <ion-button aria-label="Large text" (click)="show({ text: text() ? null : 200 })">
        <ion-icon slot="icon-only" name="text" aria-hidden="true" />
      </ion-button>
    </ion-header>
    <ion-content>
      @if (example.value(); as component) {
        <ng-container [ngComponentOutlet]="component" />
      }
    </ion-content>
  `,
})
export class GalleryExamplePage {
  readonly name = input.required<string>();
  /**
   * Any text that isn't empty counts as on, so dark=0 is dark too. To switch it off, the parameter
   * has to go.
   */
  readonly dark = input<string>();
  readonly dir = input<string>();
  readonly text = input<string>();

  /**
   * Loads again whenever the name changes. Until the import is done value() is undefined, and the
   * template leaves the outlet out.
   */
  protected readonly example = resource<Type<unknown>, string>({
    params: () => this.name(),
    loader: ({ params }) => EXAMPLES[params](),
  });
  private readonly router = inject(Router);

  constructor() {
    const { body, documentElement } = inject(DOCUMENT);
    // At the end of its start the client applies the colours that the user chose.
    const started = signal(false);
    void CoreInit.instance.ready().then(() => started.set(true));
    effect(() => {
      // Read only so that the effect depends on it. When the start ends, the effect runs again and
      // puts the choice of the address over the colours that were just applied.
      started();
      body.classList.toggle('dark', !!this.dark());
      documentElement.dir = this.dir() ?? 'ltr';
      // With text=200 the root gets 200%; without the parameter the empty string removes the
      // inline size.
      documentElement.style.fontSize = this.text() ? `${this.text()}%` : '';
    });
  }

  protected show(queryParams: Record<string, string | number | null>): void {
    // Merging keeps the other parameters, and null removes one: from dark=1 and dir=rtl, show({
    // dark: null }) leaves dir=rtl. Replacing the address adds no step to the history.
    void this.router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true });
  }
}
