/*
 * Looks up once, at init, how a plugin is to be shown, and keeps the answer in three signals for
 * the templates of the subclasses. Each subclass supplies the delegate that is asked.
 */
import { Directive, OnInit, Type, input, signal } from '@angular/core';
import type {
  AddonModAssignAssign,
  AddonModAssignPlugin,
  AddonModAssignSubmission,
} from '../../services/assign-records';
import type { AddonModAssignPluginDelegate, AddonModAssignPluginHandler } from '../../services/plugin-delegate';

/** What shows a plugin of a submission and of feedback: the component of its kind, or its text and files. */
@Directive()
export abstract class AddonModAssignPluginComponent implements OnInit {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly submission = input<AddonModAssignSubmission>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  readonly edit = input(false);

  protected readonly pluginComponent = signal<Type<unknown> | undefined>(undefined);
  protected readonly pluginLoaded = signal(false);
  protected readonly notSupported = signal(false);

  protected abstract readonly delegate: AddonModAssignPluginDelegate<AddonModAssignPluginHandler>;

  /**
   * The order matters: pluginLoaded comes last, so the generic contents keep showing the loading
   * until both the component and the support are known. Otherwise text could appear first without
   * its notice.
   */
  async ngOnInit(): Promise<void> {
    const plugin = this.plugin();
    this.pluginComponent.set(await this.delegate.getComponent(plugin, this.edit()));
    this.notSupported.set(!(await this.delegate.isSupported(plugin.type)));
    this.pluginLoaded.set(true);
  }
}
