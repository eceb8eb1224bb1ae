import { Injectable } from '@angular/core';
import { makeSingleton } from '@/singletons/singleton';

/** What a session-expired event says. */
export interface CoreLoginSessionExpiredData {
  siteId?: string;
  /** The page to open after signing in again, and its parameters. */
  pageName?: string;
  params?: Record<string, unknown>;
}

/** Ways into a site, and what to do when a session ends. */
@Injectable({ providedIn: 'root' })
export class CoreLoginHelperProvider {
  /** Leads the user to sign in again. Never fails. */
  async sessionExpired(_data: CoreLoginSessionExpiredData): Promise<void> {
    throw new Error('not written yet');
  }

  async passwordChangeForced(_siteId: string): Promise<void> {
    throw new Error('not written yet');
  }

  sitePolicyNotAgreed(_siteId?: string): void {
    throw new Error('not written yet');
  }
}

export class CoreLoginHelper extends makeSingleton(CoreLoginHelperProvider) {}
