import { Directive, OnInit, computed, input, linkedSignal } from '@angular/core';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { CoreScreenList } from '@/services/sites/screen-list';
import { idParam, numberParam } from '@/singletons/params';
import { AddonModFeedback } from '../services/feedback';
import type { AddonModFeedbackPageOptions } from '../services/feedback-helper';

/** A page of a list of people. */
export interface AddonModFeedbackPeople<Person> {
  items: readonly Person[];
  /** How many there are on all pages. */
  total: number;
  /** Where some have no names: how many of these. */
  anonymousTotal?: number;
}

interface GroupPage<Person> extends AddonModFeedbackPeople<Person> {
  canLoadMore: boolean;
  groupInfo: CoreActivityGroupsInfo;
  /** Whose people these are: the chosen group, or another one when the user may not see that. */
  groupId: number;
}

/** The base of the lists of who has answered a feedback and who hasn't: for one group at a time, page by page. */
@Directive()
export abstract class AddonModFeedbackGroupListBase<Person> implements OnInit {
  readonly cmId = input.required({ transform: idParam });
  readonly courseId = input.required({ transform: idParam });
  readonly group = input(undefined, { transform: numberParam });

  protected readonly list = new CoreScreenList<GroupPage<Person>>(
    (page, options) => this.read(page, options),
    'core.course.errorgetmodule',
    (person) => this.idOf(person),
  );
  private readonly chosenGroup = linkedSignal(() => this.group() ?? 0);
  protected readonly selectedGroup = computed(() => this.list.data()?.groupId ?? this.chosenGroup());

  protected abstract idOf(person: Person): number;
  protected abstract readPage(
    feedbackId: number,
    options: AddonModFeedbackPageOptions,
  ): Promise<AddonModFeedbackPeople<Person>>;
  protected abstract invalidate(feedbackId: number): Promise<void>;

  ngOnInit(): void {
    void this.list.open();
  }

  protected setGroup(groupId: number): void {
    this.chosenGroup.set(groupId);
    this.list.clear();
    void this.list.open();
  }

  protected async refreshFeedback(refresher: EventTarget | null): Promise<void> {
    const feedback = await AddonModFeedback.instance.getFeedbackByModule(this.courseId(), this.cmId());
    await Promise.allSettled([
      this.invalidate(feedback.id),
      CoreGroups.instance.invalidateActivityGroupInfo(this.cmId()),
    ]);
    await this.list.reload();
    await (refresher as HTMLIonRefresherElement).complete();
  }

  private async read(page: number, options: CoreReadOptions): Promise<GroupPage<Person>> {
    const [cmId, courseId, chosen] = [this.cmId(), this.courseId(), this.chosenGroup()];
    const [feedback, groupInfo] = await Promise.all([
      AddonModFeedback.instance.getFeedbackByModule(courseId, cmId, options),
      CoreGroups.instance.getActivityGroupInfo(cmId, false, undefined, undefined, false, options.readingStrategy),
    ]);
    const groupId = CoreGroups.instance.validateGroupId(chosen, groupInfo);
    const people = await this.readPage(feedback.id, { ...options, cmId, courseId, groupId, page });
    return { ...people, canLoadMore: people.items.length > 0, groupInfo, groupId };
  }
}
