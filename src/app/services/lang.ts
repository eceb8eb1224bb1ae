import { Injectable } from '@angular/core';

/** Languages and custom texts. */
@Injectable({ providedIn: 'root' })
export class CoreLangProvider {}
