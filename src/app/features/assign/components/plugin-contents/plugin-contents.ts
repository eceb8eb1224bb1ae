/*
 * Shows a plugin in a generic way, from the text and files that textOf and filesOf take out of its
 * record. Until loaded is true there is a loading indicator; after that a single item appears if
 * there is a text or a file. The notice sits inside that item, so an empty plugin shows no notice
 * either, even when it isn't supported.
 */
import { Component, computed, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { AddonModAssignProvider } from '../../services/assign';
import type { AddonModAssignAssign, AddonModAssignPlugin } from '../../services/assign-records';
import { filesOf, textOf } from '../../services/plugin-records';

/** The text and the files of a plugin that has no component of its own. Nothing when it has neither. */
@Component({
  selector: 'addon-mod-assign-plugin-contents',
  imports: [CoreFilesComponent, CoreFormatTextDirective, CoreLoadingComponent, IonItem, IonLabel],
  template: `
    @if (!loaded()) {
      <core-loading />
    } @else if (text() || files().length) {
      <ion-item class="ion-text-wrap">
        <ion-label class="ion-text-wrap">
          <h2>{{ plugin().name }}</h2>
          @if (notSupported(); as notice) {
            <span class="core-badge">{{ notice }}</span>
          }
          @if (text()) {
            <core-format-text
              [text]="text()"
              [component]="component"
              [componentId]="assign().cmid"
              [maxHeight]="80"
              [fullOnClick]="true"
              [fullTitle]="plugin().name"
              contextLevel="module"
              [contextInstanceId]="assign().cmid"
              [courseId]="assign().course"
            />
          }
          <core-files [files]="files()" [component]="component" [componentId]="assign().cmid" [alwaysDownload]="true" />
        </ion-label>
      </ion-item>
    }
  `,
})
export class AddonModAssignPluginContentsComponent {
  readonly assign = input.required<AddonModAssignAssign>();
  readonly plugin = input.required<AddonModAssignPlugin>();
  /** What the user reads when the app doesn't know the plugin. */
  readonly notSupported = input('');
  /**
   * True by default, for a parent that has nothing to wait for. The plugin components pass their
   * own signal, which starts as false.
   */
  readonly loaded = input(true);

  /**
   * A field because the template can read members of the class, but not imported constants.
   */
  protected readonly component = AddonModAssignProvider.COMPONENT;
  /**
   * Computed, since the template reads it twice: once to decide on the item and the text block,
   * and once to fill it.
   */
  protected readonly text = computed(() => textOf(this.plugin()));
  protected readonly files = computed(() => filesOf(this.plugin()));
}
