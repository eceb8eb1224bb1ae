/*
 * Lets the user change language, text size, colour scheme, editor, debug messages and analytics.
 * The constructor starts one joint read of the stored values, and until it ends the signals hold
 * provisional defaults. Most handlers set their signal, apply the change and store it without
 * waiting for the storage. Language and analytics can be refused by what carries them out, so
 * these two wait for the outcome and put the control back on failure.
 */
import { Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp, CoreConfig, CoreDomUtils, CoreLang, CoreSites } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { CoreEvents } from '@/singletons/events';
import {
  COLOR_SCHEMES,
  CoreColorScheme,
  applyTextSize,
  relativeTextSize,
  storedColorScheme,
  storedTextSize,
} from '../../services/appearance';
import { CorePushSettingsRegistry } from '../../services/push-settings';
import { CoreSettingsHelperProvider } from '../../services/settings-helper';

/** The height of a text of normal size, in pixels. */
const NORMAL_TEXT = 16;

/** The user's preferences for the client itself. Each takes effect, and is stored, as soon as it changes. */
@Component({
  selector: 'page-core-app-settings-general',
  imports: [
    CorePageHeaderComponent,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonSegment,
    IonSegmentButton,
    IonSelect,
    IonSelectOption,
    IonToggle,
    TranslatePipe,
  ],
  templateUrl: './general.html',
  styleUrl: './general.css',
})
export class CoreSettingsGeneralPage {
  private readonly helper = inject(CoreSettingsHelperProvider);

  /**
   * Sorted by displayed name and not by code, so "de: Deutsch" comes before "en: English" because
   * of the names.
   */
  protected readonly languages = Object.entries(CoreConstants.CONFIG.languages)
    .map(([code, name]) => ({ code, name }))
    .sort((a, b) => a.name.localeCompare(b.name));
  protected readonly selectedLanguage = signal('');

  /**
   * Turns each configured size into whole pixels for its sample: a relative size of 1.25 gives
   * 1.25 × 16 = 20, and 1.1 gives 17.6, rounded to 18.
   */
  protected readonly fontSizes = CoreConstants.CONFIG.font_sizes.map((size) => ({
    size,
    style: Math.round(relativeTextSize(size) * NORMAL_TEXT),
  }));
  /**
   * The last configured size counts as the largest, which holds only while the configuration lists
   * them in ascending order. It is undefined for an empty list.
   */
  protected readonly largestStyle = this.fontSizes.at(-1)?.style;
  protected readonly selectedFontSize = signal(CoreConstants.CONFIG.font_sizes[0]);

  protected readonly colorSchemes = COLOR_SCHEMES;
  protected readonly selectedScheme = signal<CoreColorScheme>('auto');
  protected readonly colorSchemeDisabled = !!CoreConstants.CONFIG.forceColorScheme;
  protected readonly isAndroid = CoreApp.instance.isAndroid();

  protected readonly rteSupported = CoreDomUtils.instance.isRichTextEditorSupported();
  protected readonly richTextEditor = signal(true);
  protected readonly debugDisplay = signal(false);

  /**
   * Undefined when the configuration turns analytics off or nothing is registered. It is read
   * once, at creation, so a later registration does not reach a page that is already open. The
   * next field depends on it and must stay below.
   */
  private readonly analytics = CoreConstants.CONFIG.enableanalytics ? CorePushSettingsRegistry.current : undefined;
  protected readonly analyticsSupported = !!this.analytics;
  protected readonly analyticsEnabled = signal(false);

  constructor() {
    void this.load();
  }

