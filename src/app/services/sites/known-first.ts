import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreApp } from '@/singletons/companions';
import { CoreReadOptions, ReadingStrategy } from './reading-strategy';

/**
 * For screens that show at once what the device knows, and then what is new. Fails only when neither has an answer.
 *
 * @param read Reads from the site as its options say.
 * @param show Called once or twice; not a second time for an equal answer.
 */
export async function readKnownFirst<Answer>(
  read: (options: CoreReadOptions) => Promise<Answer>,
  show: (answer: Answer) => void,
): Promise<void> {
  const known = await ignoreErrors(read({ readingStrategy: ReadingStrategy.OnlyCache }));
  // Screens add to the records that they show.
  const shown = JSON.stringify(known);
  if (known !== undefined) {
    show(known);
    if (!CoreApp.instance.isOnline()) {
      return;
    }
  }
  try {
    const current = await read({});
    if (known === undefined || JSON.stringify(current) !== shown) {
      show(current);
    }
  } catch (error) {
    if (known === undefined) {
      throw error;
    }
  }
}
