import { Injectable } from '@angular/core';

/** The pool of downloaded site files, with its queue. */
@Injectable({ providedIn: 'root' })
export class CoreFilepoolProvider {}
