/*
 * Shows one row for each type of activity in a course and opens the page for a type when its row
 * is tapped. An effect loads the sections for the current course id and again when that id
 * changes; refresh goes through the same load. Each set of sections is reduced by typesOf to
 * sorted, unique entries, which replace the old ones in the signal that the template draws from.
 */
import { Component, effect, input, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreBlockTitleComponent } from '@/core/block/components/block-title';
import type { CoreBlockContent } from '@/core/block/services/block-delegate';
import { CoreModuleIconComponent } from '@/core/courses/components/module-icon/module-icon';
import { CoreCourse } from '@/core/courses/services/course';
import type { CoreCourseSectionRecord } from '@/core/courses/services/records';
import { readKnownFirst } from '@/services/sites/known-first';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreNavigator } from '@/singletons/companions';

interface ActivityType {
  /**
   * The translated name, or modName if the site sent none.
   */
  name: string;
  icon?: string;
  /**
   * Identifies the type: it tracks the row in the template and tells the list page what to show.
   */
  modName: string;
}

/** The types of activities of a course; a tap lists all of one type. */
@Component({
  selector: 'addon-block-activitymodules',
  imports: [CoreBlockTitleComponent, CoreLoadingComponent, CoreModuleIconComponent, IonItem, IonLabel, TranslatePipe],
  template: `
    <core-block-title>{{ 'addon.block_activitymodules.pluginname' | translate }}</core-block-title>
    <core-loading class="core-loading-center" [hideUntil]="loaded()">
      @if (entries().length) {
        <div class="core-rows">
          @for (entry of entries(); track entry.modName) {
            <ion-item button detail lines="none" (click)="openType(entry)">
              <core-module-icon slot="start" [src]="entry.icon" [modName]="entry.modName" />
              <ion-label class="ion-text-wrap">{{ entry.name }}</ion-label>
            </ion-item>
          }
        </div>
      }
    </core-loading>
  `,
  styleUrl: '../block.css',
})
export class AddonBlockActivityModulesComponent implements CoreBlockContent {
  /** The course. */
  readonly instanceId = input.required<number>();

  protected readonly loaded = signal(false);
  protected readonly entries = signal<readonly ActivityType[]>([]);

  /**
   * An effect runs only after the inputs are set, so the required id can be read here, though not
   * directly in the constructor.
   */
  constructor() {
    effect(() => void this.load(this.instanceId()));
  }

  async refresh(): Promise<void> {
    await this.load(this.instanceId());
  }

  protected openType({ name, modName }: ActivityType): void {
    void CoreNavigator.instance.push('CoreCourseListModTypePage', {
      title: name,
      courseId: this.instanceId(),
      modName,
    });
  }

  /** The course around it says why its contents can't be had. */
  private async load(courseId: number): Promise<void> {
    // The callback replaces the entries as a whole, so it can run again with newer sections
    // without doubling a row.
    const read = readKnownFirst(
      (options) => CoreCourse.instance.getSections(courseId, options),
      (sections) => {
        this.entries.set(typesOf(sections));
        this.loaded.set(true);
      },
    );
    await ignoreErrors(read);
    // Covers a read that ends without reaching the callback. Otherwise the loading state would
    // stay for good.
    this.loaded.set(true);
  }
}

/** What the user can open, each type once, by name. */
function typesOf(sections: readonly CoreCourseSectionRecord[]): ActivityType[] {
  // A module needs a url to be opened. The two visibility fields drop it only when they are
  // exactly false or 0, so a module without them is kept.
  const modules = sections
    .flatMap((section) => section.modules)
    .filter((module) => module.url && module.uservisible !== false && module.visibleoncoursepage !== 0);
  // A Map holds one value for each key, and a later one overwrites an earlier one. Modules quiz,
  // forum, quiz give two entries, and the name and icon for quiz are those of its last module.
  const types = new Map(
    modules.map(({ modname, modnametranslated, modicon }) => [
      modname,
      { modName: modname, name: modnametranslated ?? modname, icon: modicon },
    ]),
  );
  // Sorted by the name that the user reads, not by modName.
  return [...types.values()].sort((a, b) => a.name.localeCompare(b.name));
}
