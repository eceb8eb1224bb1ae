import { Injectable } from '@angular/core';

/** Group modes of activities, and the user's groups. */
@Injectable({ providedIn: 'root' })
export class CoreGroupsProvider {}
