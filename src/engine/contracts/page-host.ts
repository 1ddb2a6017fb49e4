/** The page as the engine sees it. Unchanged writes cost nothing, and a page without the element is no error. */
export interface PageHost {
  text(id: string, text: string): void;
  /** Sets or clears the `hidden` attribute. */
  show(id: string, shown: boolean): void;
  style(id: string, property: string, value: string): void;
  attribute(id: string, name: string, value: string | undefined): void;
  className(id: string, name: string, on: boolean): void;
  bodyClass(name: string, on: boolean): void;
  /** The element itself, for canvases, lists and controls; absent where there is no page. */
  element<T extends HTMLElement = HTMLElement>(id: string): T | undefined;
  /** Adds a new element to another one, or to the body when no id is given. */
  append<T extends HTMLElement = HTMLElement>(tag: string, id: string, parentId?: string): T | undefined;
  /** A dialog lies over the game and takes the keys. */
  dialogOpen(): boolean;
  /** Calls back when the control is pressed. */
  onPress(id: string, action: () => void): void;
}
