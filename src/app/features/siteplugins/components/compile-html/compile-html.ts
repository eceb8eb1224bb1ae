import {
  ChangeDetectorRef,
  Component,
  ComponentRef,
  DestroyRef,
  ViewContainerRef,
  ViewEncapsulation,
  afterEveryRender,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreLogger } from '@/singletons/logger';
import { runScript } from '../../services/run-script';
import { live } from './live';

/** A component made from a template at run time. Its fields are those of the data, and what the script adds. */
export type CoreLiveComponent = Record<string, unknown>;

/**
 * Makes a component of a template and a script, and shows it. Both have all rights of the app: never hand it what a user
 * could have written. Only `core-site-plugins-plugin-content` uses it, which sees to that.
 */
@Component({
  selector: 'core-compile-html',
  imports: [CoreLoadingComponent, TranslatePipe],
  template: `
    <ng-container #place />
    @if (making()) {
      <core-loading />
    }
    @if (failed()) {
      <p class="core-danger-item">{{ 'core.siteplugins.errorshow' | translate }}</p>
    }
  `,
  styleUrl: './compile-html.css',
  encapsulation: ViewEncapsulation.None,
})
export class CoreCompileHtmlComponent {
  readonly text = input('');
  readonly script = input('');
  readonly jsData = input<Readonly<Record<string, unknown>>>({});
  /** Whether to make it again also when the template is the same. */
  readonly forceCompile = input(false);
  readonly created = output<CoreLiveComponent>();

  protected readonly making = signal(false);
  protected readonly failed = signal(false);
  /** Raised when the component has changed something in itself. */
  readonly changes = signal(0);

  private readonly place = viewChild.required('place', { read: ViewContainerRef });
  private readonly logger = CoreLogger.getInstance('CoreCompileHtmlComponent');
  private readonly destroyRef = inject(DestroyRef);
  private component?: ComponentRef<CoreLiveComponent>;
  private shownText?: string;

  constructor() {
    effect(() => {
      const [text, script, data] = [this.text(), this.script(), this.jsData()];
      untracked(() => void this.show(text, script, data));
    });
    afterEveryRender(() => this.render());
    this.destroyRef.onDestroy(() => this.remove());
  }

  get componentInstance(): CoreLiveComponent | undefined {
    return this.component?.instance;
  }

  private async show(text: string, script: string, data: Readonly<Record<string, unknown>>): Promise<void> {
    if (this.component && text === this.shownText && !this.forceCompile()) {
      Object.assign(this.component.instance, data);
      return;
    }
    this.shownText = text;
    this.making.set(!this.component);
    const { compile } = await import('./compile');
    // Newer input can come meanwhile, or the element can go.
    if (text !== this.shownText || this.destroyRef.destroyed) {
      return;
    }

    this.remove();
    this.making.set(false);
    this.failed.set(false);
    try {
      const component = this.place().createComponent(compile(this.makeClass(data), text));
      this.component = component;
      // It is rendered apart: an expression that fails would stop the rendering of all that follows on the screen.
      component.changeDetectorRef.detach();
      runScript(script, component.instance);
      this.render();
      if (!this.failed()) {
        this.created.emit(component.instance);
      }
    } catch (error) {
      this.fail(error);
    }
  }

  private makeClass(data: Readonly<Record<string, unknown>>): new () => CoreLiveComponent {
    const changed = (): void => queueMicrotask(() => this.changes.update((count) => count + 1));
    class LiveComponent {
      constructor() {
        Object.assign(this, data);
        const view = inject(ChangeDetectorRef);
        return live(this, () => {
          view.markForCheck();
          changed();
        });
      }
    }
    return LiveComponent as new () => CoreLiveComponent;
  }

  private render(): void {
    try {
      this.component?.changeDetectorRef.detectChanges();
    } catch (error) {
      this.fail(error);
    }
  }

  private fail(error: unknown): void {
    this.logger.error('The content of a plugin fails', error);
    this.remove();
    this.failed.set(true);
  }

  private remove(): void {
    this.component?.destroy();
    this.component = undefined;
  }
}
