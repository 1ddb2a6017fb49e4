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
