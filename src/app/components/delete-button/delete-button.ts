import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';

/** Deletes what stands in a row of a list; or keeps it after all, while the site hasn't heard of that. */
@Component({
  selector: 'core-delete-button',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    @if (deleted()) {
      <ion-button
        fill="clear"
        color="danger"
        [attr.aria-label]="'core.restore' | translate"
        (click)="choose($event, false)"
      >
        <ion-icon slot="icon-only" name="undo" aria-hidden="true" />
      </ion-button>
    } @else if (shown()) {
      <ion-button
        fill="clear"
        color="danger"
        animate.enter="core-slide-in-end"
        animate.leave="core-slide-out-end"
        [attr.aria-label]="'core.delete' | translate"
        (click)="choose($event, true)"
      >
        <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
      </ion-button>
    }
  `,
})
export class CoreDeleteButtonComponent {
  /** The user has asked for the buttons, and may delete this. */
  readonly shown = input(false);
  /** It goes once the site can be reached. */
  readonly deleted = input(false);

  readonly onDelete = output<void>();
  readonly onRestore = output<void>();

  protected choose(event: Event, deletes: boolean): void {
    // The row may lead somewhere.
    event.stopPropagation();
    (deletes ? this.onDelete : this.onRestore).emit();
  }
}
