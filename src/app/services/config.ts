import { Injectable } from '@angular/core';

/** App settings by name. */
@Injectable({ providedIn: 'root' })
export class CoreConfigProvider {}
