import { Injectable, inject } from '@angular/core';
import type { AlertOptions } from '@ionic/angular';
import { CoreCanceledError, CoreSilentError } from '@/classes/errors';
import { CoreConfig } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreLogger } from '@/singletons/logger';
import { CoreOverlays, CorePromptButton } from '@/singletons/overlays';
import { treatAnchors } from './dom/anchors';
import { CoreDialogs } from './dom/dialogs';
import type { CoreFileSizeSum } from './dom/download-size';
import { CoreErrorDisplay } from './dom/errors';
import * as forms from './dom/forms';
import * as html from './dom/html';
import { CoreElementInstances } from './dom/instances';
import { CoreDelayedLoadingElement } from './dom/loading';
import * as measure from './dom/measure';
import * as scroll from './dom/scroll';
import { handleBootstrapTooltips } from './dom/tooltips';
import * as waits from './dom/waits';

export type { CoreFileSizeSum } from './dom/download-size';
export type { CoreFormActionData, CoreInputChange } from './dom/forms';
export type { CoreDelayedLoadingElement } from './dom/loading';
export type { CoreContentArea } from './dom/scroll';

/** Dialogs, toasts, loading overlays, errors on screen, and elements of the page. */
@Injectable({ providedIn: 'root' })
export class CoreDomUtilsProvider {
  readonly INSTANCE_ID_ATTR_NAME = CoreElementInstances.ID_ATTRIBUTE;
  readonly INPUT_SUPPORT_KEYBOARD = forms.INPUT_SUPPORT_KEYBOARD;

  private readonly logger = CoreLogger.getInstance('CoreDomUtilsProvider');
  private readonly dialogs = inject(CoreDialogs);
  private readonly errors = inject(CoreErrorDisplay);
  private readonly instances = new CoreElementInstances();

  constructor() {
    void this.init();
  }

  /** Reads whether errors are shown with the debugging texts of the site. */
  init(): Promise<void> {
    return this.errors.init();
  }

  // Dialogs.

  /**
   * Shows an alert. While an alert with the same header and message is open, that one is the answer.
   *
   * @param autocloseTime Milliseconds after which it closes by itself; without it, it stays.
   */
  showAlertWithOptions(options?: AlertOptions, autocloseTime?: number): Promise<HTMLIonAlertElement> {
    return this.dialogs.showAlertWithOptions(options, autocloseTime);
  }

