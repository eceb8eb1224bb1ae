/**
 * The same record; `changed` is called whenever something in it is assigned, however deep. Scripts of plugins assign
 * plain fields, and screens only follow what they are told of.
 */
export function live<Value extends object>(
  value: Value,
  changed: () => void,
  known = new WeakMap<object, object>(),
): Value {
  const proxy = new Proxy(value, {
    get: (target, key, receiver) => {
      const inner: unknown = Reflect.get(target, key, receiver);
      return isPlain(inner) ? (known.get(inner) ?? live(inner, changed, known)) : inner;
    },
    set: (target, key, inner) => {
      const done = Reflect.set(target, key, inner);
      changed();
      return done;
    },
  });
  known.set(value, proxy);
  return proxy;
}

function isPlain(value: unknown): value is object {
  return (
    typeof value === 'object' &&
    value !== null &&
    (Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype)
  );
}
