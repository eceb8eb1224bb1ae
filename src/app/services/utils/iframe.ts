import { Injectable } from '@angular/core';

/** Treatment of embedded frames. */
@Injectable({ providedIn: 'root' })
export class CoreIframeUtilsProvider {}
