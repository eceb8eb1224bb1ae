/*
 * Shows a choice with its options and results, and lets the user answer, change or withdraw.
 * Reading gathers the site's options and results and an answer waiting on the device into one
 * content object, from which the computed values derive what is shown. A pick is kept apart from
 * it until it is saved, so reading again doesn't lose it. Saving and removing both go through the
 * sync service, and afterwards the choice is read again, whatever came of it.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreChartComponent } from '@/components/chart/chart';
import { CoreNoticeComponent } from '@/components/notice/notice';
import { CoreRefusedWorkComponent } from '@/components/refused-work/refused-work';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreCourseActivityFrameComponent } from '@/core/courses/frame/activity-frame';
import { CoreCourseModuleFrameComponent } from '@/core/courses/frame/module-frame';
import type { CoreActivityContent } from '@/core/courses/frame/resource-frame';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreReadOptions, ReadingStrategy } from '@/services/sites/reading-strategy';
import { promiseWorks } from '@/services/utils/utils/promises';
import { CoreDomUtils, CoreTimeUtils } from '@/singletons/companions';
import { Translate } from '@/singletons/platform';
import { AddonModChoice } from '../../services/choice';
import { AddonModChoiceOffline, chosenIn } from '../../services/choice-offline';
import type { AddonModChoiceOption, AddonModChoiceRecord, AddonModChoiceResult } from '../../services/choice-records';
import { AddonModChoiceState, publishInfoOf, stateOf } from '../../services/choice-state';
import { AddonModChoiceSync } from '../../services/choice-sync';

interface ChoiceContent extends CoreActivityContent<AddonModChoiceRecord> {
  /** As the site has them. */
  options: readonly AddonModChoiceOption[];
  /**
   * Empty as long as there is nothing the user may see; whether the results are shown depends on
   * that alone.
   */
  results: readonly AddonModChoiceResult[];
  /** The options of an answer that waits to be sent; none when it was withdrawn. */
  waiting?: readonly number[];
  /** As it was when this was read: it changes by itself. */
  state: AddonModChoiceState;
}

/** The screen of a choice: the options, and what was chosen. */
@Component({
  selector: 'addon-mod-choice-index',
  imports: [
    CoreChartComponent,
    CoreCourseModuleFrameComponent,
    CoreFormatTextDirective,
    CoreNoticeComponent,
    CoreRefusedWorkComponent,
    CoreUserAvatarComponent,
    CoreUserLinkDirective,
    IonAvatar,
    IonButton,
    IonCard,
    IonCardHeader,
    IonCardTitle,
    IonCheckbox,
    IonIcon,
    IonItem,
    IonItemDivider,
    IonLabel,
    IonList,
    IonRadio,
    IonRadioGroup,
    NgTemplateOutlet,
    TranslatePipe,
  ],
  templateUrl: './index.html',
  styleUrl: './index.css',
})
export class AddonModChoiceIndexComponent extends CoreCourseActivityFrameComponent<ChoiceContent> {
  override readonly component = 'mod_choice';
  protected override readonly viewed = ['mod_choice_view_choice', 'choiceid'] as const;
  protected override readonly sync = AddonModChoiceSync.instance;

  /** What the user has picked and not saved: it stays when the choice is read again. */
  private readonly picked = signal<readonly number[] | undefined>(undefined);

  protected readonly choice = this.activity;
  /**
   * Like the other values that use `!`, this throws when read before the first content has
   * arrived.
   */
  protected readonly state = computed(() => this.content()!.state);
  /** With what the user has chosen; once the choice has closed, only that. */
  protected readonly options = computed(() => {
    const { options, waiting } = this.content()!;
    // What has closed or filled up meanwhile can't stay picked.
    const picked = this.state().canEdit ? this.picked() : undefined;
    // An unsaved pick comes first, then a waiting answer, and without either the site's own ticks
    // stay. With 3 and 5 picked and 5 full by now, only 3 is left. An empty list counts as a pick
    // too and unticks everything.
    const chosen = picked?.filter((id) => !options.find((option) => option.id === id)?.disabled) ?? waiting;
    const all = chosen ? options.map((option) => ({ ...option, checked: chosen.includes(option.id) })) : options;
    return this.state().choiceClosed ? all.filter(({ checked }) => checked) : all;
  });
  /** Where one can be chosen. */
  protected readonly selectedOption = computed(() => this.options().find(({ checked }) => checked));
  /**
   * Unticking everything isn't enough to save: an answer is withdrawn with `delete`, which asks
   * first.
   */
  protected readonly canSave = computed(() => !!this.picked() && !!this.selectedOption());
  protected readonly publishInfo = computed(() => publishInfoOf(this.choice()!));
  protected readonly openTimeReadable = computed(() => readable(this.choice()!.timeopen));
  protected readonly closeTimeReadable = computed(() => readable(this.choice()!.timeclose));

