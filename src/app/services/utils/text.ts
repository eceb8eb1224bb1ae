import { Injectable } from '@angular/core';

/** Text, HTML and JSON. */
@Injectable({ providedIn: 'root' })
export class CoreTextUtilsProvider {}
