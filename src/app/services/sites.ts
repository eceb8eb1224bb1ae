import { Injectable } from '@angular/core';

/** The stored sites, and the current one. */
@Injectable({ providedIn: 'root' })
export class CoreSitesProvider {}