  protected readonly results = computed(() => this.content()!.results);
  /** The key of how the results differ from what the user has done. */
  protected readonly notice = computed(() => {
    const { waiting } = this.content()!;
    // An empty list is truthy, so a waiting removal gets its own text. Only undefined, when
    // nothing waits, gives no notice.
    return waiting && `addon.mod_choice.${waiting.length ? 'resultsnotsynced' : 'removalnotsynced'}`;
  });
  protected readonly canSeeResults = computed(() => this.results().length > 0);
  protected readonly labels = computed(() => this.results().map(({ text }) => text));
  protected readonly data = computed(() => this.results().map(({ numberofuser }) => numberofuser));

  /**
   * With several answers allowed, the new pick starts from what is ticked on the screen, also when
   * that comes from the site: with 11 and 12 ticked, unticking 12 gives just 11. Otherwise the new
   * option replaces the old one.
   */
  protected pick(optionId: number, isPicked: boolean): void {
    const others = this.choice()!.allowmultiple
      ? this.options().filter(({ id, checked }) => checked && id !== optionId)
      : [];
    this.picked.set([...others.map(({ id }) => id), ...(isPicked ? [optionId] : [])]);
  }

  protected async save(): Promise<void> {
    // Only an answer that can't be changed later needs a confirmation. Cancelling rejects the
    // promise, which counts as no, and the pick stays.
    const isSure =
      this.choice()!.allowupdate ||
      (await promiseWorks(
        CoreDomUtils.instance.showConfirm(Translate.instance.instant('addon.mod_choice.confirmfinal')),
      ));
    if (isSure) {
      // Taken from the options as shown and not from `picked`, which may still hold one that has
      // filled up.
      await this.answer(chosenIn(this.options()));
    }
  }

  protected async delete(): Promise<void> {
    const question = Translate.instance.instant('addon.mod_choice.confirmremove');
    if (await promiseWorks(CoreDomUtils.instance.showConfirm(question))) {
      await this.answer([]);
    }
  }

  protected override async read(options: CoreReadOptions): Promise<ChoiceContent> {
    const activity = await AddonModChoice.instance.getChoice(this.courseId(), this.module().id, options);
    // Others take places, and leave them again. The results are of the same moment: else they contradict the options.
    const latest = { readingStrategy: ReadingStrategy.PreferNetwork, ...options };
    // The choice has to be read before, as these need its id. A strategy that the caller gives
    // wins over the preference for the network, because it is spread last.
    const [choiceOptions, results, answer] = await Promise.all([
      AddonModChoice.instance.getOptions(activity, latest),
      AddonModChoice.instance.getResults(activity, latest),
      AddonModChoiceOffline.instance.getAnswer(activity.id),
    ]);
    // A refused answer doesn't count as waiting, so the screen shows what the site has. It is
    // still reported as offline work below, so that the user can deal with it.
    const waiting = answer?.refusal === undefined ? answer?.data.optionIds : undefined;
    // The waiting answer decides before the site's: after a removal that wasn't sent yet the list
    // is empty, and the state is that of somebody who hasn't answered, even if the site still has
    // a tick.
    const state = stateOf(activity, (waiting ?? chosenIn(choiceOptions)).length > 0);
    return { activity, options: choiceOptions, results, waiting, state, hasOffline: !!answer };
  }

  /** @param optionIds None to withdraw the answer. */
  private async answer(optionIds: readonly number[]): Promise<void> {
    const loading = await CoreDomUtils.instance.showModalLoading('core.sending', true);
    try {
      // These are the options as the site gave them, without the unsaved ticks, so the service can
      // tell the old answer from the new one.
      const { activity, options } = this.content()!;
      await AddonModChoiceSync.instance.answer(activity, options, optionIds);
      // Reached only when the answer was taken. After an error the pick remains, and the user can
      // try again without choosing anew.
      this.picked.set(undefined);
    } catch (error) {
      void CoreDomUtils.instance.showErrorModalDefault(error, 'addon.mod_choice.cannotsubmit', true);
    }
    // Also when it was refused: somebody else may have got the last place.
    await this.reload();
    // The loading message stays until the new state is there, so nobody acts on the old one in
    // between.
    await loading.dismiss();
  }
}

/**
 * The site counts in seconds and `userDate` in milliseconds: 1700000000 becomes 1700000000000.
 */
function readable(seconds: number): string {
  return CoreTimeUtils.instance.userDate(seconds * 1000);
}
