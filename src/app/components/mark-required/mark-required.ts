import { AfterViewInit, Component, ElementRef, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslateService } from '@ngx-translate/core';
import { CoreTextUtils, CoreUtils } from '@/singletons/companions';

/** Marks the label of a field that must be filled in. In an `ion-label`, put it on a `span`. */
@Component({
  // eslint-disable-next-line @angular-eslint/component-selector -- it marks any label, which keeps its own element
  selector: '[core-mark-required]',
  imports: [IonIcon],
  templateUrl: 'mark-required.html',
  styleUrl: 'mark-required.css',
})
export class CoreMarkRequiredComponent implements AfterViewInit {
  readonly coreMarkRequired = input<unknown>(undefined, { alias: 'core-mark-required' });

  protected readonly required = computed(() => CoreUtils.instance.isTrueOrOne(this.coreMarkRequired()));
  protected readonly requiredLabel: string = inject(TranslateService).instant('core.required');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  ngAfterViewInit(): void {
    const label = this.element.getAttribute('aria-label');
    if (this.required()) {
      const text = label || CoreTextUtils.instance.cleanTags(this.element.innerHTML, true).trim();
      if (text) {
        this.element.setAttribute('aria-label', `${text} ${this.requiredLabel}`);
      }
    } else if (label) {
      this.element.setAttribute('aria-label', label.replace(` ${this.requiredLabel}`, ''));
    }
  }
}
