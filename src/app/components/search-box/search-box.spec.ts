/*
 * Runs the search box against a signed-in demo site and checks what it emits and which earlier
 * searches it offers. Both tests sign in before they open a box, then type through the real input
 * element and collect the values of `onSubmit` in an array. Boxes opened with the same search area
 * share a history.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreSearchBoxComponent } from './search-box';

describe('the search box', () => {
  setUpClient();
  const site = demoSite();

  async function open(searchArea: string): Promise<ComponentFixture<CoreSearchBoxComponent>> {
    const fixture = TestBed.createComponent(CoreSearchBoxComponent);
    fixture.componentRef.setInput('searchArea', searchArea);
    fixture.componentRef.setInput('lengthCheck', 2);
    // A form outside the document ignores `requestSubmit()`, so the box has to be attached.
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    return fixture;
  }

  it('offers what was searched in the same place before, the latest first', async () => {
    await signIn(site);
    const first = await open('Courses');
    const searched: string[] = [];
    first.componentInstance.onSubmit.subscribe((text) => searched.push(text));
    const input: HTMLInputElement = first.nativeElement.querySelector('input');
    for (const text of ['x', 'tides', 'crabs', 'tides']) {
      input.value = text;
      // Setting `value` from a script fires no event, so the box would not learn of the text.
      input.dispatchEvent(new Event('input'));
      first.nativeElement.querySelector('form').requestSubmit();
      // Two searches of one millisecond have no order.
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
    // 'x' has one character, fewer than the two that `open` sets as the minimum, so it is dropped.
    expect(searched).toEqual(['tides', 'crabs', 'tides']);

    const offers = (box: ComponentFixture<unknown>): string[] => {
      const items: Element[] = Array.from(box.nativeElement.querySelectorAll('ion-item'));
      return items.map((item) => (item.textContent ?? '').trim());
    };
    // The history is saved and read again only after `onSubmit` has emitted, hence the waiting.
    // The repeated 'tides' is offered once, in front of 'crabs'.
    await eventually(() => expect(offers(first)).toEqual(['tides', 'crabs']));
    const [second, elsewhere] = [await open('Courses'), await open('People')];
    await eventually(() => expect(offers(second)).toEqual(['tides', 'crabs']));
    expect(offers(elsewhere)).toEqual([]);
  });

  it('searches with the key of the keyboard, but not with the one that ends a word', async () => {
    await signIn(site);
    const box = await open('Words');
    const searched: string[] = [];
    box.componentInstance.onSubmit.subscribe((text) => searched.push(text));
    const input: HTMLInputElement = box.nativeElement.querySelector('input');
    const pressEnter = (isComposing: boolean): unknown =>
      input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing }));
    input.value = '写真';
    input.dispatchEvent(new Event('input'));
    pressEnter(true);
    expect(searched).toEqual([]);
    // No rendering is awaited after the typing: the key must work from the current text, whose two
    // characters just reach the minimum.
    pressEnter(false);
    expect(searched).toEqual(['写真']);
  });
});
