/*
 * Shows a course file in the way its mode asks for: embedded HTML, a frame, a published web page,
 * or a button that opens it. `read` fetches the activity and its files, derives the mode and the
 * source, and the computed values follow from that content. A count of refreshes travels with the
 * content, so that a reload the user asks for differs from one that finds nothing new. Web pages
 * take a separate path: an effect publishes their files and sets the address.
 */
import { Component, computed, effect, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreOpenOutsideComponent } from '@/components/open-outside/open-outside';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import { CoreActivityContent, CoreCourseResourceFrameComponent } from '@/core/courses/frame/resource-frame';
import { pathOfContent, publishContents } from '@/core/courses/services/content-pages';
import { readDisplayOptions } from '@/core/courses/services/display-options';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreContentHost } from '@/services/content-host';
import { CoreFileHelper } from '@/services/file-helper';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreDomUtils } from '@/singletons/companions';
import {
  AddonModResource,
  AddonModResourceFiles,
  AddonModResourceMode,
  AddonModResourceRecord,
} from '../../services/resource';

interface ResourceContent extends CoreActivityContent<AddonModResourceRecord> {
  mode: AddonModResourceMode;
  files: AddonModResourceFiles;
  /** What the screen shows of the file itself: an address, or HTML. */
  source: string;
  /** How often the user has asked for all of it again. */
  refreshes: number;
}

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
export class AddonModResourceIndexComponent extends CoreCourseResourceFrameComponent<ResourceContent> {
  override readonly component = 'mod_resource';
  protected override readonly viewed = ['mod_resource_view_resource', 'resourceid'] as const;

  /**
   * Until the content is there, the screen counts as external.
   */
  protected readonly mode = computed(() => this.content()?.mode ?? 'external');
  protected readonly source = computed(() => this.content()?.source ?? '');
  protected readonly isOpening = signal(false);
  protected readonly isPlayable = computed(() => CoreContentHost.instance.isAvailable());
  /** What a web page consists of. It loads anew only when something has changed, or when the user wants it. */
  private readonly pageFiles = computed(
    () => {
      // The result is undefined for other modes and where the content host isn't available, and
      // then nothing is published.
      const { mode, files, refreshes } = this.content() ?? {};
      return mode === 'page' && this.isPlayable() ? { files, refreshes } : undefined;
    },
    { equal: (one, other) => JSON.stringify(one) === JSON.stringify(other) },
  );
  protected readonly pageAddress = signal('');
  private refreshes = 0;

  override readonly displayDescription = computed(
    () =>
      this.mode() === 'external' ||
      (this.mode() === 'embedded' && readDisplayOptions(this.activity()?.displayoptions).showsIntro),
  );
  /**
   * Frames and web pages can't be pulled to refresh, nor can a screen that hasn't loaded.
   */
  override readonly canPull = computed(() => this.loaded() && !['iframe', 'page'].includes(this.mode()));

  constructor() {
    super();
    // Runs again only when `pageFiles` changes by its JSON. A new read with the same files and
    // count therefore leaves the open page alone.
    effect((onCleanup) => {
      const files = this.pageFiles()?.files;
      if (files) {
        const publication = publishContents(files, this.component, this.module().id);
        // Ends the publication before the next one starts and when the component is destroyed.
        onCleanup(() => publication.end());
        // The first file is the page to open; the others are what it refers to.
        this.pageAddress.set(publication.addressOf(pathOfContent(files[0])));
      }
    });
  }

  protected async open(): Promise<void> {
    const file = this.content()?.files[0];
    if (!file) {
      return;
    }
    this.isOpening.set(true);
    try {
      await CoreFileHelper.instance.downloadAndOpenFile(file, this.component, this.module().id);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordownloading', true);
    } finally {
      // Also after a failure, so that the button can be used again.
      this.isOpening.set(false);
    }
  }

  protected override refreshContent(showErrors: boolean): Promise<void> {
    // Has to go up before the read starts, because the read takes the count along.
    this.refreshes++;
    return super.refreshContent(showErrors);
  }

  protected override async read(options: CoreReadOptions): Promise<ResourceContent> {
    const [courseId, cmId] = [this.courseId(), this.module().id];
    // Taken before the first wait: a refresh that comes in the meantime belongs to a later read,
    // which then sees another count.
    const { refreshes } = this;
    const [activity, files] = await Promise.all([
      AddonModResource.instance.getResource(courseId, cmId, options),
      AddonModResource.instance.getFiles(courseId, cmId, options),
    ]);
    const content = { activity, mode: AddonModResource.instance.getMode(activity, files[0]), files, refreshes };
    // With the same mode, files and count, the source on screen is kept. When the user refreshes,
    // the count goes from 0 to 1, say, and the source is made anew.
    const shown = this.content();
    // A film has another address once it is on the device: one that plays would begin anew.
    return { ...content, source: shown && isSame(shown, content) ? shown.source : await this.readSource(content) };
  }

  /**
   * A web page gets its address from the effect and an external file needs none, so both have an
   * empty source.
   */
  private async readSource({ mode, files: [file] }: Omit<ResourceContent, 'source'>): Promise<string> {
    const cmId = this.module().id;
    switch (mode) {
      case 'embedded':
        return AddonModResource.instance.getEmbeddedHtml(file, cmId);
      case 'iframe':
        return AddonModResource.instance.getStoredUrl(file, cmId);
      default:
        return '';
    }
  }
}

/**
 * Leaves out the activity, so a new name or description updates the screen without touching the
 * source. The comparison is by JSON, so the order of the files counts too.
 */
function isSame(shown: ResourceContent, { mode, files, refreshes }: Omit<ResourceContent, 'source'>): boolean {
  const { mode: shownMode, files: shownFiles, refreshes: shownRefreshes } = shown;
  return JSON.stringify([shownMode, shownFiles, shownRefreshes]) === JSON.stringify([mode, files, refreshes]);
}
