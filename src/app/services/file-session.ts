import { Injectable } from '@angular/core';

/** Lists of files that live as long as the app runs, by site, component and area. */
@Injectable({ providedIn: 'root' })
export class CoreFileSessionProvider {}
