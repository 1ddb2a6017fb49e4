/** For lists that are filled again in every step: a length of 0 would hand their memory to the collector each time. */
export function emptyList(list: unknown[]): void {
  while (list.length > 0) list.pop();
}

/** Adds to a ring of the latest entries: beyond `limit` the oldest go. Returns the entry. */
export function pushBounded<T>(list: T[], entry: T, limit: number): T {
  list.push(entry);
  while (list.length > limit) list.shift();
  return entry;
}

/** Filters a list in place, in its order. */
export function keepIf<T>(list: T[], isKept: (entry: T) => boolean): void {
  let kept = 0;
  for (let index = 0; index < list.length; index++) if (isKept(list[index]!)) list[kept++] = list[index]!;
  while (list.length > kept) list.pop();
}

/** The entry that measures least, and of equals the first; undefined where none measures less than `below`. */
export function leastOf<T>(entries: Iterable<T>, measure: (entry: T) => number, below = Infinity): T | undefined {
  let found: T | undefined;
  let least = below;
  for (const entry of entries) {
    const measured = measure(entry);
    if (measured >= least) continue;
    least = measured;
    found = entry;
  }
  return found;
}
