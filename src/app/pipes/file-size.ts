import { Pipe, PipeTransform } from '@angular/core';
import { CoreTextUtils } from '@/singletons/companions';

/** A number of bytes as people read it. Not pure: the language may change. */
@Pipe({ name: 'fileSize', pure: false })
export class FileSizePipe implements PipeTransform {
  transform(bytes?: number): string {
    return CoreTextUtils.instance.bytesToSize(bytes);
  }
}
