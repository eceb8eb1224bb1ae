/*
 * Shows one person, seen from a course or from the whole site, together with the entries that
 * other features register for profiles. A read ends in a user, in a deleted account or in a person
 * who isn't enrolled, and the computed values are derived from that one record. As soon as a user
 * is known, an effect subscribes to the entries for them, which are then sorted into three groups.
 * Events from the details page and a changed picture update the same record without another read.
 */
import { Component, DestroyRef, OnInit, computed, effect, inject, input, signal, untracked } from '@angular/core';
import type { RefresherCustomEvent } from '@ionic/angular';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import type { Subscription } from 'rxjs';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreUserDelegate, CoreUserProfileHandlerToDisplay } from '@/core/user/services/user-delegate';
import type { CoreUserProfile, CoreUserProfileRefreshedData } from '@/core/user/services/user-records';
import { CoreFileUploaderHelper } from '@/services/file-uploader-helper';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenData } from '@/services/sites/screen-data';
import { errorCodeOf } from '@/services/utils/utils/ws-errors';
import { CoreDomUtils, CoreMimetypeUtils, CoreNavigator, CoreSites } from '@/singletons/companions';
import { listenToSite } from '@/singletons/events';
import { idParam, numberParam } from '@/singletons/params';
import { CoreUser, CoreUserNotEnrolledError, CoreUserProvider } from '../../services/user';
import { CoreUserHelper } from '../../services/user-helper';

/** Without a `user` either the account is gone, or the person isn't in the course. */
interface Profile {
  user?: CoreUserProfile;
  isDeleted?: boolean;
  isEnrolled?: boolean;
}

/** A person as seen from a course or from the site, with what features offer about them. */
@Component({
  selector: 'page-core-user-profile',
  imports: [
    CoreEmptyBoxComponent,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonButton,
    IonContent,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonRefresher,
    IonRefresherContent,
    IonSpinner,
    TranslatePipe,
  ],
  templateUrl: './profile.html',
  styleUrl: './profile.css',
})
export class CoreUserProfilePage implements OnInit {
  readonly userId = input.required({ transform: idParam });
  /** None for the site's home page too, to which everybody belongs. */
  readonly courseId = input(undefined, {
    // With a home page id of 1, a parameter of 1 becomes undefined while 2 stays 2. The rest of
    // the page then needs only one test for "no course".
    transform: (value: unknown) => {
      const id = numberParam(value);
      return id === CoreSites.instance.getCurrentSiteHomeId() ? undefined : id;
    },
  });

  /**
   * Holds the outcome and not just the user, so a deleted account or a missing enrolment counts as
   * a result and not as a failed load.
   */
  protected readonly profile = new CoreScreenData<Profile>(
    (options) => this.readProfile(options),
    'core.user.errorloaduser',
  );
  protected readonly userLoaded = this.profile.isLoaded;
  protected readonly user = computed(() => this.profile.data()?.user);
  protected readonly isDeleted = computed(() => !!this.profile.data()?.isDeleted);
  /**
   * Assumed until a read says otherwise, so that the page doesn't claim a missing enrolment while
   * it is still loading.
   */
  protected readonly isEnrolled = computed(() => this.profile.data()?.isEnrolled ?? true);
  protected readonly address = computed(() => {
    const { address, city, country } = this.user() ?? {};
    return CoreUserHelper.instance.getAddressText(address, city, country);
  });
  protected readonly roles = computed(() => CoreUserHelper.instance.getRoleListText(this.user()?.roles));
  /**
   * Offered only for the user's own profile, and only if the site accepts uploads, has the
   * function for it and hasn't disabled the feature.
   */
  protected readonly canChangeProfilePicture = computed(() => {
    const site = CoreSites.instance.getCurrentSite();
    return (
      !!site &&
      this.userId() === site.getUserId() &&
      site.canUploadFiles() &&
      site.wsAvailable('core_user_update_picture') &&
      !site.isFeatureDisabled('CoreUserDelegate_picture')
    );
  });

  /**
   * Reduced to the id, because a computed passes on only changed values: a new user object with
   * the same id doesn't set off the effect in the constructor.
   */
  private readonly shownUserId = computed(() => this.user()?.id);
  private readonly handlers = signal<readonly CoreUserProfileHandlerToDisplay[]>([]);
  /**
   * Starts as true, which lets the first, still incomplete lists through in `loadHandlers`.
   */
  protected readonly isLoadingHandlers = signal(true);
  protected readonly communicationHandlers = this.handlersOf(CoreUserDelegate.TYPE_COMMUNICATION);
  protected readonly newPageHandlers = this.handlersOf(CoreUserDelegate.TYPE_NEW_PAGE);
  protected readonly actionHandlers = this.handlersOf(CoreUserDelegate.TYPE_ACTION);

  private readonly delegate = inject(CoreUserDelegate);
  private handlersSubscription?: Subscription;

