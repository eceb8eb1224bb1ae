import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreNoTagsPipe } from '@/pipes/no-tags';
import { CoreTextUtils } from '@/singletons/companions';

/** The bar under the parts of a book or package: one back, one on, and what the whole is about. */
@Component({
  selector: 'core-navigation-bar',
  imports: [CoreFormatTextDirective, IonButton, IonIcon, CoreNoTagsPipe, TranslatePipe],
  templateUrl: 'navigation-bar.html',
  styleUrl: 'navigation-bar.css',
})
export class CoreNavigationBarComponent {
  /** Given back when the user chooses it; so is the next one. */
  readonly previous = input<unknown>();
  readonly previousTitle = input<string>();
  readonly next = input<unknown>();
  readonly nextTitle = input<string>();
  /** HTML, shown on a page of its own. */
  readonly info = input<string>();
  readonly title = input('');
  readonly component = input<string>();
  readonly componentId = input<string | number>();
  readonly contextLevel = input<string>();
  readonly contextInstanceId = input<number>();
  readonly courseId = input<number>();

  readonly action = output<unknown>();

  protected showInfo(): void {
    void CoreTextUtils.instance.viewText(this.title(), this.info() ?? '', {
      component: this.component(),
      componentId: this.componentId(),
      contextLevel: this.contextLevel(),
      instanceId: this.contextInstanceId(),
      courseId: this.courseId(),
    });
  }
}
