import { Component, computed, contentChildren, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreUtils } from '@/singletons/companions';
import { openPopover } from '@/singletons/popover';
import { CoreTabComponent } from '../tabs/tab';
import { CoreContextMenuItemComponent } from './context-menu-item';

/** One button for all the secondary actions of a screen. */
@Component({
  selector: 'core-context-menu',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    @if (!hideMenu()) {
      <ion-button
        fill="clear"
        class="bar-button"
        aria-haspopup="dialog"
        [attr.aria-label]="ariaLabel() ?? ('core.displayoptions' | translate)"
        [attr.aria-expanded]="expanded()"
        [attr.aria-controls]="uniqueId"
        (click)="showContextMenu($event)"
      >
        <ion-icon slot="icon-only" [name]="icon()" aria-hidden="true" />
      </ion-button>
    }
    <ng-content />
  `,
})
export class CoreContextMenuComponent {
  readonly icon = input('ellipsis-vertical');
  readonly ariaLabel = input<string>();
  /** Stands above the entries. */
  readonly title = input<string>();

  /** Entries that stand elsewhere: in what a component that holds this menu was given. */
  readonly moreItems = input<readonly CoreContextMenuItemComponent[]>([]);

  private readonly ownItems = contentChildren(CoreContextMenuItemComponent);
  protected readonly items = computed(() => [...this.ownItems(), ...this.moreItems()]);
  protected readonly sortedItems = computed(() => this.items().sort((a, b) => b.priority() - a.priority()));
  private readonly tab = inject(CoreTabComponent, { optional: true });
  /** There is nothing to show, or it belongs to a tab that isn't open. */
  protected readonly hideMenu = computed(
    () => this.tab?.selected() === false || this.items().every((item) => item.hidden()),
  );
  protected readonly expanded = signal(false);
  protected readonly uniqueId = `core-context-menu-${CoreUtils.instance.getUniqueId('CoreContextMenuComponent')}`;

  async showContextMenu(event: Event): Promise<void> {
    this.expanded.set(true);
    const chosen = await openPopover<CoreContextMenuItemComponent>(
      async () => (await import('./context-menu-popover')).CoreContextMenuPopoverComponent,
      // The entries themselves: what their screen changes while the menu is open shows at once.
      { title: this.title() ?? '', items: this.sortedItems, uniqueId: this.uniqueId },
      event,
    ).finally(() => this.expanded.set(false));
    chosen?.onClosed.emit();
  }
}
