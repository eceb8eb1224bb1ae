import { Component, OnInit, computed, input, signal } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreCourses } from '@/core/courses/services/courses';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { CoreUser } from '@/features/user';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreTimeUtils } from '@/singletons/companions';
import { idParam } from '@/singletons/params';
import { AddonBadges, AddonBadgesIssuedBadge } from '../../services/badges';

/** A row without a value isn't shown; its group is. */
interface Row {
  /** The key of a text. */
  label: string;
  text?: string | null;
  /** In seconds. */
  time?: number | null;
  url?: string;
  isSiteText?: boolean;
  isExpired?: boolean;
}

/** One badge of one person. */
@Component({
  selector: 'page-addon-badges-issued-badge',
  imports: [
    CoreExternalContentDirective,
    CoreFormatDatePipe,
    CoreFormatTextDirective,
    CoreLinkDirective,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    IonBadge,
    IonContent,
    IonItem,
    IonItemDivider,
    IonLabel,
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
  readonly userId = input.required({ transform: idParam });
  readonly badgeHash = input.required<string>();

  protected readonly badge = signal<AddonBadgesIssuedBadge | undefined>(undefined);
  protected readonly badgeLoaded = signal(false);
  private readonly currentTime = signal(0);
  private readonly recipient = signal('');
  private readonly courseName = signal('');

  protected readonly isExpired = computed(() => {
    const badge = this.badge();
    return !!badge && AddonBadges.instance.isExpired(badge, this.currentTime());
  });
  protected readonly groups = computed(() => [
    ...(this.recipient()
      ? [{ title: 'addon.badges.recipientdetails', rows: [{ label: 'core.name', text: this.recipient() } as Row] }]
      : []),
    ...this.groupsOf(this.badge()),
  ]);

  ngOnInit(): void {
    void this.load();
  }

  protected async refreshBadges(refresher: RefresherCustomEvent): Promise<void> {
    await ignoreErrors(AddonBadges.instance.invalidateUserBadges(this.courseId(), this.userId()));
    await this.fetchBadge();
    void refresher.target.complete();
  }

  private async load(): Promise<void> {
    const courseId = this.courseId();
    const [user, course] = await Promise.all([
      ignoreErrors(CoreUser.instance.getUserProfile(this.userId())),
      courseId ? ignoreErrors(CoreCourses.instance.getCourse(courseId)) : undefined,
      this.fetchBadge(),
    ]);
    this.recipient.set(user?.fullname ?? '');
    this.courseName.set(course?.fullname ?? '');
    this.badgeLoaded.set(true);
  }

  private async fetchBadge(): Promise<void> {
    try {
      const badges = await AddonBadges.instance.getUserBadges(this.courseId(), this.userId());
      this.currentTime.set(CoreTimeUtils.instance.timestamp());
      this.badge.set(badges.find(({ uniquehash }) => uniquehash === this.badgeHash()));
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.badges.errorload', true);
    }
  }

  private groupsOf(badge: AddonBadgesIssuedBadge | undefined): { title: string; rows: Row[] }[] {
    if (!badge) {
      return [];
    }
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
          { label: 'core.description', text: badge.description },
          { label: 'addon.badges.imageauthorname', text: badge.imageauthorname },
          mail('addon.badges.imageauthoremail', badge.imageauthoremail),
          link('addon.badges.imageauthorurl', badge.imageauthorurl),
          { label: 'addon.badges.imagecaption', text: badge.imagecaption },
          { label: 'core.course', text: this.courseName(), isSiteText: true },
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
                { label: 'addon.badges.claimcomment', text: endorsement.claimcomment },
              ],
            },
          ]
        : []),
    ];
  }
}

function link(label: string, address?: string | null): Row {
  return { label, text: address, url: address ?? undefined };
}

function mail(label: string, address?: string | null): Row {
  return { label, text: address, url: `mailto:${address}` };
}
