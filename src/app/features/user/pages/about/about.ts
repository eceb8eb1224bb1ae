/*
 * Shows the contact data, interests and custom fields of one person, read through a screen data
 * object that holds the result and its loading state. The rows are computed from that result, so a
 * refresh only has to replace the profile and they follow. Rows without a text are filtered out
 * before the template sees them. After a refresh that brought a new profile, an event carries it
 * to other pages, so they needn't read it again.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, OnInit, computed, inject, input, signal } from '@angular/core';
import type { SafeUrl } from '@angular/platform-browser';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserProfileFieldComponent, CoreUserProfileFieldDelegate } from '@/core/profile-fields';
import type { CoreUserProfile, CoreUserProfileRefreshedData } from '@/core/user/services/user-records';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreScreenData } from '@/services/sites/screen-data';
import { getCountryName } from '@/services/utils/utils/countries';
import { CoreSites, CoreTextUtils } from '@/singletons/companions';
import { CoreEvents } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { CoreUser, CoreUserProvider } from '../../services/user';
import { CoreUserHelper } from '../../services/user-helper';

/**
 * One row of the page. `text` decides whether the row exists at all, and `url` only whether it
 * links somewhere.
 */
interface Detail {
  /** The key of a text. */
  label: string;
  text?: string;
  url?: string | SafeUrl;
  /** How a link opens: never signed in for what isn't a page. */
  autoLogin?: 'no' | 'check';
}

/** What a person tells about themselves: how to reach them, what they like, what the site asks for. */
@Component({
  selector: 'page-core-user-about',
  imports: [
    CoreEmptyBoxComponent,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreUserProfileFieldComponent,
    IonCard,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonRefresher,
    IonRefresherContent,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './about.html',
  styleUrl: './about.css',
})
export class CoreUserAboutPage implements OnInit {
  readonly userId = input.required({ transform: idParam });
  readonly courseId = input(undefined, { transform: numberParam });

  /**
   * The inputs are read inside the callback, so each read uses the ids that are bound at that
   * moment.
   */
  protected readonly profile = new CoreScreenData(
    (options) => CoreUser.instance.getUserProfile(this.userId(), this.courseId(), options),
    'core.user.errorloaduser',
  );
  protected readonly user = this.profile.data;
  protected readonly userLoaded = this.profile.isLoaded;

  protected readonly contact = computed(() => withText(contactOf(this.user())));
  protected readonly details = computed(() => {
    const { url, interests } = this.user() ?? {};
    return withText([
      { label: 'core.user.webpage', text: url, url, autoLogin: 'check' },
      { label: 'core.user.interests', text: interests },
    ]);
  });
  /** Those that the client can show. */
  protected readonly customFields = computed(() => {
    // Read only to depend on it. When it turns true the filter runs again and finds components for
    // kinds of fields that were unknown the first time.
    this.allKindsKnown();
    return this.user()?.customfields?.filter((field) => this.fields.getFieldComponent(field)) ?? [];
  });
  protected readonly hasDetails = computed(() => this.details().length > 0 || this.customFields().length > 0);

  /**
   * Declared below the computed that uses it, which works because a computed runs when it is first
   * read, not when it is created.
   */
  private readonly fields = inject(CoreUserProfileFieldDelegate);
  /** Right after the start, kinds of fields that plugins of the site bring are still to come. */
  private readonly allKindsKnown = signal(false);

  ngOnInit(): void {
    // Not awaited, so the profile doesn't wait for the plugins. Fields of a kind still unknown are
    // left out until then.
    void this.fields.allHandlersKnown().then(() => this.allKindsKnown.set(true));
    // The first read has to wait for this hook: a required input throws when it is read before it
    // is bound.
    void this.profile.open();
  }

  protected async refreshUser(refresher: RefresherCustomEvent): Promise<void> {
    // Kept to tell by identity whether the refresh brought a new object. If the same one is still
    // there, or none, no event goes out.
    const former = this.user();
    await this.profile.refresh();
    const user = this.user();
    if (user && user !== former) {
      // The profile below shows the same person.
      const data: CoreUserProfileRefreshedData = { userId: this.userId(), courseId: this.courseId(), user };
      // The ids go along because a listener has to compare both: the same person has other roles
      // in another course.
      CoreEvents.trigger(CoreUserProvider.PROFILE_REFRESHED, data, CoreSites.instance.getCurrentSiteId());
    }
    void refresher.target.complete();
  }
}

/**
 * Before the profile is there the default `{}` applies, and every row ends up without a text.
 * Links are built regardless, even as `tel:undefined`, so the result has to pass through
 * `withText` before it is shown.
 */
function contactOf({ email, phone1, phone2, address, city, country }: Partial<CoreUserProfile> = {}): Detail[] {
  // A non-empty address text gives a single row that links to a map and replaces the rows for city
  // and country. If it is empty, those two appear on their own, without a link.
  const place = CoreUserHelper.instance.getAddressText(address, city, country);
  return [
    { label: 'core.user.email', text: email, url: `mailto:${email}`, autoLogin: 'no' },
    { label: 'core.user.phone1', text: phone1, url: `tel:${phone1}`, autoLogin: 'no' },
    { label: 'core.user.phone2', text: phone2, url: `tel:${phone2}`, autoLogin: 'no' },
    ...(place
      ? ([
          {
            label: 'core.user.address',
            text: place,
            url: CoreTextUtils.instance.buildAddressURL(place),
            autoLogin: 'no',
          },
        ] as const)
      : [
          { label: 'core.user.city', text: city },
          { label: 'core.user.country', text: country && getCountryName(country) },
        ]),
  ];
}

/**
 * Drops undefined and empty texts alike, so a phone number of '' gives no row.
 */
function withText(details: Detail[]): Detail[] {
  return details.filter(({ text }) => text);
}
