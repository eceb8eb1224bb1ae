/*
 * Tests the comment counter of an entry, created by itself with its inputs bound, against a demo
 * site that the tests configure. `show` creates it and records what `onLoading` emits. `shows`
 * waits for a text, since the count arrives from the site only after creation.
 */
import { inputBinding, outputBinding, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { CoreNavigator, CoreSites } from '@/singletons/companions';
import { setUpClient } from '@testing/client';
import { DemoSite, demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import { CoreCommentsComponent } from './components/comments/comments';

describe('The comments of an entry', () => {
  setUpClient();

  let demo: DemoSite;
  let loading: boolean[];
  beforeEach(() => {
    demo = demoSite();
    loading = [];
  });
  afterEach(() => vi.restoreAllMocks());

  function show(itemId: number): ComponentFixture<CoreCommentsComponent> {
    const item = { contextLevel: 'user', instanceId: 3, component: 'blog', itemId, area: 'format_blog' };
    return TestBed.createComponent(CoreCommentsComponent, {
      bindings: [
        ...Object.entries(item).map(([name, value]) => inputBinding(name, signal(value))),
        outputBinding<boolean>('onLoading', (value) => loading.push(value)),
      ],
    });
  }
  const shows = (fixture: ComponentFixture<unknown>, text: string) =>
    eventually(() => expect(fixture.nativeElement.textContent.trim()).toBe(text));

  it('are counted, and open with a tap', async () => {
    await signIn(demo);
    const entry = show(17);
    // Entry 17 has 17 comments on the demo site, and entry 0, used below, has none.
    await shows(entry, 'Comments (17)');
    // A single load gives one pair. A needless second load at the start would show up here.
    expect(loading).toEqual([true, false]);

    // The push is replaced, so the tap is tested without a viewer page, for which this set-up has
    // no route.
    const push = vi.spyOn(CoreNavigator.instance, 'push').mockResolvedValue(true);
    entry.nativeElement.querySelector('button').click();
    expect(push.mock.calls[0][0]).toBe('CoreCommentsViewerPage');
    expect(push.mock.calls[0][1]).toMatchObject({ componentName: 'blog', itemId: 17, instanceId: 3 });
  });

  it('come back after a failure', async () => {
    await signIn(demo);
    await demo.control({ faults: [{ kind: 'error', function: 'core_comment_get_comments' }] });
    const entry = show(0);
    await shows(entry, "The comments couldn't be loaded.");
    expect(entry.nativeElement.querySelector('button')).toBeNull();
    // Nothing else triggers the second try: the component hears of the invalidation and, being
    // visible, loads again.
    await CoreSites.instance.getCurrentSite()!.invalidateWsCache();
    await shows(entry, 'Comments (0)');
  });

  it('are not mentioned where the site has none', async () => {
    // The component looks only once, at its creation, whether comments are available, so the
    // setting has to be in force by then.
    await demo.control({ settings: { features: { usecomments: 0 } } });
    await signIn(demo);
    const entry = show(17);
    await entry.whenStable();
    expect(entry.nativeElement.textContent).toBe('');
  });
});
