import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  TemplateRef,
  contentChild,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { CoreUtils } from '@/singletons/companions';

/** One of the `core-tabs`. Its content stands in a template, and is made when the tab is first selected. */
@Component({
  selector: 'core-tab',
  imports: [NgTemplateOutlet],
  template: `
    @if (wasSelected()) {
      <ng-container [ngTemplateOutlet]="template()" />
    }
  `,
  host: {
    role: 'tabpanel',
    '[id]': 'id()',
    '[hidden]': '!selected()',
    '[attr.aria-labelledby]': "id() + '-tab'",
    '[style.display]': "selected() ? 'block' : 'none'",
  },
})
export class CoreTabComponent {
  readonly title = input<string>();
  readonly icon = input<string>();
  readonly badge = input<string | number>();
  readonly badgeStyle = input<string>();
  readonly show = input(true);
  /** It only stands in the bar: its host opens a page over these tabs when `ionSelect` says that it was chosen. */
  readonly opensPage = input(false);
  readonly id = input(`core-tab-${CoreUtils.instance.getUniqueId('CoreTabComponent')}`);
  /** The tab became the selected one, or was chosen to open its page. */
  readonly ionSelect = output<CoreTabComponent>();

  readonly template = contentChild.required(TemplateRef);
  readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly selected = signal(false);
  protected readonly wasSelected = linkedSignal<boolean, boolean>({
    source: this.selected,
    computation: (selected, previous) => selected || !!previous?.value,
  });

  /** For the tabs around it. */
  select(selected: boolean): void {
    if (selected !== this.selected()) {
      this.selected.set(selected);
      if (selected) {
        this.ionSelect.emit(this);
      }
    }
  }
}
