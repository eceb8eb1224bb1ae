import { Injectable } from '@angular/core';

/** Dates and durations. */
@Injectable({ providedIn: 'root' })
export class CoreTimeUtilsProvider {}
