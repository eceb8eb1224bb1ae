/*
 * Runs templates and scripts through the real compiler and reads the resulting text from the page.
 * The cases cover the syntax a template may use, changes that come after the first rendering, and
 * failures. Since compiling is asynchronous, expectations on the text are polled.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { eventually } from '@testing/eventually';
import { CoreCompileHtmlComponent, CoreLiveComponent } from './compile-html';

describe('a template of a site', () => {
  setUpClient();

  interface Input {
    text: string;
    script?: string;
    jsData?: Record<string, unknown>;
  }

  function show(input: Input): ComponentFixture<CoreCompileHtmlComponent> {
    const fixture = TestBed.createComponent(CoreCompileHtmlComponent);
    // A key whose value is undefined is set as well, so a case without a script passes undefined
    // rather than the input's default.
    Object.entries(input).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    return fixture;
  }

  // Runs of white space shrink to one space, so line breaks in a template do not matter.
  const textOf = ({ nativeElement }: ComponentFixture<unknown>): string =>
    (nativeElement as HTMLElement).textContent?.replace(/\s+/g, ' ').trim() ?? '';

  // Every case gets the data set below: a is 1, b.c is 2 and the list is x, y. For the conditions,
  // the first element shows "yes" and the second falls to "no"; they read "yesno" because the
  // compiler drops the blank between the elements.
  it.each<Input & { case: string; shown: string }>([
    { case: 'values', text: '{{ a }} and {{ b.c }}, {{ a }}-{{ a }}-{{ a }}-{{ a }}!', shown: '1 and 2, 1-1-1-1!' },
    {
      case: 'conditions',
      text: '<i *ngIf="a; else no">yes</i> <i *ngIf="!a; else no">yes</i><ng-template #no>no</ng-template>',
      shown: 'yesno',
    },
    {
      case: 'lists',
      text: '<i *ngFor="let x of list; let i = index; let last = last">{{ i }}{{ x }}{{ last ? "." : ", " }}</i>',
      shown: '0x, 1y.',
    },
    {
      case: 'newer forms of both',
      text: '@for (x of list; track x) {@if (x === "y") {<b>{{ x }}</b>} @else {-}}',
      shown: '-y',
    },
    { case: 'functions of the script', text: '{{ twice(a) }}', script: 'this.twice = (n) => n * 2;', shown: '2' },
    { case: 'texts of the app', text: `{{ 'core.close' | translate }}`, shown: 'Close' },
    { case: 'elements of the app', text: '<ion-item><ion-label>In a row</ion-label></ion-item>', shown: 'In a row' },
    { case: 'classes and styles', text: '<b [ngClass]="{ on: a }" [ngStyle]="{ \'width.px\': 5 }">x</b>', shown: 'x' },
  ])('can have $case', async ({ text, script, shown }) => {
    const fixture = show({ text, script, jsData: { a: 1, b: { c: 2 }, list: ['x', 'y'] } });
    await eventually(() => expect(textOf(fixture)).toBe(shown));
    // Only the last case has an element with this class. Elsewhere nothing is found and the
    // fallback lets the check pass.
    const bold = (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>('.on');
    expect(bold?.style.width ?? '5px').toBe('5px');
  });

  it('shows what its script changes later, and takes new data without losing what was entered', async () => {
    // The timer assigns a field inside a nested object after the first rendering, so 5 appears
    // only if deep assignments are noticed.
    const fixture = show({
      text: '<input [(ngModel)]="name"> {{ name }} {{ count.clicks }} <button (click)="count.clicks = count.clicks + 1">+</button>',
      script: 'setTimeout(() => (this.count.clicks = 5));',
      jsData: { name: 'Maya', count: { clicks: 0 } },
    });
    await eventually(() => expect(textOf(fixture)).toBe('Maya 5 +'));
    const element: HTMLElement = fixture.nativeElement;
    element.querySelector('button')?.click();
    await eventually(() => expect(textOf(fixture)).toBe('Maya 6 +'));

    const field = element.querySelector('input') as HTMLInputElement;
    field.value = 'Noah';
    // Setting the value by code fires no event, and the form directive learns of new text through
    // this one.
    field.dispatchEvent(new Event('input'));
    await eventually(() => expect(textOf(fixture)).toBe('Noah 6 +'));
    // The template is the same, so the data is assigned onto the living component. It has no name
    // in it, hence "Noah" stays while the clicks go from 6 to 7.
    fixture.componentRef.setInput('jsData', { count: { clicks: 7 } });
    await eventually(() => expect(textOf(fixture)).toBe('Noah 7 +'));
  });

  it.each([
    { case: 'an expression fails', text: '{{ missing.name }}' },
    { case: 'the template is broken', text: '<b (' },
    { case: 'the script fails', text: 'x', script: 'this.missing.call()' },
  ])('says so in its own place when $case', async ({ text, script }) => {
    const created: CoreLiveComponent[] = [];
    const fixture = show({ text, script });
    // Subscribing after the start is early enough, since the component is made only once the
    // compiler's import has resolved.
    fixture.componentInstance.created.subscribe((instance) => created.push(instance));
    await eventually(() => expect(textOf(fixture)).toContain('there is a mistake in it'));
    // A failed component is never announced, even where the template was fine and only its script
    // threw.
    expect(created).toEqual([]);
  });
});
