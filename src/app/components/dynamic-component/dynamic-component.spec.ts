/*
 * Drives one host through its signals: no class, a class, a new record, the same record changed in
 * place, then no class again. The guest counts its constructions and logs the input names of each
 * change, so that an update can be told from a rebuild.
 */
import { Component, Input, OnChanges, SimpleChanges, Type, input, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreDynamicComponent } from './dynamic-component';

@Component({ selector: 'app-guest', template: '{{ title() }} {{ count }}' })
class Guest implements OnChanges {
  static made = 0;
  readonly title = input('');
  @Input() count = 0;
  readonly changes: string[][] = [];

  constructor() {
    Guest.made++;
  }

  ngOnChanges(changes: SimpleChanges): void {
    this.changes.push(Object.keys(changes));
  }
}

@Component({
  selector: 'app-host',
  imports: [CoreDynamicComponent],
  template:
    '<core-dynamic-component [component]="component()" [data]="data()">Own</core-dynamic-component>{{ tick() }}',
})
class Host {
  readonly component = signal<Type<unknown> | undefined>(undefined);
  readonly data = signal<Record<string, unknown>>({ title: 'A', count: 1, other: 'not for it' });
  readonly tick = signal('');
}

describe('a component chosen at run time', () => {
  it('takes the place of the content, and follows its data without being made again', async () => {
    const fixture = TestBed.createComponent(Host);
    const host = fixture.componentInstance;
    const text = async (): Promise<string | undefined> => {
      await fixture.whenStable();
      return fixture.nativeElement.textContent.trim();
    };
    expect(await text()).toBe('Own');
    host.component.set(Guest);
    expect(await text()).toBe('A 1');
    host.data.set({ title: 'B', count: 1 });
    expect(await text()).toBe('B 1');
    // A host may also change the record that it gave.
    host.data()['count'] = 2;
    // Changing an entry notifies no signal. The new tick gets the host checked, which runs
    // ngDoCheck of the dynamic component, where the differ finds the count; text() trims the space
    // away.
    host.tick.set(' ');
    expect(await text()).toBe('B 2');
    expect(Guest.made).toBe(1);

    const dynamic = fixture.debugElement.children[0].componentInstance as CoreDynamicComponent;
    // The second record keeps count at 1, so only the title is given again. 'other' is no input of
    // the guest and never reaches it.
    expect((dynamic.instance as Guest).changes).toEqual([['title', 'count'], ['title'], ['count']]);
    host.component.set(undefined);
    expect(await text()).toBe('Own');
  });
});