  /**
   * The signal takes the new code before the attempt. If "xx" fails after "en", it goes from "en"
   * to "xx" and back, and that second change is what can move the control back. The event goes out
   * only after the change has succeeded, so listeners can rely on the new language. Choosing the
   * language that is already selected does nothing.
   */
  protected async languageChanged(language: string): Promise<void> {
    const previous = this.selectedLanguage();
    if (language === previous) {
      return;
    }
    this.selectedLanguage.set(language);
    try {
      await CoreLang.instance.changeCurrentLanguage(language);
      CoreEvents.trigger(CoreEvents.LANGUAGE_CHANGED, { language }, CoreSites.instance.getCurrentSiteId());
    } catch (error) {
      // While the attempt was running the user may have picked yet another language. Then this
      // failure must not overwrite the newer choice, and only the message is shown.
      if (this.selectedLanguage() === language) {
        this.selectedLanguage.set(previous);
        // It would be spoken at the next start, and dates are written in it already.
        await ignoreErrors(CoreLang.instance.changeCurrentLanguage(previous));
      }
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.settings.errorlanguage', true);
    }
  }

  /**
   * The signal moves the control, the second call changes the text at once, and storing keeps the
   * size for the next start.
   */
  protected fontSizeChanged(size: number): void {
    this.selectedFontSize.set(size);
    applyTextSize(size);
    this.store(CoreConstants.SETTINGS_FONT_SIZE, size);
  }

  protected colorSchemeChanged(scheme: CoreColorScheme): void {
    this.selectedScheme.set(scheme);
    this.helper.setColorScheme(scheme);
    this.store(CoreConstants.SETTINGS_COLOR_SCHEME, scheme);
  }

  /**
   * Switches are stored as 1 or 0, not as booleans. Loading the page turns the numbers back.
   */
  protected richTextEditorChanged(enabled: boolean): void {
    this.richTextEditor.set(enabled);
    this.store(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, enabled ? 1 : 0);
  }

  protected debugDisplayChanged(enabled: boolean): void {
    this.debugDisplay.set(enabled);
    this.store(CoreConstants.SETTINGS_DEBUG_DISPLAY, enabled ? 1 : 0);
    CoreDomUtils.instance.setDebugDisplay(enabled);
  }

  /**
   * Receives the control itself, not just its value, so that it can be set back directly. The
   * signal and the stored value follow only after the change has been accepted, so a refusal
   * leaves both as they were.
   */
  protected async analyticsEnabledChanged(toggle: { checked: boolean }): Promise<void> {
    const enabled = toggle.checked;
    try {
      await this.analytics?.enableAnalytics(enabled);
      this.analyticsEnabled.set(enabled);
      this.store(CoreConstants.SETTINGS_ANALYTICS_ENABLED, enabled ? 1 : 0);
    } catch (error) {
      // The user must not read "off" while data is still collected. The signal has not changed: it would move nothing.
      toggle.checked = !enabled;
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.unexpectederror', true);
    }
  }

  private async load(): Promise<void> {
    // The six reads run side by side, and the results come in the order of this list, whichever
    // finishes first. The names on the left must therefore keep the same order. Debug messages and
    // analytics count as off when nothing is stored.
    const [language, size, scheme, editor, debug, analytics] = await Promise.all([
      CoreLang.instance.getCurrentLanguage(),
      storedTextSize(),
      storedColorScheme(),
      CoreDomUtils.instance.isRichTextEditorEnabled(),
      CoreConfig.instance.get<number>(CoreConstants.SETTINGS_DEBUG_DISPLAY, 0),
      CoreConfig.instance.get<number>(CoreConstants.SETTINGS_ANALYTICS_ENABLED, 0),
    ]);
    this.selectedLanguage.set(language);
    this.selectedFontSize.set(size);
    this.selectedScheme.set(scheme);
    this.richTextEditor.set(editor);
    // Number comes first because a value stored as the text "0" would otherwise count as true.
    this.debugDisplay.set(!!Number(debug));
    this.analyticsEnabled.set(!!Number(analytics));
  }

  /** A change that could not be stored stays in effect until the app closes. */
  private store(name: string, value: string | number): void {
    CoreConfig.instance.set(name, value).catch(() => undefined);
  }
}
