/*
 * Draws the summary and the modules of the section that getMainMenu gives for the site home. One
 * load serves both construction and refresh: the section arrives through a callback, goes into a
 * signal, and the template follows. A second signal lifts the loading cover and is never set back,
 * which keeps the old menu on screen during a refresh. Errors of the read are swallowed, so
 * refresh doesn't reject because of them.
 */
import { Component, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreBlockTitleComponent } from '@/core/block/components/block-title';
import type { CoreBlockContent } from '@/core/block/services/block-delegate';
import { CoreCourseModuleComponent } from '@/core/courses/components/module/module';
import { COURSE_COMPONENT } from '@/core/courses/services/course-downloads';
import type { CoreCourseSectionRecord } from '@/core/courses/services/records';
import { CoreSiteHome } from '@/core/sitehome/services/site-home';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { readKnownFirst } from '@/services/sites/known-first';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreSites } from '@/singletons/companions';

/** The menu that an institution has put on the front page of its site. */
@Component({
  selector: 'addon-block-sitemainmenu',
  imports: [
    CoreBlockTitleComponent,
    CoreCourseModuleComponent,
    CoreFormatTextDirective,
    CoreLoadingComponent,
    TranslatePipe,
  ],
  template: `
    <core-block-title>{{ 'addon.block_sitemainmenu.pluginname' | translate }}</core-block-title>
    <core-loading class="core-loading-center" [hideUntil]="loaded()">
      @if (mainMenuBlock(); as menu) {
        <div class="core-rows">
          @if (menu.summary) {
            <core-format-text
              class="ion-padding"
              contextLevel="course"
              [text]="menu.summary"
              [component]="component"
              [componentId]="siteHomeId"
              [contextInstanceId]="siteHomeId"
            />
          }
          @for (module of menu.modules; track module.id) {
            <core-course-module
              [module]="module"
              [courseId]="siteHomeId"
              [downloadEnabled]="downloadEnabled()"
              [section]="menu"
            />
          }
        </div>
      }
    </core-loading>
  `,
  styleUrl: '../block.css',
})
export class AddonBlockSiteMainMenuComponent implements CoreBlockContent {
  readonly downloadEnabled = input(false);

  protected readonly siteHomeId = CoreSites.instance.getCurrentSiteHomeId();
  protected readonly component = COURSE_COMPONENT;
  protected readonly loaded = signal(false);
  /**
   * Undefined before a read, after a failed first one and when the section has no content; the
   * template then draws no rows.
   */
  protected readonly mainMenuBlock = signal<CoreCourseSectionRecord | undefined>(undefined);

  constructor() {
    void this.load();
  }

  async refresh(): Promise<void> {
    await this.load();
  }

  /** The page around it is there without its menu too. */
  private async load(): Promise<void> {
    const read = readKnownFirst(
      (options) => CoreSiteHome.instance.getMainMenu(options),
      (menu) => {
        // A section without content is dropped here, so a menu that has been emptied on the site
        // also leaves the screen once a later read says so.
        this.mainMenuBlock.set(menu?.hasContent ? menu : undefined);
        this.loaded.set(true);
      },
    );
    await ignoreErrors(read);
    // The callback may not have run, as when the read fails with nothing to show; without this
    // line the loading cover would stay.
    this.loaded.set(true);
  }
}
