import { Injectable } from '@angular/core';

/** Promises, objects, lists, and the opening of files and links. */
@Injectable({ providedIn: 'root' })
export class CoreUtilsProvider {}