  /** Shows an alert with one button. */
  showAlert(
    header: string | undefined,
    message: string | undefined,
    buttonText?: string,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement> {
    return this.dialogs.showAlert(header, message, buttonText, autocloseTime);
  }

  /** Like `showAlert`, with translation keys. */
  showAlertTranslated(
    header: string | undefined,
    message: string | undefined,
    buttonText?: string,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement> {
    return this.dialogs.showAlertTranslated(header, message, buttonText, autocloseTime);
  }

  /** Resolves when the user agrees; rejects with a `CoreCanceledError` when not. */
  showConfirm(
    message: string,
    header?: string,
    okText?: string,
    cancelText?: string,
    options?: AlertOptions,
  ): Promise<void> {
    return this.dialogs.showConfirm(message, header, okText, cancelText, options);
  }

  /** Asks before something is deleted. */
  showDeleteConfirm(
    translateMessage?: string,
    translateArgs?: Record<string, unknown>,
    options?: AlertOptions,
  ): Promise<void> {
    return this.dialogs.showDeleteConfirm(translateMessage, translateArgs, options);
  }

  /** Asks for a line of text; rejects without a reason when the user cancels. */
  showPrompt(
    message: string,
    header?: string,
    placeholder?: string,
    type?: Parameters<CoreDialogs['showPrompt']>[3],
  ): Promise<string> {
    return this.dialogs.showPrompt(message, header, placeholder, type);
  }

  /** Asks for a text of several lines, which the buttons' handlers receive. */
  showTextareaPrompt(
    title: string,
    message: string,
    buttons: (string | CorePromptButton)[],
    placeholder?: string,
  ): Promise<void> {
    return this.dialogs.showTextareaPrompt(title, message, buttons, placeholder);
  }

  /** Tells the user to use another app, with the way to it. */
  showDownloadAppNoticeModal(message: string, link?: string): Promise<void> {
    return this.dialogs.showDownloadAppNoticeModal(message, link);
  }

  /** Shows a short note that goes away by itself. */
  showToast(
    text: string,
    needsTranslate?: boolean,
    duration?: number,
    cssClass?: string,
  ): Promise<HTMLIonToastElement> {
    return this.dialogs.showToast(text, needsTranslate, duration, cssClass);
  }

  /** Covers the screen while work goes on. Call `dismiss()` of the result when it has ended, well or not. */
  showModalLoading(text?: string, needsTranslate?: boolean): Promise<CoreDelayedLoadingElement> {
    return this.dialogs.showModalLoading(text, needsTranslate);
  }

  // Errors.

  /** Sets whether errors are shown with the debugging texts of the site. Storing the setting is up to the caller. */
  setDebugDisplay(value: boolean): void {
    this.errors.debugDisplay = value;
  }

  /** The text to show for an error, as HTML; null if it must not be shown. */
  getErrorMessage(error: unknown, needsTranslate?: boolean): string | null {
    return this.errors.getErrorMessage(error, needsTranslate);
  }

  /** Why something failed, as plain text. The default is the key of a text for errors that have none for the user. */
  getReason(error: unknown, defaultMessage: string): string {
    return this.errors.getReason(error, defaultMessage);
  }

  isNetworkError(message: string): boolean {
    return this.errors.isNetworkError(message);
  }

  isCanceledError(error: unknown): boolean {
    return error instanceof CoreCanceledError;
  }

  isSilentError(error: unknown): boolean {
    return error instanceof CoreSilentError;
  }

  /** @deprecated Create a `CoreCanceledError` instead. */
  createCanceledError(): CoreCanceledError {
    return new CoreCanceledError();
  }

  /** Shows an error, unless it is a silent one. */
  showErrorModal(
    error: unknown,
    needsTranslate?: boolean,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement | null> {
    return this.errors.showErrorModal(error, needsTranslate, autocloseTime);
  }

  /** The usual way to show a failure: with its own message, or with the default one if it has none for the user. */
  showErrorModalDefault(
    error: unknown,
    defaultError: unknown,
    needsTranslate?: boolean,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement | null> {
    return this.errors.showErrorModalDefault(error, defaultError, needsTranslate, autocloseTime);
  }

  /** Shows the first warning of a site's answer, or the default error if there is none. */
  showErrorModalFirstWarning(
    warnings: readonly unknown[] | null | undefined,
    defaultError: unknown,
    needsTranslate?: boolean,
    autocloseTime?: number,
  ): Promise<HTMLIonAlertElement | null> {
    return this.errors.showErrorModalFirstWarning(warnings, defaultError, needsTranslate, autocloseTime);
  }

  /**
   * Asks before a large download. Resolves if it may start; rejects if the user cancels or the device has no room.
   *
   * @param message Translation key of the question, and of the one for an unknown size.
   * @param wifiThreshold Bytes from which on to ask, on any connection and on a limited one.
   */
  async confirmDownloadSize(
    size: CoreFileSizeSum,
    message?: string,
    unknownMessage?: string,
    wifiThreshold?: number,
    limitedThreshold?: number,
    alwaysConfirm?: boolean,
  ): Promise<void> {
    const options = { message, unknownMessage, wifiThreshold, limitedThreshold, alwaysConfirm };
    const { downloadQuestion } = await import('./dom/download-size');
    const question = await downloadQuestion(size, options);
    if (question !== undefined) {
      await this.showConfirm(question);
    }
  }

  // HTML and elements.

  readonly convertToElement = html.convertToElement;
  readonly toDom = html.toDom;
  readonly getContentsOfElement = html.getContentsOfElement;
  readonly getHTMLElementAttribute = html.getHTMLElementAttribute;
  readonly removeElement = html.removeElement;
  readonly removeElementFromHtml = html.removeElementFromHtml;
  readonly fixHtml = html.fixHtml;
  readonly restoreSourcesInHtml = html.restoreSourcesInHtml;
  readonly replaceClassesInElement = html.replaceClassesInElement;
  readonly moveChildren = html.moveChildren;
  readonly wrapElement = html.wrapElement;
  readonly extractUrlsFromCSS = html.extractUrlsFromCSS;
  readonly handleBootstrapTooltips = handleBootstrapTooltips;
  readonly treatAnchors = treatAnchors;

  /** @deprecated Use the operation of the same name of `CoreFilepool`. */
  extractDownloadableFilesFromHtml(content: string): string[] {
    this.logger.error(
      'The function extractDownloadableFilesFromHtml has been moved to CoreFilepoolProvider.' +
        ' Please use that function instead of this one.',
    );
    return html.extractDownloadableUrls(content);
  }

  /** @deprecated Use the operation of the same name of `CoreFilepool`. */
  extractDownloadableFilesFromHtmlAsFakeFileObjects(content: string): { fileurl: string }[] {
    return this.extractDownloadableFilesFromHtml(content).map((fileurl) => ({ fileurl }));
  }

  /** The element itself or its nearest ancestor that matches. */
  closest(element: Element | null | undefined, selector: string): Element | null {
    return element?.closest(selector) ?? null;
  }

  readonly getElementMeasure = measure.getElementMeasure;
  readonly getElementHeight = measure.getElementHeight;
  readonly getElementWidth = measure.getElementWidth;
  readonly getComputedStyleMeasure = measure.getComputedStyleMeasure;
  readonly formatPixelsSize = measure.formatPixelsSize;
  readonly getElementXY = measure.getElementXY;
  readonly isElementOutsideOfScreen = measure.isElementOutsideOfScreen;

  readonly getContentHeight = scroll.getContentHeight;
  readonly getScrollHeight = scroll.getScrollHeight;
  readonly getScrollTop = scroll.getScrollTop;
  readonly scrollToElement = scroll.scrollToElement;
  readonly scrollToElementBySelector = scroll.scrollToElementBySelector;

  /** Scrolls to the first input that is marked as wrong. Tells whether there is one. */
  scrollToInputError(content: scroll.CoreContentArea | null | undefined, scrollParentClass?: string): Promise<boolean> {
    return this.scrollToElementBySelector(content, '.core-input-error', scrollParentClass);
  }

  /** @deprecated Use `scrollToPoint` of the content area. */
  async scrollTo(
    content: scroll.CoreContentArea | null | undefined,
    x: number,
    y: number,
    duration = 0,
  ): Promise<void> {
    await content?.scrollToPoint(x, y, duration);
  }

  /** @deprecated Use `scrollToTop` of the content area. */
  async scrollToTop(content: scroll.CoreContentArea | null | undefined, duration?: number): Promise<void> {
    await content?.scrollToTop(duration);
  }

  /** @deprecated Use `scrollToBottom` of the content area. */
  async scrollToBottom(content: scroll.CoreContentArea | null | undefined, duration?: number): Promise<void> {
    await content?.scrollToBottom(duration);
  }

  readonly getDataFromForm = forms.getDataFromForm;
  readonly readForm = forms.readForm;
  readonly triggerFormSubmittedEvent = forms.triggerFormSubmittedEvent;
  readonly triggerFormCancelledEvent = forms.triggerFormCancelledEvent;
  readonly focusElement = forms.focusElement;
  readonly supportsInputKeyboard = forms.supportsInputKeyboard;
  readonly createChangesFromKeyValueDiff = forms.createChangesFromKeyValueDiff;

  readonly waitElementToExist = waits.waitElementToExist;
  readonly waitForImages = waits.waitForImages;

  /** Notes which instance belongs to an element. Gives the id for `removeInstanceById`. */
  storeInstanceByElement(element: Element, instance: object): string {
    return this.instances.store(element, instance);
  }

  getInstanceByElement(element: Element): object | undefined {
    return this.instances.get(element);
  }

  removeInstanceByElement(element: Element): void {
    this.instances.remove(element);
  }

  removeInstanceById(id: string): void {
    this.instances.removeById(id);
  }

  /** Whether the user wants to write with the rich text editor. */
  async isRichTextEditorEnabled(): Promise<boolean> {
    return (
      this.isRichTextEditorSupported() &&
      !!(await CoreConfig.instance.get(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, true))
    );
  }

  isRichTextEditorSupported(): boolean {
    return true;
  }

  /** Shows an image over the whole screen. */
  async viewImage(
    image: string,
    title?: string | null,
    component?: string,
    componentId?: string | number,
    fullScreen?: boolean,
  ): Promise<void> {
    const inputs = { image, title: title || undefined, component, componentId };
    await CoreOverlays.openModal('image', inputs, fullScreen ? 'core-modal-fullscreen' : undefined);
  }
}
