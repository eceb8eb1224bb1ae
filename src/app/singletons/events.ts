import { DestroyRef, inject } from '@angular/core';
import { Subject, Subscription } from 'rxjs';
import { CoreSites } from './companions';
import { CoreLogger } from './logger';

/** Ends the listening that it stands for. */
export interface CoreEventObserver {
  off(): void;
}

type CoreEventCallback<Data> = (data: Data) => void;

const logger = CoreLogger.getInstance('CoreEvents');

/** Named events between parts of the client that must not know each other. */
export class CoreEvents {
  /** The site's token stopped working, or the current site is logged out; the user must authenticate again. */
  static readonly SESSION_EXPIRED = 'session_expired';
  /** The site demands a password change. */
  static readonly PASSWORD_CHANGE_FORCED = 'password_change_forced';
  /** The user's profile lacks required data. */
  static readonly USER_NOT_FULLY_SETUP = 'user_not_fully_setup';
  /** The user has to accept the site policy. */
  static readonly SITE_POLICY_NOT_AGREED = 'site_policy_not_agreed';
  /** A site became the current site. */
  static readonly LOGIN = 'login';
  /** The current site was left. */
  static readonly LOGOUT = 'logout';
  /** The app language changed. */
  static readonly LANGUAGE_CHANGED = 'language_changed';
  /** The notification sound setting changed. */
  static readonly NOTIFICATION_SOUND_CHANGED = 'notification_sound_changed';
  /** A new site was stored. */
  static readonly SITE_ADDED = 'site_added';
  /** A stored site's info was refreshed. */
  static readonly SITE_UPDATED = 'site_updated';
  /** A stored site was deleted. */
  static readonly SITE_DELETED = 'site_deleted';
  /** The user opened a module, and the site knows it. */
  static readonly COMPLETION_MODULE_VIEWED = 'completion_module_viewed';
  /** The user did something in a module: it may count as done now, and others may open. */
  static readonly MODULE_CHANGED = 'module_changed';
  /** The site says the user was deleted. */
  static readonly USER_DELETED = 'user_deleted';
  /** A downloadable package changed its download state. */
  static readonly PACKAGE_STATUS_CHANGED = 'package_status_changed';
  /** A course's download state changed. */
  static readonly COURSE_STATUS_CHANGED = 'course_status_changed';
  /** A course section's download state changed. */
  static readonly SECTION_STATUS_CHANGED = 'section_status_changed';
  /** Something happened to a pool file linked to a component. */
  static readonly COMPONENT_FILE_ACTION = 'component_file_action';
  /** The plugins that the site provides were loaded. */
  static readonly SITE_PLUGINS_LOADED = 'site_plugins_loaded';
  /** Course restrictions of site-provided plugins changed. */
  static readonly SITE_PLUGINS_COURSE_RESTRICT_UPDATED = 'site_plugins_course_restrict_updated';
  /** A sign-in screen knows the site's public configuration. */
  static readonly LOGIN_SITE_CHECKED = 'login_site_checked';
  /** That sign-in screen was closed. */
  static readonly LOGIN_SITE_UNCHECKED = 'login_site_unchecked';
  /** The in-app browser started loading a URL. */
  static readonly IAB_LOAD_START = 'inappbrowser_load_start';
  /** The in-app browser was closed. */
  static readonly IAB_EXIT = 'inappbrowser_exit';
  /** The app was opened with a URL of its custom URL scheme. */
  static readonly APP_LAUNCHED_URL = 'app_launched_url';
  /** A file that another app shared with the client was stored. */
  static readonly FILE_SHARED = 'file_shared';
  /** The on-screen keyboard was shown or hidden. */
  static readonly KEYBOARD_CHANGE = 'keyboard_change';
  /** A loading element switched between loading and loaded. */
  static readonly CORE_LOADING_CHANGED = 'core_loading_changed';
  /** The device orientation changed. */
  static readonly ORIENTATION_CHANGE = 'orientation_change';
  /** Open a page inside the main menu. */
  static readonly LOAD_PAGE_MAIN_MENU = 'load_page_main_menu';
  /** The messaging setting that sends a message when Enter is pressed changed. */
  static readonly SEND_ON_ENTER_CHANGED = 'send_on_enter_changed';
  /** The main menu became open. */
  static readonly MAIN_MENU_OPEN = 'main_menu_open';
  /** Ask the course page to select a tab. */
  static readonly SELECT_COURSE_TAB = 'select_course_tab';
  /** The whole response cache of a site was invalidated. */
  static readonly WS_CACHE_INVALIDATED = 'ws_cache_invalidated';
  /** A site's stored data was deleted. */
  static readonly SITE_STORAGE_DELETED = 'site_storage_deleted';
  /** A form was submitted or cancelled. */
  static readonly FORM_ACTION = 'form_action';
  /** An activity sent data to the server. */
  static readonly ACTIVITY_DATA_SENT = 'activity_data_sent';

