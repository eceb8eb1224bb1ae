import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { setUpClient } from '@testing/client';
import { CoreContextMenuComponent } from '../context-menu/context-menu';
import { CoreContextMenuItemComponent } from '../context-menu/context-menu-item';
import { CoreLoadingComponent } from '../loading/loading';
import { CoreNavbarButtonsComponent } from './navbar-buttons';

@Component({
  selector: 'app-activity',
  imports: [CoreContextMenuComponent, CoreContextMenuItemComponent, CoreNavbarButtonsComponent],
  template: `
    <core-navbar-buttons>
      <core-context-menu>
        <core-context-menu-item content="Refresh" [closeOnClick]="false" (action)="done = $event" />
      </core-context-menu>
    </core-navbar-buttons>
  `,
})
class Activity {
  done?: () => void;
}

@Component({
  selector: 'app-host',
  imports: [Activity, CoreLoadingComponent, IonHeader, IonToolbar],
  template: `
    <ion-header><ion-toolbar /></ion-header>
    <core-loading [hideUntil]="loaded()"><app-activity /></core-loading>
  `,
})
class Host {
  readonly loaded = signal(false);
}

describe('buttons of a part of a page', () => {
  setUpClient();

  async function open(): Promise<{ bar: HTMLElement; activity: Activity }> {
    const fixture = TestBed.createComponent(Host);
    document.body.append(fixture.nativeElement);
    onTestFinished(() => fixture.destroy());
    await fixture.whenStable();
    fixture.componentInstance.loaded.set(true);
    await fixture.whenStable();
    const activity = fixture.debugElement.query(({ name }) => name === 'app-activity').componentInstance;
    return { bar: fixture.nativeElement.querySelector('ion-toolbar'), activity };
  }

  it('stand in the header bar, also when that part had to wait for its data', async () => {
    const { bar } = await open();
    expect(bar.querySelector('core-context-menu ion-button')).not.toBeNull();
  });

  it('work that ends late closes its own menu, not the one that was opened since', async () => {
    const { bar, activity } = await open();
    const popovers = (): NodeListOf<HTMLIonPopoverElement> => document.querySelectorAll('ion-popover');
    const openMenu = async (): Promise<HTMLIonPopoverElement> => {
      const presented = new Promise((resolve) =>
        document.addEventListener('ionPopoverDidPresent', resolve, { once: true }),
      );
      bar.querySelector<HTMLElement>('core-context-menu ion-button')?.click();
      await presented;
      return popovers()[0];
    };

    const first = await openMenu();
    first.querySelector<HTMLElement>('core-context-menu-popover ion-item')?.click();
    const firstDone = activity.done;
    await first.dismiss();
    await vi.waitUntil(() => !popovers().length);

    const second = await openMenu();
    const dismissed = vi.fn();
    second.addEventListener('willDismiss', dismissed);
    firstDone?.();
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(dismissed).not.toHaveBeenCalled();
    second.querySelector<HTMLElement>('core-context-menu-popover ion-item')?.click();
    activity.done?.();
    await vi.waitUntil(() => !popovers().length);
  });
});
