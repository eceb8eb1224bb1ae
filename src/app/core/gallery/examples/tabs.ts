/*
 * Shows sets of tabs with few, too many, partly hidden and not yet loaded entries. Most contents
 * sit in an ng-template, which Angular doesn't create until something renders it, so the tab
 * component decides when they come to life. The context menu is inside the template of the first
 * tab and therefore can't exist before that tab's content does. Its entries that run an action get
 * a function as `$event` and call it when they are done: the one for stored data at once, the one
 * for refreshing after a delay.
 */
import { Component, signal } from '@angular/core';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { GalleryState } from '../state';

/** Tabs, and a context menu in the header bar that belongs to one of them. */
@Component({
  selector: 'app-tabs-example',
  imports: [
    CoreContextMenuComponent,
    CoreContextMenuItemComponent,
    CoreNavbarButtonsComponent,
    CoreTabComponent,
    CoreTabsComponent,
    GalleryState,
  ],
  template: `
    <app-gallery-state name="Few">
      <core-tabs>
        <core-tab title="Messages" icon="chatbubbles" [badge]="3">
          <ng-template>
            <p class="ion-padding">Three new messages</p>
            <core-navbar-buttons end>
              <core-context-menu>
                <core-context-menu-item
                  content="Open in browser"
                  href="https://example.org"
                  iconAction="open"
                  [priority]="900"
                />
                <core-context-menu-item
                  content="Refresh"
                  [priority]="700"
                  [closeOnClick]="false"
                  [iconAction]="refreshing() ? 'spinner' : 'refresh'"
                  (action)="refresh($event)"
                />
                <core-context-menu-item
                  content="Clear stored data (2.4 MB)"
                  iconDescription="cube"
                  iconAction="trash"
                  [priority]="400"
                  (action)="$event()"
                />
              </core-context-menu>
            </core-navbar-buttons>
          </ng-template>
        </core-tab>
        <core-tab title="Contacts" icon="person"
          ><ng-template><p class="ion-padding">Nobody yet</p></ng-template></core-tab
        >
      </core-tabs>
    </app-gallery-state>
    <app-gallery-state name="More than fit">
      <core-tabs [selectedIndex]="2">
        @for (title of titles; track title) {
          <core-tab [title]="title"
            ><ng-template
              ><p class="ion-padding">{{ title }}</p></ng-template
            ></core-tab
          >
        }
      </core-tabs>
    </app-gallery-state>
    <app-gallery-state name="One shown: no bar">
      <core-tabs>
        <core-tab title="Hidden" [show]="false"><ng-template>Never shown</ng-template></core-tab>
        <core-tab title="Preview"
          ><ng-template><p class="ion-padding">Preview</p></ng-template></core-tab
        >
      </core-tabs>
    </app-gallery-state>
    <app-gallery-state name="Loading"><core-tabs [hideUntil]="false" /></app-gallery-state>
  `,
})
export class TabsExample {
  /**
   * Six titles for a bar that is meant to be too narrow for them. They are `track` keys as well,
   * so each must be different.
   */
  protected readonly titles = ['Contents', 'Participants', 'Grades', 'Competencies', 'Notes', 'Certificates'];
  /**
   * Switches the menu entry's icon between 'refresh' and 'spinner'.
   */
  protected readonly refreshing = signal(false);

  /**
   * Works together with `[closeOnClick]="false"` in the template: the entry asks to stay open
   * after the click, so that the spinner can be seen there.
   */
  protected refresh(done: () => void): void {
    this.refreshing.set(true);
    // Takes the place of a request of 1.5 seconds. The icon is set back before `done()`, so
    // whatever the menu does in answer, `refreshing` is already false.
    setTimeout(() => {
      this.refreshing.set(false);
      done();
    }, 1500);
  }
}
