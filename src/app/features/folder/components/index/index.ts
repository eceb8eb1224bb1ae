import { Component, computed, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFileComponent } from '@/components/file/file';
import { CoreFolderComponent } from '@/components/folder/folder';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreNavigator, CoreTextUtils } from '@/singletons/companions';
import { AddonModFolder, AddonModFolderEntry, AddonModFolderSubfolder } from '../../services/folder';

interface FolderContent extends CoreActivityContent {
  entries: readonly AddonModFolderEntry[];
}

/** One level of a folder. Each subfolder opens on a page of its own, which asks the site for nothing. */
@Component({
  selector: 'addon-mod-folder-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreEmptyBoxComponent,
    CoreFileComponent,
    CoreFolderComponent,
    CoreMoreRowsComponent,
    TranslatePipe,
  ],
  templateUrl: './index.html',
})
export class AddonModFolderIndexComponent extends CoreCourseResourceFrameComponent<FolderContent> {
  override readonly component = 'mod_folder';
  protected override viewed?: readonly [string, string] = ['mod_folder_view_folder', 'folderid'];

  /** Where the subfolder lies; empty at the top. */
  readonly path = input('');

  protected readonly contents = computed(() => this.content()?.entries ?? []);
  /** A long list is drawn bit by bit. */
  protected readonly drawn = signal(20);
  override readonly canRefresh = computed(() => !this.path());
  override readonly canPull = computed(() => this.loaded() && !this.path());

  override ngOnInit(): void {
    if (this.path()) {
      // The visit was told when the folder itself was opened.
      this.viewed = undefined;
    }
    super.ngOnInit();
  }

  protected openFolder({ path }: AddonModFolderSubfolder): void {
    void CoreNavigator.instance.push('AddonModFolderIndexPage', {
      cmId: this.module().id,
      courseId: this.courseId(),
      path,
      module: this.module(),
    });
  }

  protected override async read(given: CoreReadOptions): Promise<FolderContent> {
    const [courseId, cmId, path] = [this.courseId(), this.module().id, this.path()];
    // What the whole folder holds was read with its first level.
    const options = path ? { readingStrategy: ReadingStrategy.PreferCache, ...given } : given;
    const [folder, entries] = await Promise.all([
      AddonModFolder.instance.getFolder(courseId, cmId, options),
      AddonModFolder.instance.getEntries(courseId, cmId, options),
    ]);
    const [name] = path.split('/').slice(-2);
    return {
      activity: path ? { ...folder, name: CoreTextUtils.instance.escapeHTML(name) } : folder,
      entries: AddonModFolder.instance.findLevel(entries, path),
    };
  }
}
