import { Injectable } from '@angular/core';

/** Talks to the web services of sites. */
@Injectable({ providedIn: 'root' })
export class CoreWSProvider {}
