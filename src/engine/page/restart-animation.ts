import type { PageId } from '../contracts/page-elements';
import type { PageHost } from '../contracts/page-host';

/** Plays the animation of a class from its beginning, also while it still runs. */
export function restartAnimation(page: PageHost, id: PageId, className: string): void {
  page.className(id, className, false);
  // Reading the size makes the browser notice the change.
  void page.element(id)?.offsetWidth;
  page.className(id, className, true);
}
