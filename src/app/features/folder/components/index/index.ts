import { Component, computed, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFileComponent } from '@/components/file/file';
import { CoreFolderComponent } from '@/components/folder/folder';
import { CoreMoreRowsComponent } from '@/components/more-rows/more-rows';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import type { CoreActivityRecord } from '@/core/courses/services/activity-records';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreNavigator, CoreTextUtils } from '@/singletons/companions';
import { AddonModFolder, AddonModFolderEntry, AddonModFolderSubfolder } from '../../services/folder';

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
export class AddonModFolderIndexComponent extends CoreCourseResourceFrameComponent {
  override readonly component = 'mod_folder';
  protected override viewed?: readonly [string, string] = ['mod_folder_view_folder', 'folderid'];

  /** Where the subfolder lies; empty at the top. */
  readonly path = input('');
  readonly subfolder = input<AddonModFolderSubfolder>();
  readonly folderInstance = input<CoreActivityRecord>();

  private folder?: CoreActivityRecord;
  protected readonly contents = signal<readonly AddonModFolderEntry[]>([]);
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

  protected openFolder(subfolder: AddonModFolderSubfolder): void {
    void CoreNavigator.instance.push('AddonModFolderIndexPage', {
      cmId: this.module().id,
      courseId: this.courseId(),
      path: subfolder.path,
      module: this.module(),
      subfolder,
      folderInstance: this.folder,
    });
  }

  protected override showKnown(): Promise<CoreActivityRecord> {
    return this.fetchContent({ readingStrategy: ReadingStrategy.OnlyCache });
  }

  protected override async fetchContent(options?: CoreReadOptions): Promise<CoreActivityRecord> {
    const [courseId, cmId, path] = [this.courseId(), this.module().id, this.path()];
    const folder = this.folderInstance() ?? (await AddonModFolder.instance.getFolder(courseId, cmId, options));
    this.folder = folder;
    this.contents.set(
      this.subfolder()?.contents ??
        AddonModFolder.instance.findLevel(await AddonModFolder.instance.getEntries(courseId, cmId, options), path),
    );
    const [name] = path.split('/').slice(-2);
    return path ? { ...folder, name: CoreTextUtils.instance.escapeHTML(name) } : folder;
  }

  protected override invalidateContent(): Promise<void> {
    return AddonModFolder.instance.invalidateFolder(this.courseId(), this.module().id);
  }
}
