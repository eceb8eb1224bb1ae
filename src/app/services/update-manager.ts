import { Injectable } from '@angular/core';

/** Steps that run once after an update of the app. */
@Injectable({ providedIn: 'root' })
export class CoreUpdateManagerProvider {}
