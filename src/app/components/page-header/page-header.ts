import { Component, ElementRef, effect, inject, input, viewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { defineCustomElement } from '@ionic/core/components/ion-header.js';
import { CoreBackButtonDirective } from '@/directives/back-button';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreNavigator } from '@/singletons/companions';
import { CoreBackButtonComponent } from '../router-outlet/back-button';

defineCustomElement();

/**
 * The bar at the top of a page: the way back, the title, and between its tags the buttons of the page. It is the page's
 * own `ion-header`, since the framework looks for that directly in the page.
 */
@Component({
  // eslint-disable-next-line @angular-eslint/component-selector
  selector: 'ion-header[pageTitle]',
  imports: [CoreBackButtonComponent, CoreFormatTextDirective, IonButtons, IonTitle, IonToolbar],
  hostDirectives: [CoreBackButtonDirective],
  template: `
    <ion-toolbar>
      <ion-buttons slot="start"><ion-back-button text="" /></ion-buttons>
      <ion-title role="heading" aria-level="1" dir="auto">
        @if (contextLevel(); as level) {
          <core-format-text
            [text]="pageTitle()"
            [contextLevel]="level"
            [contextInstanceId]="contextInstanceId()"
            [courseId]="courseId()"
          />
        } @else {
          <span>{{ pageTitle() }}</span>
        }
      </ion-title>
      <ion-buttons slot="end"><ng-content /></ion-buttons>
    </ion-toolbar>
    <ng-content select="ion-toolbar" />
  `,
})
export class CorePageHeaderComponent {
  /** Empty until it is known. */
  readonly pageTitle = input.required<string | undefined>();
  /** Where the way back leads when no page lies below this one. Inside the main menu the navigator knows that too. */
  readonly parentPath = input<string>();

  /** Where the title comes from, when it is a text of the site. */
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();

  private readonly backButton = viewChild.required<unknown, ElementRef<HTMLIonBackButtonElement>>(
    CoreBackButtonComponent,
    { read: ElementRef },
  );

  constructor() {
    const page = inject(ActivatedRoute, { optional: true })?.snapshot;
    const wayBack = page && CoreNavigator.instance.getWayBack(page);
    effect(() => {
      // Not a binding: beside a list, `core-split-view` says where the way back leads.
      const path = this.parentPath() ?? wayBack;
      if (path) {
        this.backButton().nativeElement.defaultHref = path;
      }
    });
  }
}
