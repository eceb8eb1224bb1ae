import { ApplicationRef, Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom, merge, timer } from 'rxjs';
import type { SQLiteDB } from '@/classes/sqlitedb';
import { CoreEvents } from '@/singletons/events';
import { Keyboard, ModalController, Platform } from '@/singletons/platform';
import { CoreBackButtonActions } from './app/back-button';
import { CoreAppConnection } from './app/connection';
import { AppDbSchema, CoreAppDatabase } from './app/database';
import { CoreStoreConfig, appStoreUrl, isAndroid, isIOS, isMobile } from './app/environment';
import { CoreAppKeyboard } from './app/keyboard';
import { CoreRedirectData, readRedirect, storeRedirect } from './app/redirect';
import { CoreSSOWait } from './app/sso-wait';
import { resetStatusBarColor, setStatusBarColor } from './app/status-bar';

export type { AppDbSchema } from './app/database';
export type { CoreStoreConfig } from './app/environment';
export type { CoreRedirectData } from './app/redirect';

/** The app database, and the state of the device: platform, network, keyboard, pending redirect. */
@Injectable({ providedIn: 'root' })
export class CoreAppProvider {
  private readonly router = inject(Router);

  protected readonly database = new CoreAppDatabase();
  protected readonly connection = new CoreAppConnection();
  protected readonly keyboard = new CoreAppKeyboard();
  protected readonly ssoWait = new CoreSSOWait();
  protected readonly backActions = new CoreBackButtonActions();

  private mainMenuId = 0;
  private mainMenuOpen?: number;

  constructor() {
    if (CoreAppProvider.isAutomated()) {
      // The automation tool drives the app through them.
      Object.assign(window, { appProvider: this, appRef: inject(ApplicationRef) });
    }
  }

  /** Whether an automation tool drives the app. */
  static isAutomated(): boolean {
    return !!navigator.webdriver;
  }

  /** The database of everything that belongs to no single site. */
  getDB(): SQLiteDB {
    return this.database.db;
  }

  /** Installs or upgrades the tables of one service. */
  async createTablesFromSchema(schema: AppDbSchema): Promise<void> {
    await this.database.install(schema);
  }

  /** Whether the client runs inside the native app, not in a browser. */
  isMobile(): boolean {
    return isMobile();
  }

  isAndroid(): boolean {
    return isAndroid();
  }

  /** Every native platform that isn't Android counts as iOS. */
  isIOS(): boolean {
    return isIOS();
  }

  /** There are no desktop builds. */
  isDesktop(): boolean {
    return false;
  }

  isLinux(): boolean {
    return false;
  }

  isMac(): boolean {
    return false;
  }

  isWindows(): boolean {
    return false;
  }

  is64Bits(): boolean {
    return false;
  }

  /** Whether the window is wider than a phone's. */
  isWide(): boolean {
    return Platform.instance.width() > 768;
  }

  /** Whether camera and microphone can be read. */
  canGetUserMedia(): boolean {
    return !!(navigator.mediaDevices as MediaDevices | undefined)?.getUserMedia;
  }

  canRecordMedia(): boolean {
    return 'MediaRecorder' in window;
  }

  /** The route that is open, without its parameters: "/login/reconnect". */
  getCurrentPage(): string {
    return this.router.url.split('?')[0];
  }

  isOnline(): boolean {
    return this.connection.isOnline;
  }

  /** Whether the connection is one that may cost money. */
  isNetworkAccessLimited(): boolean {
    return this.connection.isLimited;
  }

  isWifi(): boolean {
    return this.isOnline() && !this.isNetworkAccessLimited();
  }

  /** Makes the client behave as if there were no network. */
  setForceOffline(value: boolean): void {
    this.connection.forceOffline = !!value;
  }

  isKeyboardVisible(): boolean {
    return this.keyboard.isShown;
  }

  isKeyboardOpening(): boolean {
    return this.keyboard.isOpening;
  }

  isKeyboardClosing(): boolean {
    return this.keyboard.isClosing;
  }

  setKeyboardShown(shown: boolean): void {
    this.keyboard.setShown(shown);
  }

  /** Only Android opens it without a tap into a field. */
  openKeyboard(): void {
    if (this.isAndroid()) {
      Keyboard.instance.show();
    }
  }

  closeKeyboard(): void {
    if (this.isMobile()) {
      Keyboard.instance.hide();
    }
  }

  /** For pages that are left: closes the modal that still lies over them, if there is one. */
  async closeModal(): Promise<void> {
    await (await ModalController.instance.getTop())?.dismiss(undefined, 'backdrop');
  }

  /** An id for a new main menu. */
  getMainMenuId(): number {
    return this.mainMenuId++;
  }

  /** A menu that closes after the next one has opened changes nothing. */
  setMainMenuOpen(id: number, open: boolean): void {
    if (open) {
      this.mainMenuOpen = id;
      CoreEvents.trigger(CoreEvents.MAIN_MENU_OPEN);
    } else if (this.mainMenuOpen === id) {
      this.mainMenuOpen = undefined;
    }
  }

  isMainMenuOpen(): boolean {
    return this.mainMenuOpen !== undefined;
  }

  /** Call it when the browser hands the new token back, not when it opens. It ends by itself after 10 s. */
  startSSOAuthentication(): void {
    this.ssoWait.start();
  }

  finishSSOAuthentication(): void {
    this.ssoWait.finish();
  }

  isSSOAuthenticationOngoing(): boolean {
    return this.ssoWait.isOngoing;
  }

  waitForSSOAuthentication(): Promise<void> {
    return this.ssoWait.wait();
  }

  /** Keeps a page to open after the app restarts; empty values clear it. */
  storeRedirect(siteId: string, page: string, params: Record<string, unknown>): void {
    storeRedirect(siteId, page, params);
  }

  getRedirect(): CoreRedirectData {
    return readRedirect();
  }

  /** The answer takes the action off again, and tells whether it was still there. */
  registerBackButtonAction(callback: () => unknown, priority = 0): () => boolean {
    return this.backActions.register(callback, priority);
  }

  setStatusBarColor(): void {
    setStatusBarColor();
  }

  resetStatusBarColor(): void {
    resetStatusBarColor();
  }

  /** Where the user of this device gets an app. */
  getAppStoreUrl(storesConfig: CoreStoreConfig): string | undefined {
    return appStoreUrl(storesConfig);
  }

  /** Completes when the user comes back to the app, or after that many ms; 0 is without limit. */
  async waitForResume(timeout = 0): Promise<void> {
    const resume = Platform.instance.resume;
    await firstValueFrom(timeout ? merge(resume, timer(timeout)) : resume);
  }
}
