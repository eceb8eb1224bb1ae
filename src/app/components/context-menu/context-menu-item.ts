import { Directive, EventEmitter, Output, input } from '@angular/core';

/** An entry of a context menu. It draws nothing: the menu's popover does. */
@Directive({ selector: 'core-context-menu-item' })
export class CoreContextMenuItemComponent {
  readonly content = input.required<string>();
  /** Higher stands first. */
  readonly priority = input(0);
  readonly hidden = input(false);
  /** Icon at the end of the row; "spinner" while work goes on. */
  readonly iconAction = input<string>();
  readonly iconSlash = input(false);
  /** Icon at the start of the row. */
  readonly iconDescription = input<string>();
  readonly ariaDescription = input<string>();
  readonly ariaAction = input<string>();
  readonly closeOnClick = input(true);
  readonly badge = input<string | number>();
  readonly badgeClass = input<string>();
  readonly href = input<string>();
  readonly captureLink = input<boolean>();
  readonly autoLogin = input<string>();

  /** The entry was chosen. Call the argument when the work has ended. Whether anybody listens decides on its icon. */
  @Output() readonly action = new EventEmitter<() => void>();
  /** The menu closed after the entry was chosen. */
  @Output() readonly onClosed = new EventEmitter<void>();
}
