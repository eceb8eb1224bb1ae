/*
 * Tests when a page with unsaved work is asked about before it is destroyed, be it by navigation,
 * signing out or closing the window. FormPage registers its checks with askBeforeLeaving and reads
 * its state from variables that the tests change, while events collects what happened to it. The
 * same pages lie under two tabs, below a route with leaveGuard. Each test begins at /home/form/1,
 * with /home beneath it. A leaving that raises a question is started without awaiting it, since it
 * can't end before the alert is answered.
 */
import { Location } from '@angular/common';
import { Component, input, OnDestroy, viewChild } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { NavigationCancel, Router } from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { filter, firstValueFrom } from 'rxjs';
import { CoreRouterOutletComponent } from '@/components/router-outlet/router-outlet';
import { splitViewRoute } from '@/components/split-view/routes';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreLeaveChecks, askBeforeLeaving } from '@/services/leave-checks';
import { CoreDomUtils, CoreNavigator } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { ModalController } from '@/singletons/platform';
import { setUpClient } from '@testing/client';
import { answerAlert } from '@testing/dialogs';
import { eventually } from '@testing/eventually';
import { openPages, providePages } from '@testing/pages';
import { leaveGuard } from './leave';

/**
 * Unsaved work is whatever isn't empty here. All open forms share it, so emptying it saves every
 * one of them.
 */
let text: string;
let isInDrafts: boolean;
/**
 * In order of occurrence, which lets a test tell a discard before the closing from a closing
 * alone.
 */
let events: string[];
let shown: ComponentFixture<unknown>;

@Component({ selector: 'app-form', template: '{{ id() }}' })
class FormPage implements OnDestroy {
  /**
   * Takes the id of the route, so that events tells which of several forms was closed.
   */
  readonly id = input('');

  constructor() {
    askBeforeLeaving({
      hasChanges: () => text !== '',
      isInDrafts: () => isInDrafts,
      discard: () => events.push('discarded'),
    });
  }

  /**
   * Runs when the page is destroyed, not when another one covers it. As long as no "closed" is
   * noted, the form and its text are still there.
   */
  ngOnDestroy(): void {
    events.push(`closed ${this.id()}`);
  }
}

@Component({ selector: 'app-other', template: '' })
class OtherPage {}

/**
 * With the tabs attribute the outlet keeps a stack of pages for each tab, so a form survives while
 * the user is in the other tab.
 */
@Component({
  selector: 'app-menu',
  imports: [CoreRouterOutletComponent],
  template: '<ion-router-outlet tabs="true" />',
})
class MenuPage {}

@Component({
  selector: 'app-list',
  imports: [CoreSplitViewComponent],
  template: '<core-split-view when="all" />',
})
class ListPage {
  readonly panes = viewChild.required(CoreSplitViewComponent);
}

/**
 * Used under both home and more, so the same form can be open in each, as /home/form/1 and
 * /more/form/2.
 */
const pages = [
  { path: '', component: OtherPage },
  { path: 'form/:id', component: FormPage },
  { path: 'other/:id', component: OtherPage },
  splitViewRoute({ path: 'list', component: ListPage }, [{ path: 'entry/:id', component: FormPage }]),
];

