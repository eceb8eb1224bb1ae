/*
 * Lists the badges of one user and opens a chosen one in the split view. The two ids come in as
 * inputs, and the read starts once they are set. The list passes its read options on to the badge
 * service, and a computed copy of the result adds the expiry flag. The hash of the open badge is
 * derived from the split view itself, so the page keeps no selection of its own.
 */
import { Component, OnInit, computed, input, viewChild } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreSplitViewComponent } from '@/components/split-view/split-view';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreScreenData } from '@/services/sites/screen-data';
import { CoreTimeUtils } from '@/singletons/companions';
import { idParam } from '@/singletons/params';
import { AddonBadges } from '../../services/badges';

/** The badges of one person, of a course or of the whole site. */
@Component({
  selector: 'page-addon-badges-user-badges',
  imports: [
    CoreEmptyBoxComponent,
    CoreExternalContentDirective,
    CoreFormatDatePipe,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreSplitViewComponent,
    IonAvatar,
    IonBadge,
    IonContent,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './user-badges.html',
})
export class AddonBadgesUserBadgesPage implements OnInit {
  /** 0 for the badges of the site. */
  readonly courseId = input.required({ transform: idParam });
  readonly userId = input.required({ transform: idParam });

  /**
   * The callback reads the ids when it runs, not when this field is made. Required inputs have no
   * value during construction, and reading them then would throw.
   */
  protected readonly list = new CoreScreenData(
    (options) => AddonBadges.instance.getUserBadges(this.courseId(), this.userId(), options),
    'addon.badges.errorload',
  );
  protected readonly badges = computed(() => {
    // One moment serves the whole list, taken anew when the data change. The second of expiry
    // already counts as expired: with dateexpire 1000, a now of 1000 gives true and 999 gives
    // false.
    const now = CoreTimeUtils.instance.timestamp();
    // Stays undefined until there are data. Each badge is copied, so the records that the list
    // holds are left unchanged.
    return this.list.data()?.map((badge) => ({ ...badge, isExpired: AddonBadges.instance.isExpired(badge, now) }));
  });
  private readonly splitView = viewChild.required(CoreSplitViewComponent);
  /** Of the badge that is open. */
  protected readonly badgeHash = computed(() => this.splitView().openPage()?.params['badgeHash']);

  /**
   * The first hook at which both required inputs can be read, which is why the list is not opened
   * in a constructor.
   */
  ngOnInit(): void {
    void this.list.open();
  }

  /**
   * The key badgeHash must match the one that the computed badgeHash looks up in the params of the
   * open page.
   */
  protected loadIssuedBadge(badgeHash: string): void {
    const params = { courseId: this.courseId(), userId: this.userId(), badgeHash };
    void this.splitView().push('AddonBadgesIssuedBadgePage', params);
  }
}
