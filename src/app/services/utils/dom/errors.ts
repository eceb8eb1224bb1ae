import { HttpErrorResponse } from '@angular/common/http';
import { Injectable, inject } from '@angular/core';
import type { AlertOptions } from '@ionic/angular';
import { CoreCanceledError, CoreError, CoreSilentError } from '@/classes/errors';
import { FileTransferError } from '@/device/file-transfer';
import { CoreConfig, CoreTextUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { decodeHTML, escapeHTML } from '@/singletons/escape';
import { CoreLogger } from '@/singletons/logger';
import { maskSecrets } from '@/singletons/mask';
import { Translate } from '@/singletons/platform';
import { errorCodeOf } from '../utils/ws-errors';
import { CoreDialogs } from './dialogs';

const NETWORK_ERRORS = ['core.networkerrormsg', 'core.fileuploader.errormustbeonlinetoupload'];

/** Turns any failure into what the user reads. */
@Injectable({ providedIn: 'root' })
export class CoreErrorDisplay {
  private readonly dialogs = inject(CoreDialogs);
  private readonly logger = CoreLogger.getInstance('CoreDomUtilsProvider');

  /** Whether messages carry the debugging texts of the site. In memory: a message is built at once. */
  debugDisplay = false;

  async init(): Promise<void> {
    const value = await CoreConfig.instance.get(CoreConstants.SETTINGS_DEBUG_DISPLAY, 0).catch(() => 0);
    this.debugDisplay = Number(value) !== 0;
  }

  /** The text for an error, as HTML; null if it must not be shown. */
  getErrorMessage(error: unknown, needsTranslate = false): string | null {
    let message = error;
    let debugging = '';
    if (typeof error === 'object' && error !== null) {
      if (this.debugDisplay) {
        debugging = debuggingText(error);
        console.error(maskSecrets((error instanceof Error && error.stack) || jsonOf(error)));
      }
      if (error instanceof CoreSilentError) {
        return null;
      }
      message = messageOf(error);
      if (!message) {
        message = jsonOf(error);
        debugging = '';
      }
    }
    if (message === CoreConstants.DONT_SHOW_ERROR) {
      return null;
    }
    if (needsTranslate && typeof message === 'string' && message) {
      message = Translate.instance.instant(message);
    }
    return maskSecrets(decodeHTML(message)) + debugging;
  }

  /**
   * Why something failed, as plain text for a place on the screen.
   *
   * @param defaultMessage The key of a text for errors that speak to developers, or don't say anything.
   */
  getReason(error: unknown, defaultMessage: string): string {
    const message = isForReading(error) ? this.getErrorMessage(error) : '';
    return message ? CoreTextUtils.instance.cleanTags(message, true) : Translate.instance.instant(defaultMessage);
  }

  isNetworkError(message: string): boolean {
    return NETWORK_ERRORS.some((key) => message === Translate.instance.instant(key));
  }

  async showErrorModal(
    error: unknown,
    needsTranslate?: boolean,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement | null> {
    if (error instanceof CoreCanceledError) {
      return null;
    }
    let message = this.getErrorMessage(error, needsTranslate);
    if (message === null) {
      return null;
    }
    if (!message || (!this.debugDisplay && !isForReading(error))) {
      message = String(Translate.instance.instant('core.errorunexpected'));
    }

    const options: AlertOptions = { message, buttons: [Translate.instance.instant('core.ok')] };
    if (this.isNetworkError(message)) {
      options.cssClass = 'core-alert-network-error';
    } else {
      options.header = Translate.instance.instant('core.error');
    }
    return this.dialogs.showAlertWithOptions(options, autocloseTime);
  }

  async showErrorModalDefault(
    error: unknown,
    defaultError: unknown,
    needsTranslate?: boolean,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement | null> {
    // The sign-in that opens when the session has ended says so itself.
    if (error instanceof CoreCanceledError || errorCodeOf(error) === 'invalidtoken') {
      return null;
    }
    const tells = error instanceof CoreSilentError || (isForReading(error) && hasMessage(error));
    if (!tells && error instanceof Error) {
      // Its own text is not shown, but those who look for the fault need it.
      this.logger.error(maskSecrets(error.stack ?? error.message));
    }
    return this.showErrorModal(tells ? error : defaultError, needsTranslate, autocloseTime);
  }

  showErrorModalFirstWarning(
    warnings: readonly unknown[] | null | undefined,
    defaultError: unknown,
    needsTranslate?: boolean,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement | null> {
    return this.showErrorModalDefault(warnings?.[0], defaultError, needsTranslate, autocloseTime);
  }
}

function messageOf(error: unknown): string | undefined {
  const message: unknown = CoreTextUtils.instance.getErrorMessageFromError(error);
  return typeof message === 'string' ? message : undefined;
}

function hasMessage(error: unknown): boolean {
  return typeof error === 'string' ? error !== '' : messageOf(error) !== undefined;
}

/**
 * Whether an error holds words for the user. The faults of the program and of the device speak to developers, and a
 * record without a message would be shown as its JSON.
 */
function isForReading(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) {
    return true;
  }
  const foreign =
    error instanceof DOMException ||
    error instanceof HttpErrorResponse ||
    // Its body is what the site or a server before it answered: in plain text, that is a page or a status line.
    (error instanceof FileTransferError && typeof error.body === 'string') ||
    (error instanceof Error && !(error instanceof CoreError));
  return !foreign && !!messageOf(error);
}

function debuggingText(error: { debuginfo?: unknown; backtrace?: unknown }): string {
  const escape = (text: unknown): string => escapeHTML(maskSecrets(String(text)), false);
  const info = error.debuginfo ? `<br><br>${escape(error.debuginfo)}` : '';
  const trace = error.backtrace
    ? `<br><br>${CoreTextUtils.instance.replaceNewLines(escape(error.backtrace), '<br>')}`
    : '';
  return info + trace;
}

function jsonOf(error: object): string {
  try {
    return JSON.stringify(error);
  } catch {
    // It refers to itself.
    return String(error);
  }
}
