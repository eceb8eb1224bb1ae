import { Injectable } from '@angular/core';

/** The device's file area. */
@Injectable({ providedIn: 'root' })
export class CoreFileProvider {}
