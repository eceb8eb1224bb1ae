import { Injectable } from '@angular/core';

/** Periodic jobs. */
@Injectable({ providedIn: 'root' })
export class CoreCronDelegate {}
