import { Injectable } from '@angular/core';

/** Notifications that the device itself shows. */
@Injectable({ providedIn: 'root' })
export class CoreLocalNotificationsProvider {}
