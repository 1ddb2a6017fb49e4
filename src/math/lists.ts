/** For lists that are filled again in every step: a length of 0 would hand their memory to the collector each time. */
export function emptyList(list: unknown[]): void {
  while (list.length > 0) list.pop();
}