  // Maps, not plain objects: names are free text, "constructor" included.
  protected static readonly observables = new Map<string, Subject<unknown>>();
  protected static readonly uniqueEvents = new Map<string, { data: unknown }>();

  /**
   * Listens to an event. With a site id only the events of that site arrive.
   * A unique event that has already happened reaches the callback at once.
   */
  static on<Data = unknown>(eventName: string, callBack: CoreEventCallback<Data>, siteId?: string): CoreEventObserver {
    const past = this.uniqueEvents.get(eventName);
    if (past) {
      callBack(past.data as Data);
      return { off: () => undefined };
    }

    logger.debug(`New observer listening to event '${eventName}'`);
    let subject = this.observables.get(eventName);
    if (!subject) {
      subject = new Subject();
      this.observables.set(eventName, subject);
    }
    const subscription: Subscription = subject.subscribe((data) => {
      if (!siteId || siteIdOf(data) === siteId) {
        callBack(data as Data);
      }
    });

    return {
      off: () => {
        logger.debug(`Stop listening to event '${eventName}'`);
        subscription.unsubscribe();
      },
    };
  }

  /** Listens to several events with one callback; one `off()` ends all. */
  static onMultiple<Data = unknown>(
    eventNames: string[],
    callBack: CoreEventCallback<Data>,
    siteId?: string,
  ): CoreEventObserver {
    const observers = eventNames.map((name) => this.on(name, callBack, siteId));
    return { off: () => observers.forEach((observer) => observer.off()) };
  }

  /** Every listener of this moment has run when this returns. */
  static trigger(eventName: string, data?: unknown, siteId?: string): void {
    logger.debug(`Event '${eventName}' triggered.`);
    this.observables.get(eventName)?.next(withSiteId(data, siteId));
  }

  /** Triggers an event that happens once per run; those who listen later still receive it. */
  static triggerUnique(eventName: string, data?: unknown, siteId?: string): void {
    if (this.uniqueEvents.has(eventName)) {
      logger.debug(`Unique event '${eventName}' ignored because it was already triggered.`);
      return;
    }
    logger.debug(`Unique event '${eventName}' triggered.`);
    const payload = withSiteId(data, siteId);
    this.uniqueEvents.set(eventName, { data: payload });
    this.observables.get(eventName)?.next(payload);
  }
}

/**
 * Listens to events of the current site until the screen is closed. Call it where the screen is made; elsewhere it needs
 * the screen's `destroyRef`.
 */
export function listenToSite<Data = unknown>(
  eventNames: string | string[],
  callBack: CoreEventCallback<Data>,
  destroyRef = inject(DestroyRef),
): void {
  const observer = CoreEvents.onMultiple([eventNames].flat(), callBack, CoreSites.instance.getCurrentSiteId());
  destroyRef.onDestroy(() => observer.off());
}

function siteIdOf(data: unknown): unknown {
  return typeof data === 'object' && data !== null ? (data as { siteId?: unknown }).siteId : undefined;
}

// Written into the payload itself: a copy would lose the methods of a site object.
function withSiteId(data: unknown, siteId?: string): unknown {
  return siteId ? Object.assign((data ?? {}) as object, { siteId }) : data;
}