  constructor() {
    // The check for a user also matters: a page that reports a deleted account or a missing
    // enrolment isn't turned into a profile by an event.
    listenToSite<CoreUserProfileRefreshedData>(CoreUserProvider.PROFILE_REFRESHED, ({ userId, courseId, user }) => {
      // Roles belong to a course: what was read for another one must not replace them.
      if (userId === this.userId() && courseId === this.courseId() && this.user()) {
        this.profile.show({ user });
      }
    });
    effect(() => {
      if (this.shownUserId()) {
        // `loadHandlers` reads the user, the course and the loading state. Tracked, each of them
        // would run the effect again and subscribe anew at every change.
        untracked(() => this.loadHandlers());
      }
    });
    // The entries are observed for as long as the page lives, so the subscription must end with
    // it.
    inject(DestroyRef).onDestroy(() => this.handlersSubscription?.unsubscribe());
  }

  async ngOnInit(): Promise<void> {
    await this.profile.open();
    // The view is logged once for each opened page and only if there is a person to see. A refresh
    // doesn't log it again.
    if (this.user()) {
      void this.tellSite();
    }
  }

  protected async refreshUser(refresher: RefresherCustomEvent): Promise<void> {
    await this.profile.refresh();
    // Has to be called here, since the effect stays quiet when the refreshed user has the same id.
    this.loadHandlers();
    void refresher.target.complete();
  }

  protected openUserDetails(): void {
    void CoreNavigator.instance.push('CoreUserAboutPage', { userId: this.userId(), courseId: this.courseId() });
  }

  protected handlerClicked(event: Event, handler: CoreUserProfileHandlerToDisplay): void {
    const user = this.user();
    // An entry acts on the user as shown now, not on the one it was loaded for.
    if (user) {
      handler.action(event, user, this.courseId());
    }
  }

  protected async changeProfilePicture(): Promise<void> {
    // An upload can take long enough for another account to be open by then.
    const siteId = CoreSites.instance.getCurrentSiteId();
    const images = CoreMimetypeUtils.instance.getGroupMimeInfo('image', 'mimetypes');
    try {
      const profileimageurl = await CoreFileUploaderHelper.instance.selectAndUploadFile(
        ({ itemid }) => CoreUser.instance.setProfilePicture(itemid, this.userId(), siteId),
        undefined,
        images,
      );
      // New objects are needed, as a signal ignores an update that returns the same reference. The
      // id stays the same, so the entries aren't loaded again.
      this.profile.data.update((profile) => profile?.user && { user: { ...profile.user, profileimageurl } });
    } catch (error) {
      // A failure in choosing, uploading or setting the picture ends here, before the update
      // above, so the former picture stays.
      void CoreDomUtils.instance.showErrorModalDefault(error, 'core.user.errorpicture', true);
    }
  }

  /**
   * Turns two expected errors into outcomes that the template can describe.
   */
  private async readProfile(options: CoreReadOptions): Promise<Profile> {
    try {
      return { user: await CoreUser.instance.getUserProfile(this.userId(), this.courseId(), options) };
    } catch (error) {
      if (isDeletedError(error)) {
        return { isDeleted: true };
      }
      if (error instanceof CoreUserNotEnrolledError) {
        return { isEnrolled: false };
      }
      // Any other error goes on to the screen data, which must not take it for an answer about the
      // person.
      throw error;
    }
  }

  private loadHandlers(): void {
    const user = this.user();
    if (!user) {
      return;
    }
    // Without this, two subscriptions would write to the same signals after a refresh, and the
    // older could overwrite the newer.
    this.handlersSubscription?.unsubscribe();
    this.handlersSubscription = this.delegate
      .observeProfileHandlers(user, this.courseId())
      .subscribe(({ handlers, loaded }) => {
        // At a refresh the entries stay until all have answered again.
        if (loaded || this.isLoadingHandlers()) {
          // At the first load a list with `loaded` false is shown at once and the loading state
          // stays true. The one with `loaded` true ends it, and from then on incomplete lists are
          // skipped.
          this.handlers.set(handlers);
          this.isLoadingHandlers.set(!loaded);
        }
      });
  }

  /**
   * Doubles as a check of the account. Other failures to log are ignored, because the profile is
   * already on screen.
   */
  private async tellSite(): Promise<void> {
    try {
      await CoreUser.instance.logProfileView(this.userId(), this.courseId());
    } catch (error) {
      // What is kept on the device outlives the account.
      if (isDeletedError(error)) {
        // Replaces the whole record, so `user` becomes undefined and the page changes from the
        // profile to the deleted state.
        this.profile.show({ isDeleted: true });
      }
    }
  }

  /**
   * Gives a live view of one group. An entry whose group is none of the three asked for above
   * appears in no list.
   */
  private handlersOf(group: string) {
    return computed(() => this.handlers().filter((handler) => handler.group === group));
  }
}

function isDeletedError(error: unknown): boolean {
  return errorCodeOf(error) === 'userdeleted';
}
