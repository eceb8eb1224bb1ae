/*
 * Implements the framework's familiar attributes for conditions, lists, classes, styles and
 * template outlets. Directives whose input can be altered in place do their work at every check;
 * the other two act only when an input is replaced. Each keeps what it last drew or set, so that
 * it can undo just that.
 */
import {
  Directive,
  DoCheck,
  ElementRef,
  EmbeddedViewRef,
  OnChanges,
  TemplateRef,
  ViewContainerRef,
  inject,
  input,
} from '@angular/core';

// What templates of plugins know from the framework's common module. That lies in the first download as far as the app
// itself uses it: taking these from there would add them to it.

@Directive({ selector: '[ngIf]' })
export class CoreIfDirective implements OnChanges {
  readonly ngIf = input<unknown>();
  readonly ngIfThen = input<TemplateRef<unknown> | null>();
  readonly ngIfElse = input<TemplateRef<unknown> | null>();

  private readonly place = inject(ViewContainerRef);
  private readonly template = inject<TemplateRef<unknown>>(TemplateRef);
  private shown?: TemplateRef<unknown> | null;
  private view?: EmbeddedViewRef<unknown>;

  ngOnChanges(): void {
    const value = this.ngIf();
    const template = value ? (this.ngIfThen() ?? this.template) : this.ngIfElse();
    // Going from 1 to 2 keeps the view and whatever was typed in it; only another template
    // rebuilds it. A false value at the start, with no else template, matches the initial
    // undefined and draws nothing.
    if (template !== this.shown) {
      this.shown = template;
      this.place.clear();
      this.view = template ? this.place.createEmbeddedView(template, {}) : undefined;
    }
    // Runs for kept views too, so that a template variable follows the value. Without a view it
    // fills a throwaway object.
    Object.assign((this.view?.context as object | undefined) ?? {}, { $implicit: value, ngIf: value });
  }
}

/** A row is used again for what stands in its place later. */
@Directive({ selector: '[ngFor][ngForOf]' })
export class CoreForDirective implements DoCheck {
  readonly ngForOf = input<Iterable<unknown> | null>();
  readonly ngForTrackBy = input<unknown>();

  private readonly place = inject(ViewContainerRef);
  private readonly template = inject<TemplateRef<Record<string, unknown>>>(TemplateRef);
  private readonly views: EmbeddedViewRef<Record<string, unknown>>[] = [];

  /**
   * Pushing to the same array does not count as a changed input, so the items are read anew at
   * each check.
   */
  ngDoCheck(): void {
    const items = [...(this.ngForOf() ?? [])];
    const count = items.length;
    // Going from three items to one destroys rows 2 and 1; row 0 stays and gets its new item
    // below.
    while (this.views.length > count) {
      this.views.pop()?.destroy();
    }
    items.forEach((item, index) => {
      this.views[index] ??= this.place.createEmbeddedView(this.template, {});
      Object.assign(this.views[index].context, {
        ...{ $implicit: item, ngForOf: this.ngForOf(), index, count },
        ...{ first: index === 0, last: index === count - 1, even: index % 2 === 0, odd: index % 2 === 1 },
      });
    });
  }
}

@Directive({ selector: '[ngClass]' })
export class CoreClassDirective implements DoCheck {
  readonly ngClass = input<string | readonly string[] | Readonly<Record<string, unknown>> | null>();

  private readonly element = inject<ElementRef<Element>>(ElementRef).nativeElement;
  private added: readonly string[] = [];

  ngDoCheck(): void {
    const given = this.ngClass() ?? [];
    const isList = typeof given === 'string' || Array.isArray(given);
    // "a b" and ["a", "b"] both end as two classes, while { a: 1, b: 0 } gives only a.
    const names = isList ? [given].flat() : Object.entries(given).flatMap(([name, isOn]) => (isOn ? name : []));
    const classes = names.join(' ').split(/\s+/).filter(Boolean);
    // Only names added here earlier are taken off, so other classes of the element stay.
    this.element.classList.remove(...this.added.filter((name) => !classes.includes(name)));
    this.element.classList.add(...classes);
    this.added = classes;
  }
}

@Directive({ selector: '[ngStyle]' })
export class CoreStyleDirective implements DoCheck {
  readonly ngStyle = input<Readonly<Record<string, string | number | null>> | null>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private set: readonly string[] = [];

  ngDoCheck(): void {
    // "fontSize.px" with 5 becomes font-size: 5px. Null gives an empty text, which removes the
    // property.
    const styles = Object.entries(this.ngStyle() ?? {}).map(([key, value]) => {
      // "width.px": a number and its unit.
      const [name, unit = ''] = key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`).split('.');
      return { name, value: value === null || value === undefined ? '' : `${value}${unit}` };
    });
    const names = styles.map(({ name }) => name);
    this.set.filter((name) => !names.includes(name)).forEach((name) => this.element.style.removeProperty(name));
    styles.forEach(({ name, value }) => this.element.style.setProperty(name, value));
    this.set = names;
  }
}

@Directive({ selector: '[ngTemplateOutlet]' })
export class CoreTemplateOutletDirective implements OnChanges {
  readonly ngTemplateOutlet = input<TemplateRef<unknown> | null>();
  readonly ngTemplateOutletContext = input<object | null>();

  private readonly place = inject(ViewContainerRef);

  ngOnChanges(): void {
    const template = this.ngTemplateOutlet();
    // Any changed input rebuilds the view, so a fresh context object at every check would lose the
    // state inside it.
    this.place.clear();
    if (template) {
      this.place.createEmbeddedView(template, this.ngTemplateOutletContext() ?? {});
    }
  }
}
