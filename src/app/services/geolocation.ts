import { Injectable } from '@angular/core';

/** The device's position. */
@Injectable({ providedIn: 'root' })
export class CoreGeolocationProvider {}
