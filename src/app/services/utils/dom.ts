import { Injectable } from '@angular/core';

/** Dialogs, toasts, loading overlays, errors on screen, and elements of the page. */
@Injectable({ providedIn: 'root' })
export class CoreDomUtilsProvider {}
