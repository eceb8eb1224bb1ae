import { ignoreErrors } from '@/services/utils/utils/promises';

/**
 * For a change that is made at once, and isn't kept on the device. When its answer gets lost, or an earlier try has made
 * it, the site is asked: the user must neither hear of a failure that was none, nor of a success that didn't happen.
 *
 * @param findAnswer Reads past the cache. Gives what the change would have given; undefined when it wasn't made.
 */
export async function findLostAnswer<Answer>(
  change: Promise<Answer>,
  findAnswer: () => Promise<Answer | undefined>,
): Promise<Answer> {
  try {
    return await change;
  } catch (error) {
    const answer = await ignoreErrors(findAnswer());
    if (answer === undefined) {
      throw error;
    }
    return answer;
  }
}

/**
 * The same for a change that gives nothing: whatever is switched, accepted, blocked or deleted by a tap. What was done
 * already is done. Where it isn't, let the screen show what `isMade` has found: the site may have gone on.
 */
export async function makeSure(change: Promise<unknown>, isMade: () => Promise<boolean>): Promise<void> {
  await findLostAnswer(
    change.then(() => true),
    async () => (await isMade()) || undefined,
  );
}
