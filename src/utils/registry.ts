/** An instance is told its tag. */
type Constructor<T> = new (tag: string) => T;

const instances = new Map<unknown, Map<string, unknown>>();

/** The program's one instance of a class (one for each tag), made when it is first asked for. */
export function shared<T extends object>(type: Constructor<T>, tag = ''): T {
  return findShared(type, tag) ?? registerShared(type, new type(tag), tag);
}

export function findShared<T extends object>(type: Constructor<T>, tag = ''): T | undefined {
  return instances.get(type)?.get(tag) as T | undefined;
}

export function registerShared<T extends object>(type: Constructor<T>, instance: T, tag = ''): T {
  const tagged = instances.get(type) ?? new Map<string, unknown>();
  tagged.set(tag, instance);
  instances.set(type, tagged);
  return instance;
}

/** Forgets every instance, at the end of the program and between tests, and ends those that can be ended. */
export function clearShared(): void {
  const all = [...instances.values()].flatMap((tagged) => [...tagged.values()]);
  instances.clear();
  for (const instance of all) {
    try {
      (instance as { dispose?: () => void }).dispose?.();
    } catch {
      // One that cannot end must not keep the others alive.
    }
  }
}
