/*
 * Shows the collected device details as rows and copies one of them, or all, to the clipboard. A
 * single signal holds the details: it starts with what is known at once, and the language, the
 * file area and changes of the network are merged into it later. The rows and translated names are
 * computed from that signal, so each merge refreshes them without further calls. Copying
 * everything takes the raw object, while copying one item takes the text on the screen.
 */
import { Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreLinkDirective } from '@/directives/link';
import { CoreLongPressDirective } from '@/directives/long-press';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreApp, CoreFile, CoreLang, CoreUtils } from '@/singletons/companions';
import { CoreConstants } from '@/singletons/constants';
import { Network, Translate } from '@/singletons/platform';
import { CoreSettingsDeviceInfo, collectDeviceInfo } from './collect';

interface Row {
  /** The key of its heading. */
  title: string;
  value?: string;
}

/** What the client knows about itself and the device, to read and to copy for support. */
@Component({
  selector: 'page-core-app-settings-device-info',
  imports: [
    CoreFormatDatePipe,
    CoreLinkDirective,
    CoreLongPressDirective,
    CorePageHeaderComponent,
    IonButton,
    IonCard,
    IonContent,
    IonIcon,
    TranslatePipe,
  ],
  templateUrl: './device-info.html',
  styleUrl: './device-info.css',
})
export class CoreSettingsDeviceInfoPage {
  protected readonly deviceInfo = signal<CoreSettingsDeviceInfo>(collectDeviceInfo());
  /**
   * Empty while the language is still being read, and for a code that the configuration does not
   * list.
   */
  protected readonly currentLangName = computed(
    () => CoreConstants.CONFIG.languages[this.deviceInfo().currentLanguage ?? ''] ?? '',
  );
  /**
   * Only "android" and "ios" have display names. Text taken from the user agent, such as "X11;
   * Linux x86_64", is shown as it is.
   */
  protected readonly deviceOsTranslated = computed(() => {
    const { deviceOs } = this.deviceInfo();
    const names: Record<string, string> = { android: 'Android', ios: 'iOS' };
    return deviceOs === 'unknown' ? Translate.instance.instant('core.unknown') : (names[deviceOs] ?? deviceOs);
  });

  /** The simple values between the file area and the network, in their order. */
  protected readonly webViewRows = computed<Row[]>(() => {
    const info = this.deviceInfo();
    // Stays undefined until the language is known, which keeps "()" off the screen. Afterwards it
    // reads like "English (en)".
    const language = info.currentLanguage && `${this.currentLangName()} (${info.currentLanguage})`;
    // The filter at the end drops each row whose value is undefined or empty, so an empty push id
    // gets no row at all. The order of this array is the order on the screen.
    return [
      { title: 'core.settings.navigatoruseragent', value: info.userAgent },
      { title: 'core.settings.navigatorlanguage', value: info.browserLanguage },
      { title: 'core.settings.currentlanguage', value: language },
      { title: 'core.settings.locationhref', value: info.locationHref },
      {
        title: 'core.settings.displayformat',
        value: info.deviceType && Translate.instance.instant(`core.${info.deviceType}`),
      },
      { title: 'core.settings.deviceos', value: info.deviceOs && this.deviceOsTranslated() },
      { title: 'core.settings.screen', value: info.screen },
      { title: 'core.settings.networkstatus', value: Translate.instance.instant(`core.${info.networkStatus}`) },
      { title: 'core.settings.wificonnection', value: Translate.instance.instant(`core.${info.wifiConnection}`) },
      { title: 'core.settings.containerversion', value: info.containerVersion },
      { title: 'core.settings.containerdeviceplatform', value: info.platform },
      { title: 'core.settings.containerdeviceosversion', value: info.osVersion },
      { title: 'core.settings.containerdevicemodel', value: info.model },
      { title: 'core.settings.containerdeviceuuid', value: info.uuid },
      { title: 'core.settings.pushid', value: info.pushId },
      {
        title: 'core.settings.localnotifavailable',
        value: Translate.instance.instant(`core.${info.localNotifAvailable}`),
      },
    ].filter(({ value }) => value);
  });

  private readonly destroyed = inject(DestroyRef);

  constructor() {
    // takeUntilDestroyed without an argument needs an injection context, so this subscription has
    // to be made in the constructor. It ends with the page.
    Network.instance
      .onChange()
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.update({ networkStatus: CoreApp.instance.isOnline() ? 'online' : 'offline' }));
    void this.asyncInit();
  }

  protected copyInfo(): void {
    void CoreUtils.instance.copyToClipboard(JSON.stringify(this.deviceInfo()));
  }

  /**
   * The target may be an element deep inside the row, so the search goes up to the enclosing div
   * directly under the dl. What is copied is the visible text of that whole div. Outside such a
   * row, or with nothing but blanks in it, the clipboard is left alone.
   */
  protected copyItemInfo(event: UIEvent): void {
    event.preventDefault();
    const item = event.target instanceof Element ? event.target.closest<HTMLElement>('dl > div') : undefined;
    const text = item?.innerText.trim();
    if (text) {
      void CoreUtils.instance.copyToClipboard(text);
    }
  }

  /**
   * Language and path are merged one after the other, so the language appears without waiting for
   * the file system. Where no file system is available, the path stays absent.
   */
  private async asyncInit(): Promise<void> {
    this.update({ currentLanguage: await CoreLang.instance.getCurrentLanguage() });
    if (!CoreFile.instance.isAvailable()) {
      return;
    }
    try {
      this.update({ fileSystemRoot: await CoreFile.instance.getBasePath() });
    } catch {
      // The item stays away; everything else is still worth reading.
    }
  }

  /**
   * Merges into a new object, because a signal compares by reference and would not notice a change
   * made in place. Answers that arrive after the page is gone are dropped.
   */
  private update(changes: Partial<CoreSettingsDeviceInfo>): void {
    if (!this.destroyed.destroyed) {
      this.deviceInfo.update((info) => ({ ...info, ...changes }));
    }
  }
}
