import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';

/** Stands where a list would be, and says why there is none. */
@Component({
  selector: 'core-empty-box',
  imports: [IonIcon],
  templateUrl: 'empty-box.html',
  styleUrl: 'empty-box.css',
})
export class CoreEmptyBoxComponent {
  /** Already translated. */
  readonly message = input('');
  readonly icon = input<string>();
  /** The address of a picture; an icon wins over it. */
  readonly image = input<string>();
  /** Whether to stand in the flow of the page instead of in the middle of it. */
  readonly inline = input<unknown>();
  readonly flipIconRtl = input<unknown>();

  protected readonly inFlow = computed(() => !!this.inline() || (!this.image() && !this.icon()));
}
