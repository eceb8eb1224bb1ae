import { Injectable } from '@angular/core';

/** The work done at start, in its order. */
@Injectable({ providedIn: 'root' })
export class CoreInitDelegate {}
