/*
 * Asks the block delegate how a block is to be shown and hands the answer to a dynamic component.
 * An effect writes the answer into `display`; the class, the component and its inputs are all
 * derived from that signal, so they change together.
 */
import { Component, computed, effect, input, signal, viewChild } from '@angular/core';
import { CoreDynamicComponent } from '@/components/dynamic-component/dynamic-component';
import { CoreBlockContent, CoreBlockHandlerData, CoreBlocks, CoreCourseBlock } from '../services/block-delegate';

/** Frame of a block: shows the component that serves its type, and nothing for a type that the client doesn't know. */
@Component({
  selector: 'core-block',
  imports: [CoreDynamicComponent],
  template: `
    @if (loaded() && componentClass() && block().visible) {
      <div [class]="class()"><core-dynamic-component [component]="componentClass()" [data]="data()" /></div>
    }
  `,
  styles: ':host { display: block }',
})
export class CoreBlockComponent {
  readonly block = input.required<CoreCourseBlock>();
  readonly contextLevel = input('');
  readonly instanceId = input(0);
  /** Further inputs of the block's component: "downloadEnabled". */
  readonly extraData = input<Record<string, unknown>>();

  private readonly display = signal<CoreBlockHandlerData | undefined>(undefined);
  protected readonly loaded = signal(false);
  protected readonly componentClass = computed(() => this.display()?.component);
  protected readonly class = computed(() => this.display()?.class ?? '');
  /**
   * Later entries win: `extraData` replaces everything before it, while `componentData` can't
   * replace the title or the block. With `componentData` of `{ title: 'A' }` and a display title
   * of `'B'`, the component gets `'B'`.
   */
  protected readonly data = computed(() => ({
    ...this.display()?.componentData,
    title: this.display()?.title,
    link: this.display()?.link,
    linkParams: this.display()?.linkParams,
    block: this.block(),
    contextLevel: this.contextLevel(),
    instanceId: this.instanceId(),
    ...this.extraData(),
  }));

  private readonly dynamicComponent = viewChild(CoreDynamicComponent);

  constructor() {
    // The three inputs are read before the promise is waited for, so the effect tracks them and
    // asks again when one changes.
    effect((onCleanup) => {
      // Each run has its own flag. If the block changes while the first answer is under way, the
      // cleanup clears the flag and the late answer can't replace the newer one.
      let isCurrent = true;
      onCleanup(() => (isCurrent = false));
      void CoreBlocks.instance
        .getBlockDisplayData(this.block(), this.contextLevel(), this.instanceId())
        .then((display) => {
          if (isCurrent) this.display.set(display);
        })
        .finally(() => this.loaded.set(true));
    });
  }

  /** Reads the block's data again. */
  async refresh(): Promise<void> {
    // Does nothing when no component is shown yet, or when the one shown offers no `refresh`.
    await (this.dynamicComponent()?.instance as CoreBlockContent | undefined)?.refresh?.();
  }
}
