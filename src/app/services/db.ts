import { Injectable } from '@angular/core';

/** Open databases by name. */
@Injectable({ providedIn: 'root' })
export class CoreDbProvider {}
