/*
 * Shows one glossary entry with its author, date, tags and comments, as far as the glossary's
 * settings and the site's features allow. The inputs say which entry to read, and opening the
 * screen data on init starts the reading. Entry and glossary arrive together in one answer, and
 * the computed values that decide what is shown follow from it.
 */
import { Component, OnInit, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonContent } from '@ionic/angular/ion-content';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreFilesComponent } from '@/components/files/files';
import { CoreLoadFailureComponent } from '@/components/load-failure/load-failure';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreComments, CoreCommentsComponent } from '@/features/comments';
import { CoreRatingAggregateComponent, CoreRatingRateComponent } from '@/features/rating';
import { CoreTag, CoreTagListComponent } from '@/features/tag';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CoreScreenData } from '@/services/sites/screen-data';
import { idParam, numberParam } from '@/singletons/params';
import { AddonModGlossary, AddonModGlossaryProvider } from '../../services/glossary';

/** One entry of a glossary. */
@Component({
  selector: 'page-addon-mod-glossary-entry',
  imports: [
    CoreCommentsComponent,
    CoreDateDayOrTimePipe,
    CoreFilesComponent,
    CoreFormatTextDirective,
    CoreLoadFailureComponent,
    CoreLoadingComponent,
    CorePageHeaderComponent,
    CoreRatingAggregateComponent,
    CoreRatingRateComponent,
    CoreTagListComponent,
    CoreUserAvatarComponent,
    IonAvatar,
    IonContent,
    IonRefresher,
    IonRefresherContent,
    TranslatePipe,
  ],
  templateUrl: './entry.html',
  styleUrl: './entry.css',
})
export class AddonModGlossaryEntryPage implements OnInit {
  readonly entryId = input.required({ transform: idParam });
  /** An address knows neither: the course is then that of the text in which it stands. */
  readonly courseId = input(undefined, { transform: numberParam });
  /**
   * Without it `getEntry` works with 0, and its search through the lists on the device then covers
   * the glossaries of every module instead of one.
   */
  readonly cmId = input(undefined, { transform: numberParam });

  protected readonly component = AddonModGlossaryProvider.COMPONENT;
  /**
   * The inputs are read inside the function, so a call takes the values they have then. When the
   * entry comes from the lists on the device, the answer has no ratings.
   */
  protected readonly details = new CoreScreenData(
    (options) =>
      AddonModGlossary.instance.getEntry(this.entryId(), { courseId: this.courseId(), cmId: this.cmId() }, options),
    'addon.mod_glossary.errorloadingentry',
  );
  protected readonly entry = computed(() => this.details.data()?.entry);
  protected readonly glossary = computed(() => this.details.data()?.glossary);
  /**
   * Until the glossary is there the format counts as '', which is in neither list, so author and
   * date stay hidden.
   */
  protected readonly showAuthor = computed(() =>
    ['fullwithauthor', 'encyclopedia'].includes(this.glossary()?.displayformat ?? ''),
  );
  /**
   * With 'encyclopedia' both author and date show; with 'fullwithoutauthor' only the date does.
   */
  protected readonly showDate = computed(
    () => this.showAuthor() || this.glossary()?.displayformat === 'fullwithoutauthor',
  );
  protected readonly tagsEnabled = CoreTag.instance.areTagsAvailable();
  /**
   * `allowcomments` may be a number or absent: 0 and undefined both give false.
   */
  protected readonly commentsEnabled = computed(
    () => !!this.glossary()?.allowcomments && CoreComments.instance.areCommentsAvailable(),
  );

  ngOnInit(): void {
    // Not earlier: Angular throws when a required input such as `entryId` is read before it is
    // set.
    void this.details.open();
  }
}
