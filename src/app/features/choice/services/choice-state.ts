import { CoreTimeUtils } from '@/singletons/companions';
import { AddonModChoiceRecord, AddonModChoiceShowResults } from './choice-records';

/** What the user can do with a choice now. */
export interface AddonModChoiceState {
  choiceNotOpenYet: boolean;
  choiceClosed: boolean;
  /** Give an answer, or another one. */
  canEdit: boolean;
  /** Withdraw the answer. */
  canDelete: boolean;
}

/** @param hasAnswered Also when the answer still waits on the device. */
export function stateOf(
  { timeopen, timeclose, allowupdate }: AddonModChoiceRecord,
  hasAnswered: boolean,
): AddonModChoiceState {
  const now = CoreTimeUtils.instance.timestamp();
  const choiceNotOpenYet = timeopen > now;
  const choiceClosed = timeclose > 0 && timeclose <= now;
  const isOpen = !choiceNotOpenYet && !choiceClosed;
  return {
    choiceNotOpenYet,
    choiceClosed,
    canEdit: isOpen && (allowupdate || !hasAnswered),
    canDelete: isOpen && allowupdate && hasAnswered,
  };
}

/** The key of a text that says who will see the answer, and when. */
export function publishInfoOf({ showresults, publish }: AddonModChoiceRecord): string {
  const when = {
    [AddonModChoiceShowResults.Never]: 'never',
    [AddonModChoiceShowResults.AfterAnswering]: 'after',
    [AddonModChoiceShowResults.AfterClosing]: 'close',
    [AddonModChoiceShowResults.Always]: 'always',
  }[showresults];
  return `addon.mod_choice.publishinfo${when === 'never' ? '' : publish ? 'full' : 'anon'}${when}`;
}
