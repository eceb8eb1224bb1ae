import { Injectable } from '@angular/core';

/** The app database, and the state of the device: platform, network, keyboard, pending redirect. */
@Injectable({ providedIn: 'root' })
export class CoreAppProvider {}
