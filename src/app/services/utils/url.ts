import { Injectable } from '@angular/core';

/** Building addresses, and the tokens in those of site files. */
@Injectable({ providedIn: 'root' })
export class CoreUrlUtilsProvider {}
