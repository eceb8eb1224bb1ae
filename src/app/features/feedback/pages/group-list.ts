import { Directive, OnInit, computed, input } from '@angular/core';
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

  protected readonly list = new CoreScreenList<GroupPage<Person>, { group: number }>(
    (page, options, { group }: { group: number }) => this.read(page, options, group),
    'core.course.errorgetmodule',
    (person) => this.idOf(person),
    () => ({ group: this.group() ?? 0 }),
  );
  protected readonly selectedGroup = computed(() => this.list.data()?.groupId ?? this.list.wanted().group);

  protected abstract idOf(person: Person): number;
  protected abstract readPage(
    feedbackId: number,
    options: AddonModFeedbackPageOptions,
  ): Promise<AddonModFeedbackPeople<Person>>;

  ngOnInit(): void {
    void this.list.open();
  }

  private async read(page: number, options: CoreReadOptions, chosen: number): Promise<GroupPage<Person>> {
    const [cmId, courseId] = [this.cmId(), this.courseId()];
    const [feedback, groupInfo] = await Promise.all([
      AddonModFeedback.instance.getFeedbackByModule(courseId, cmId, options),
      CoreGroups.instance.getActivityGroupInfo(cmId, options),
    ]);
    const groupId = CoreGroups.instance.validateGroupId(chosen, groupInfo);
    const people = await this.readPage(feedback.id, { ...options, cmId, courseId, groupId, page });
    return { ...people, canLoadMore: people.items.length > 0, groupInfo, groupId };
  }
}
