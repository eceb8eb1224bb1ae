/*
 * Shows one badge of one person as groups of labelled rows. CoreScreenData calls read for the
 * badge, the recipient and the course; computed signals then derive the badge, whether it has
 * expired and the groups of rows from that one result. The badge is picked by its hash from the
 * person's list, so no request for a single badge is made.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonCard } from '@ionic/angular/ion-card';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreUser } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreTimeUtils } from '@/singletons/companions';
import { idParam } from '@/singletons/params';
import { AddonBadges, AddonBadgesIssuedBadge } from '../../services/badges';

/** A row without a value isn't shown; its group is. */
interface Row {
  /** The key of a text. */
  label: string;
  /**
   * Null is accepted besides undefined so that values of the record can be passed on as they are.
   */
  text?: string | null;
  /** In seconds. */
  time?: number | null;
  url?: string;
  isSiteText?: boolean;
  /** A text to read. */
  isLong?: boolean;
  /**
   * Only the row of the expiry date sets this.
   */
  isExpired?: boolean;
}

interface Contents {
  /** Missing when it was taken back. */
  badge?: AddonBadgesIssuedBadge;
  /**
   * Missing when the profile couldn't be read; the group of the recipient is then left out.
   */
  recipient?: string;
  /**
   * Also missing when courseId is 0, as no course is asked for then.
   */
  courseName?: string;
}

/** One badge of one person. */
@Component({
  selector: 'page-addon-badges-issued-badge',
  imports: [
    CoreEmptyBoxComponent,
    CoreExternalContentDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonBadge,
    IonCard,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './issued-badge.html',
  styles: `
    .picture {
      display: grid;
      justify-items: center;
      gap: 8px;
      padding: 24px 16px;
    }
    img {
      max-width: min(60%, 200px);
    }
  `,
})
export class AddonBadgesIssuedBadgePage implements OnInit {
  /** Whose list has the badge: 0 for that of the site. */
  readonly courseId = input.required({ transform: idParam });
  /**
   * Part of the look-up: the hash is searched for only among the badges of this person.
   */
  readonly userId = input.required({ transform: idParam });
  readonly badgeHash = input.required<string>();

  /**
   * The inputs are read inside the callback, not while the field is set up, when required inputs
   * have no value yet.
   */
  protected readonly contents = new CoreScreenData((options) => this.read(options), 'addon.badges.errorload');
  protected readonly badge = computed(() => this.contents.data()?.badge);
  /**
   * False while there is no badge. The time is taken when this is computed, and the clock isn't a
   * signal, so passing time alone doesn't bring a new result.
   */
  protected readonly isExpired = computed(() => {
    const badge = this.badge();
    return !!badge && AddonBadges.instance.isExpired(badge, CoreTimeUtils.instance.timestamp());
  });
  /**
   * Empty without a badge, whatever else was read. With a known recipient and no endorsement there
   * are four groups: one for the recipient and three from groupsOf; an endorsement adds a fifth.
   */
  protected readonly groups = computed(() => {
    const { recipient, badge } = this.contents.data() ?? {};
    const rows: Row[] = [{ label: 'addon.badges.recipientname', text: recipient }];
    return badge
      ? [...(recipient ? [{ title: 'addon.badges.recipientdetails', rows }] : []), ...this.groupsOf(badge)]
      : [];
  });

  ngOnInit(): void {
    // Opened here and not in a constructor, because Angular sets the inputs before it calls
    // ngOnInit.
    void this.contents.open();
  }

  /**
   * Rejects when the list of badges can't be read, under any strategy, since nothing can be shown
   * without it.
   */
  private async read(options: CoreReadOptions): Promise<Contents> {
    const [courseId, userId] = [this.courseId(), this.userId()];
    // What the device knows is shown when it is whole: nothing moves when the rest comes.
    const asFarAsPossible = options.readingStrategy === undefined ? ignoreErrors : <T>(promise: Promise<T>) => promise;
    // The recipient and the course are extras. When no strategy is given their failures are
    // ignored, and the badge appears without these names. When one is given, such as a read from
    // the cache, a missing name rejects the whole read, so incomplete contents don't appear. With
    // courseId 0 there is no course to ask for, and undefined takes its place.
    const [badges, user, course] = await Promise.all([
      AddonBadges.instance.getUserBadges(courseId, userId, options),
      asFarAsPossible(CoreUser.instance.getUserProfile(userId, undefined, options)),
      courseId ? asFarAsPossible(CoreCourses.instance.getCourse(courseId, options)) : undefined,
    ]);
    // No match isn't an error: the badge stays undefined, and the page has contents without one.
    const badge = badges.find(({ uniquehash }) => uniquehash === this.badgeHash());
    return { badge, recipient: user?.fullname, courseName: course?.fullname };
  }

  /**
   * Runs within the computation of groups, so the signals read here, the contents and isExpired,
   * make the groups follow their changes. The order of the list is the order of the groups, and
   * rows are built whether or not they have a value.
   */
  private groupsOf(badge: AddonBadgesIssuedBadge | undefined): { title: string; rows: Row[] }[] {
    if (!badge) {
      return [];
    }
    // Many badges have no endorsement; its group is then left out as a whole, not given with empty
    // rows.
    const { endorsement } = badge;
    return [
      {
        title: 'addon.badges.issuerdetails',
        rows: [
          { label: 'addon.badges.issuername', text: badge.issuername },
          mail('addon.badges.contact', badge.issuercontact),
        ],
      },
      {
        title: 'addon.badges.badgedetails',
        rows: [
          { label: 'core.name', text: badge.name },
          { label: 'addon.badges.version', text: badge.version },
          { label: 'addon.badges.language', text: badge.language },
          { label: 'core.description', text: badge.description, isLong: true },
          { label: 'addon.badges.imageauthorname', text: badge.imageauthorname },
          mail('addon.badges.imageauthoremail', badge.imageauthoremail),
          link('addon.badges.imageauthorurl', badge.imageauthorurl),
          { label: 'addon.badges.imagecaption', text: badge.imagecaption, isLong: true },
          { label: 'core.course', text: this.contents.data()?.courseName, isSiteText: true },
        ],
      },
      {
        title: 'addon.badges.issuancedetails',
        rows: [
          { label: 'addon.badges.dateawarded', time: badge.dateissued },
          { label: 'addon.badges.expirydate', time: badge.dateexpire, isExpired: this.isExpired() },
        ],
      },
      ...(endorsement
        ? [
            {
              title: 'addon.badges.bendorsement',
              rows: [
                { label: 'addon.badges.issuername', text: endorsement.issuername },
                mail('addon.badges.issueremail', endorsement.issueremail),
                link('addon.badges.issuerurl', endorsement.issuerurl),
                { label: 'addon.badges.dateawarded', time: endorsement.dateissued },
                link('addon.badges.claimid', endorsement.claimid),
                { label: 'addon.badges.claimcomment', text: endorsement.claimcomment, isLong: true },
              ],
            },
          ]
        : []),
    ];
  }
}

/**
 * The address serves as text and as target. A null address stays null as text but becomes
 * undefined as url, which has no null in its type.
 */
function link(label: string, address?: string | null): Row {
  return { label, text: address, url: address ?? undefined };
}

/**
 * The reader sees the bare address, while the target gets the mailto: scheme that opens a mail
 * app.
 */
function mail(label: string, address?: string | null): Row {
  return { label, text: address, url: `mailto:${address}` };
}
