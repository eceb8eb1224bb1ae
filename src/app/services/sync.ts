import { Injectable } from '@angular/core';

/** What is being edited or synchronised, and when it last was. */
@Injectable({ providedIn: 'root' })
export class CoreSyncProvider {}
