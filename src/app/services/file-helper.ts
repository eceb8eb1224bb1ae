import { Injectable } from '@angular/core';

/** Downloads files and opens them. */
@Injectable({ providedIn: 'root' })
export class CoreFileHelperProvider {}
