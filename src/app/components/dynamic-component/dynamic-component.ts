import {
  Component,
  ComponentRef,
  DoCheck,
  KeyValueDiffer,
  KeyValueDiffers,
  OnChanges,
  SimpleChanges,
  Type,
  ViewContainerRef,
  inject,
  input,
  reflectComponentType,
  signal,
  viewChild,
} from '@angular/core';

/** Shows a component whose class is only known at run time. Until there is one, it shows its own content. */
@Component({
  selector: 'core-dynamic-component',
  template: '<ng-container #place />@if (!created()) {<ng-content />}',
})
export class CoreDynamicComponent implements OnChanges, DoCheck {
  readonly component = input<Type<unknown> | null>();
  /** Values for the inputs of the component, by name. */
  readonly data = input<Record<string, unknown> | null>();

  protected readonly created = signal<ComponentRef<unknown> | undefined>(undefined);
  private readonly place = viewChild.required('place', { read: ViewContainerRef });
  private readonly differ: KeyValueDiffer<string, unknown> = inject(KeyValueDiffers).find({}).create();
  private inputNames = new Set<string>();
  private componentChanged = false;

  /** The created component, for hosts that call its operations. */
  get instance(): unknown {
    return this.created()?.instance;
  }

  ngOnChanges(changes: SimpleChanges): void {
    this.componentChanged ||= !!changes['component'];
  }

  // Hosts also change entries of the record that they gave.
  ngDoCheck(): void {
    if (this.componentChanged) {
      this.componentChanged = false;
      this.create();
    }
    const created = this.created();
    const changes = created && this.differ.diff(this.data() ?? {});
    if (!changes) {
      return;
    }
    changes.forEachAddedItem(({ key, currentValue }) => this.give(created, key, currentValue));
    changes.forEachChangedItem(({ key, currentValue }) => this.give(created, key, currentValue));
    changes.forEachRemovedItem(({ key }) => this.give(created, key, undefined));
  }

  private create(): void {
    const component = this.component();
    this.place().clear();
    // All values are new to a new component.
    this.differ.diff({});
    if (!component) {
      this.created.set(undefined);
      return;
    }
    this.inputNames = new Set(reflectComponentType(component)?.inputs.map(({ templateName }) => templateName));
    this.created.set(this.place().createComponent(component));
  }

  /** A record can hold more than this component takes. */
  private give(created: ComponentRef<unknown>, name: string, value: unknown): void {
    if (this.inputNames.has(name)) {
      created.setInput(name, value);
    }
  }
}
