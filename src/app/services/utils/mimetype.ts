import { Injectable } from '@angular/core';

/** File extensions and MIME types. */
@Injectable({ providedIn: 'root' })
export class CoreMimetypeUtilsProvider {}
