import type { AddedElementId, PageId } from './page-elements';

/**
 * The page as the engine sees it. Unchanged writes cost nothing, and a page without the element is no error. A world
 * that adds elements of its own names their ids in `Added`, so that a misspelt id does not compile.
 */
export interface PageHost<Added extends string = never> {
  text(id: PageId | Added, text: string): void;
  /** Sets or clears the `hidden` attribute. */
  show(id: PageId | Added, shown: boolean): void;
  style(id: PageId | Added, property: string, value: string): void;
  attribute(id: PageId | Added, name: string, value: string | undefined): void;
  className(id: PageId | Added, name: string, on: boolean): void;
  bodyClass(name: string, on: boolean): void;
  /** The element itself, for canvases, lists and controls; absent where there is no page. */
  element<T extends HTMLElement = HTMLElement>(id: PageId | Added): T | undefined;
  /** Adds a new element to another one, or to the body when no id is given. */
  append<T extends HTMLElement = HTMLElement>(
    tag: string,
    id: AddedElementId | Added,
    parentId?: PageId | Added,
  ): T | undefined;
  /**
   * Puts a world's own style sheet into the page's head, once. `load` is a dynamic import of the sheet with "?inline":
   * where there is no page it is never called, so the world still loads in plain Node.
   */
  addStyles(id: Added, load: () => Promise<{ default: string }>): Promise<void>;
  /**
   * The free place nearest to the wanted one, where a mark of the picture covers no panel. The edges of the picture are
   * -1 and 1, and up is positive.
   */
  clearPlace(id: PageId | Added, wanted: { x: number; y: number }): { x: number; y: number };
  /** A dialog lies over the game and takes the keys. */
  dialogOpen(): boolean;
  /** Calls back when the control is pressed. */
  onPress(id: PageId | Added, action: () => void): void;
}
