/** ms; a hidden page paints nothing. */
const LONGEST = 250;

/** Resolves when what the page has just changed is on the screen, where a long task can no longer hold it back. */
export function painted(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, LONGEST);
  });
}
