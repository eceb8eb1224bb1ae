/** Small operations on records. */
export class CoreObject {
  /** Deletes the fields without a value, in place; fields that hold null stay. */
  static removeUndefined<T extends object>(object: T): T {
    for (const key of Object.keys(object) as (keyof T)[]) {
      if (object[key] === undefined) {
        delete object[key];
      }
    }
    return object;
  }
}
