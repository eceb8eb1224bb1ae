/** Small list operations that the language itself lacks. None changes the list it is given. */
export class CoreArray {
  static contains<T>(array: readonly T[], item: T): boolean {
    return array.indexOf(item) !== -1;
  }

  /** One level deep; elements that are not lists stay as they are. */
  static flatten<T>(array: readonly (T | readonly T[])[]): T[] {
    return ([] as T[]).concat(...array);
  }

  /** A copy without the first element identical to the item. */
  static withoutItem<T>(array: readonly T[], item: T): T[] {
    const index = array.indexOf(item);
    return index === -1 ? [...array] : array.toSpliced(index, 1);
  }
}
