/*
 * Splits a mixed list of site files and device files into one block of embedded media and the rows
 * below it. Both parts are derived from `embedded`, which pairs each file with its HTML or an
 * empty string, so an entry lands in exactly one of them. Rows of device files and of site files
 * are drawn by different components.
 */
import { Component, computed, input } from '@angular/core';
import type { CoreWSFileRecord } from '@/classes/ws-file';
import type { DeviceFileEntry } from '@/device/file';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { withName } from '@/services/utils/mimetype/embed';
import { isFileEntry } from '@/services/utils/utils/files';
import { CoreMimetypeUtils, CoreUtils } from '@/singletons/companions';
import { CoreFileComponent } from '../file/file';
import { CoreLocalFileComponent } from '../local-file/local-file';

/** The files of something: pictures, sounds and films as themselves if asked, everything else as rows. */
@Component({
  selector: 'core-files',
  imports: [CoreFileComponent, CoreFormatTextDirective, CoreLocalFileComponent],
  template: `
    @if (contentText(); as text) {
      <core-format-text [text]="text" [filter]="false" [component]="component()" [componentId]="componentId()" />
    }
    @for (row of rows(); track row.file) {
      @if (row.local) {
        <core-local-file [file]="row.local" />
      } @else {
        <core-file
          [file]="row.file"
          [component]="component()"
          [componentId]="componentId()"
          [alwaysDownload]="alwaysDownload()"
          [canDownload]="canDownload()"
          [showSize]="showSize()"
          [showTime]="showTime()"
        />
      }
    }
  `,
})
export class CoreFilesComponent {
  readonly files = input<readonly (CoreWSFileRecord | DeviceFileEntry)[]>();
  readonly component = input<string>();
  readonly componentId = input<number>();
  /**
   * This and the next three are handed on as they come to the rows of site files; rows of device
   * files don't get them.
   */
  readonly alwaysDownload = input<unknown>(false);
  readonly canDownload = input<unknown>(true);
  readonly showSize = input<unknown>(true);
  readonly showTime = input<unknown>(true);
  readonly showInline = input<unknown>(false);

  /**
   * With showInline off, each html is empty: contentText is then '' and every file gets a row.
   */
  private readonly embedded = computed(() => {
    const inline = CoreUtils.instance.isTrueOrOne(this.showInline());
    return (this.files() ?? []).map((file) => ({
      file,
      html: inline ? withName(CoreMimetypeUtils.instance.getEmbeddedHtml(file), nameOf(file)) : '',
    }));
  });
  /**
   * One text for all embedded files, in the order of the list. While it is empty, the template
   * draws no core-format-text.
   */
  protected readonly contentText = computed(() =>
    this.embedded()
      .map(({ html }) => html)
      .join(''),
  );
  /**
   * Each device file gets an empty object of its own, which keeps the keys of `track row.file`
   * distinct. Site files are tracked by their own record.
   */
  protected readonly rows = computed(() =>
    this.embedded()
      .filter(({ html }) => !html)
      .map(({ file }) =>
        isFileEntry(file) ? { file: {}, local: file } : { file: file as CoreWSFileRecord, local: undefined },
      ),
  );
}

/**
 * The two kinds hold their name in different fields; a missing one becomes an empty string.
 */
function nameOf(file: CoreWSFileRecord | DeviceFileEntry): string {
  return (isFileEntry(file) ? file.name : file.filename) ?? '';
}
