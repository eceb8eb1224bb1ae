/*
 * Shows one image in a scrolling pane and leaves its size to ImageZoom, which listens on both
 * elements and writes the image's width. The image's address goes through the
 * core-external-content directive together with the component data. ImageZoom fits the picture on
 * each load event, so the address may take effect after the zoom is set up.
 */
import { Component, ElementRef, computed, effect, inject, input, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslateService } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { ModalController } from '@/singletons/platform';
import { ImageZoom } from './zoom';

/** An image on a page of its own, to look at closely. */
@Component({
  selector: 'page-core-viewer-image',
  imports: [CoreExternalContentDirective, CoreModalHeaderComponent, IonContent],
  template: `
    <ion-header [modalTitle]="shownTitle()" (close)="closeModal()" />
    <ion-content [scrollY]="false">
      <div #pane class="core-zoom-pane" tabindex="0">
        <img
          #picture
          core-external-content
          [src]="image()"
          [component]="component()"
          [componentId]="componentId()"
          [alt]="shownTitle()"
        />
      </div>
    </ion-content>
  `,
  styleUrl: 'image.css',
})
export class CoreViewerImagePage {
  readonly title = input<string>();
  readonly image = input('');
  readonly component = input<string>();
  readonly componentId = input<string | number>();

  /**
   * An empty title also falls back to the translated one. The computed runs when first read, so it
   * may use translate, which is declared below it.
   */
  protected readonly shownTitle = computed(() => this.title() || this.translate.instant('core.imageviewer'));
  private readonly translate = inject(TranslateService);
  private readonly pane = viewChild.required<ElementRef<HTMLElement>>('pane');
  private readonly imageElement = viewChild.required<ElementRef<HTMLImageElement>>('picture');

  constructor() {
    // The two view children cannot be read yet while the constructor runs, so the effect puts that
    // off until the view exists. Its cleanup runs before a rerun and when the page is destroyed,
    // which takes the listeners and the resize observer away.
    effect((onCleanup) => {
      const zoom = new ImageZoom(this.pane().nativeElement, this.imageElement().nativeElement);
      onCleanup(() => zoom.destroy());
    });
  }

  protected closeModal(): void {
    void ModalController.instance.dismiss();
  }
}