describe('a page with unsaved work', () => {
  setUpClient(
    ...providePages([
      {
        path: '',
        canActivateChild: [leaveGuard],
        children: [
          { path: 'login', component: OtherPage },
          { path: 'login/reconnect', component: OtherPage },
          {
            path: '',
            component: MenuPage,
            children: [
              { path: 'home', children: pages },
              { path: 'more', children: pages },
            ],
          },
        ],
      },
    ]),
  );

  const url = (): string => TestBed.inject(Router).url;
  // An alert that was created but isn't presented carries the class overlay-hidden and doesn't
  // count.
  const alerts = (): number => document.querySelectorAll('ion-alert:not(.overlay-hidden)').length;
  // Going to the other tab keeps the pages of the one that is left. Within the same tab, going to
  // its root closes what lay above it.
  const tab = (address: string) => TestBed.inject(NavController).navigateRoot(address);

  // The variables are reset before the form opens, since its checks read them. The pages must be
  // registered before push() can find them by name. Those without a leading slash open within the
  // current tab.
  beforeEach(async () => {
    text = 'typed';
    isInDrafts = false;
    events = [];
    CoreNavigator.instance.registerPages({ Form: 'form/:id', Other: 'other/:id', Login: '/login', List: 'list' });
    shown = await openPages('/home');
    await CoreNavigator.instance.push('Form', { id: 1 });
  });

  it('is not asked when another page opens over it, when the tab changes, and when they come back', async () => {
    await CoreNavigator.instance.push('Other', { id: 1 });
    await tab('/more');
    await tab('/home/other/1');
    // The history reads /home, /home/form/1, /home/other/1, /more, /home/other/1 by now, so one
    // step back is the other tab and not the form.
    TestBed.inject(Location).back();
    await eventually(() => expect(url()).toBe('/more'));
    await tab('/home/other/1');
    // Unlike the browser's Back, this follows the stack of the tab: it takes the other page off
    // and uncovers the form, which was never destroyed.
    await TestBed.inject(NavController).pop();
    expect([url(), alerts(), events]).toEqual(['/home/form/1', 0, []]);

    // The browser's Back may lead to another tab.
    await tab('/more');
    // Now each tab holds a form with unsaved text, and neither may be asked about, as changing
    // tabs closes neither.
    await CoreNavigator.instance.push('Form', { id: 2 });
    await tab('/home/form/1');
    await tab('/more/form/2');
    TestBed.inject(Location).back();
    await eventually(() => expect(url()).toBe('/home/form/1'));
    expect([alerts(), events]).toEqual([0, []]);
  });

  it.each<[string, () => unknown, string]>([
    ['the back button', () => TestBed.inject(NavController).pop(), '/home'],
    ["the browser's Back", () => TestBed.inject(Location).back(), '/home'],
    ['a page in place of all others', () => CoreNavigator.instance.push('Login', {}, { root: true }), '/login'],
  ])('stays with %s until the user gives it up', async (_way, leave, end) => {
    void leave();
    await answerAlert('Cancel');
    await eventually(() => expect(alerts()).toBe(0));
    expect([url(), events]).toEqual(['/home/form/1', []]);
    // The browser's Back has changed the address before the guard can refuse, so it has to be put
    // back. The URL of the router alone wouldn't show whether that happened.
    await eventually(() => expect(TestBed.inject(Location).path()).toBe('/home/form/1'));

    void leave();
    await answerAlert('OK');
    // The order matters: the work is discarded while its page still exists.
    await eventually(() => expect(events).toEqual(['discarded', 'closed 1']));
    expect(url()).toBe(end);
  });

  // Each condition is tried alone first. Without drafts, even /login/reconnect asks; with drafts,
  // /login still asks. Only both together pass, and then "discarded" is missing from events, so
  // the drafts are kept.
  it('is given up without a question only where its drafts are there again after signing in', async () => {
    void CoreNavigator.instance.openRoot('/login/reconnect');
    await answerAlert('Cancel');
    await eventually(() => expect(alerts()).toBe(0));
    isInDrafts = true;
    void CoreNavigator.instance.openRoot('/login');
    await answerAlert('Cancel');
    await eventually(() => expect(alerts()).toBe(0));
    await CoreNavigator.instance.openRoot('/login/reconnect');
    await eventually(() => expect([url(), alerts(), events]).toEqual(['/login/reconnect', 0, ['closed 1']]));
  });

  it('is asked too when it lies below the page that the user sees, and not once it is saved', async () => {
    await CoreNavigator.instance.push('Other', { id: 1 });
    // This would close both the page on top and the form below it, so the hidden form has to be
    // asked.
    void tab('/home');
    await answerAlert('Cancel');
    await eventually(() => expect(alerts()).toBe(0));
    expect(url()).toBe('/home/other/1');
    text = '';
    await tab('/home');
    await eventually(() => expect(events).toEqual(['closed 1']));
  });

  it('is asked before another one takes its place beside a list', async () => {
    await CoreNavigator.instance.push('List');
    const { panes } = shown.debugElement.query(By.directive(ListPage)).componentInstance as ListPage;
    // Nothing is beside the list yet, and the first form stays below it, so no work is lost.
    await panes().pushPath('entry/5');
    expect(alerts()).toBe(0);
    void panes().pushPath('entry/6');
    await answerAlert('Cancel');
    await eventually(() => expect(alerts()).toBe(0));
    expect([url(), events]).toEqual(['/home/list/entry/5', []]);
    void panes().pushPath('entry/6');
    await answerAlert('OK');
    // Only the entry that was replaced is discarded and closed. Form 1 below the list has the same
    // unsaved text and is left alone.
    await eventually(() => expect(events).toEqual(['discarded', 'closed 5']));
  });

  it('ends beside its list each time that its work is done', async () => {
    await CoreNavigator.instance.push('List');
    const { panes } = shown.debugElement.query(By.directive(ListPage)).componentInstance as ListPage;
    text = '';
    // Repeated, because after each closing the list must be able to open the next entry and close
    // that one too.
    for (const id of [5, 6, 7]) {
      await panes().pushPath(`entry/${id}`);
      await CoreNavigator.instance.back();
      await eventually(() => expect([url(), events.at(-1)]).toEqual(['/home/list', `closed ${id}`]));
    }
  });

  it('stays without a question while its work is being sent: nobody could answer behind that', async () => {
    const sending = await CoreDomUtils.instance.showModalLoading();
    onTestFinished(() => void sending.dismiss());
    // Listens before going back, since the router doesn't repeat past events. With no alert to
    // wait for, the cancelled navigation is the sign that the guard has refused.
    const refused = firstValueFrom(
      TestBed.inject(Router).events.pipe(filter((end) => end instanceof NavigationCancel)),
    );
    TestBed.inject(Location).back();
    await refused;
    expect([url(), alerts()]).toEqual(['/home/form/1', 0]);
  });

  it('is asked before the user signs out, and not afterwards', async () => {
    const answer = TestBed.inject(CoreLeaveChecks).canCloseAll();
    await answerAlert('Cancel');
    expect(await answer).toBe(false);
    await eventually(() => expect(alerts()).toBe(0));
    // The text is still "typed", so the form would be asked about again if this event didn't end
    // its say.
    CoreEvents.trigger(CoreEvents.LOGOUT);
    await CoreNavigator.instance.push('Login', {}, { root: true });
    expect([url(), alerts()]).toEqual(['/login', 0]);
  });

  it('closes itself after saving, whichever tab was open before and whatever the user is being asked', async () => {
    // After this detour the page before the form in the history is /more, yet closing the form
    // must lead to /home, the page below it in its tab.
    await tab('/more');
    await tab('/home/form/1');
    text = '';
    await CoreDomUtils.instance.showAlert('Your session has ended', 'Sign in again?');
    await CoreNavigator.instance.back();
    // The one alert is the question about the session: it neither blocks the closing nor is
    // dismissed by it.
    expect([url(), alerts()]).toEqual(['/home', 1]);
  });

  it('closes itself under a question however long the browser takes to go back', async () => {
    text = '';
    await CoreDomUtils.instance.showAlert('Your session has ended', 'Sign in again?');
    // Back does nothing for now, as if the browser were slow to answer.
    const browser = vi.spyOn(Location.prototype, 'back').mockReturnValue();
    // Only intervals are faked, so that promises and timeouts go on by themselves. Two seconds of
    // them pass before the real Back comes, and the closing must still be waiting for it.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    const closed = CoreNavigator.instance.back();
    await vi.advanceTimersByTimeAsync(2000);
    vi.useRealTimers();
    browser.mockRestore();
    TestBed.inject(Location).back();
    await closed;
    expect([url(), alerts()]).toEqual(['/home', 1]);
  });

  it('closes itself as soon as a question is answered, while the question still fades', async () => {
    const question = CoreDomUtils.instance.showConfirm('Done?');
    await eventually(() => expect(alerts()).toBe(1));
    text = '';
    const { config } = (window as unknown as { Ionic: { config: Map<string, boolean> } }).Ionic;
    // With animations on, the alert is still in the document while it fades, although its answer
    // has arrived. They are switched on only after it is shown, and off again even if the test
    // fails.
    config.set('animated', true);
    onTestFinished(() => void config.set('animated', false));
    await answerAlert('OK');
    await question;
    await CoreNavigator.instance.back();
    expect(url()).toBe('/home');
  });

  it('holds the window, and lets overlays go first', async () => {
    // dispatchEvent() returns false once a listener has called preventDefault(), which is how a
    // page makes the browser ask before the window closes. True means that nothing holds it.
    const closes = (): boolean => dispatchEvent(new Event('beforeunload', { cancelable: true }));
    expect(closes()).toBe(false);

    // A second form, this time in an overlay above the first. Back is meant for the modal, so the
    // address stays the same whether it is kept or closed.
    const modal = await ModalController.instance.create({ component: FormPage });
    await modal.present();
    TestBed.inject(Location).back();
    await answerAlert('Cancel');
    await eventually(() => expect(alerts()).toBe(0));
    expect([url(), modal.isConnected]).toEqual(['/home/form/1', true]);
    text = '';
    expect(closes()).toBe(true);
    TestBed.inject(Location).back();
    await eventually(() => expect(modal.isConnected).toBe(false));
    expect(url()).toBe('/home/form/1');
  });
});
