import { Component, computed, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreOpenOutsideComponent } from '@/components/open-outside/open-outside';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { pathOfContent, publishContents } from '@/core/courses/services/content-pages';
import { readDisplayOptions } from '@/core/courses/services/display-options';
import type { CoreCourseModuleContent } from '@/core/courses/services/records';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreContentHost, CoreContentPublication } from '@/services/content-host';
import { CoreFileHelper } from '@/services/file-helper';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { CoreDomUtils } from '@/singletons/companions';
import {
  AddonModResource,
  AddonModResourceFiles,
  AddonModResourceMode,
  AddonModResourceRecord,
} from '../../services/resource';

/** The screen of a file: the file itself, or a button that opens it. */
@Component({
  selector: 'addon-mod-resource-index',
  imports: [
    CoreCourseModuleFrameComponent,
    CoreFormatTextDirective,
    CoreIframeComponent,
    CoreOpenOutsideComponent,
    IonButton,
    IonIcon,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './index.html',
})
export class AddonModResourceIndexComponent extends CoreCourseResourceFrameComponent<AddonModResourceRecord> {
  override readonly component = 'mod_resource';
  protected override readonly viewed = ['mod_resource_view_resource', 'resourceid'] as const;

  protected readonly mode = signal<AddonModResourceMode>('external');
  protected readonly src = signal('');
  protected readonly contentText = signal('');
  protected readonly isOpening = signal(false);
  private readonly options = signal<string | undefined>(undefined);
  protected readonly isPlayable = computed(() => CoreContentHost.instance.isAvailable());
  private file?: CoreCourseModuleContent;
  private publication?: CoreContentPublication;
  /** What is on the screen: a film that plays begins anew only when something has changed. */
  private shown = '';

  override readonly displayDescription = computed(
    () => this.mode() === 'external' || (this.mode() === 'embedded' && readDisplayOptions(this.options()).showsIntro),
  );
  override readonly canPull = computed(() => this.loaded() && !['iframe', 'page'].includes(this.mode()));

  constructor() {
    super();
    this.destroyRef.onDestroy(() => this.publication?.end());
  }

  protected async open(): Promise<void> {
    if (!this.file) {
      return;
    }
    this.isOpening.set(true);
    try {
      await CoreFileHelper.instance.downloadAndOpenFile(this.file, this.component, this.module().id);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
    } finally {
      this.isOpening.set(false);
    }
  }

  protected override showKnown(): Promise<AddonModResourceRecord> {
    return this.fetchContent({ readingStrategy: ReadingStrategy.OnlyCache });
  }

  protected override async fetchContent(options?: CoreReadOptions): Promise<AddonModResourceRecord> {
    const [courseId, cmId] = [this.courseId(), this.module().id];
    const [resource, files] = await Promise.all([
      AddonModResource.instance.getResource(courseId, cmId, options),
      AddonModResource.instance.getFiles(courseId, cmId, options),
    ]);
    this.options.set(resource.displayoptions);
    const mode = AddonModResource.instance.getMode(resource, files[0]);
    const version = JSON.stringify([mode, files]);
    if (version !== this.shown) {
      await this.show(mode, files);
      this.shown = version;
    }
    return resource;
  }

  protected override invalidateContent(): Promise<void> {
    this.shown = '';
    return AddonModResource.instance.invalidateResource(this.courseId(), this.module().id);
  }

  private async show(mode: AddonModResourceMode, files: AddonModResourceFiles): Promise<void> {
    const cmId = this.module().id;
    const [file] = files;
    if (mode === 'embedded') {
      this.contentText.set(await AddonModResource.instance.getEmbeddedHtml(file, cmId));
    } else if (mode === 'iframe') {
      this.src.set(await AddonModResource.instance.getStoredUrl(file, cmId));
    } else if (mode === 'page' && this.isPlayable() && !this.destroyRef.destroyed) {
      this.publication?.end();
      this.publication = publishContents(files, this.component, cmId);
      this.src.set(this.publication.addressOf(pathOfContent(file)));
    }
    this.file = file;
    this.mode.set(mode);
  }
}
