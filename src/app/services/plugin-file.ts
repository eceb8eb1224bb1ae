import { Injectable } from '@angular/core';

/** Handlers of site file addresses, by component. */
@Injectable({ providedIn: 'root' })
export class CorePluginFileDelegate {}
