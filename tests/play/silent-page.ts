/** The part of a page that stays silent in every stand-in: no elements, no dialogs, all room free. */
export abstract class SilentPage {
  element<T extends HTMLElement>(_id?: string): T | undefined {
    return undefined;
  }

  async addStyles(_id?: string): Promise<void> {}

  clearPlace(_id: string, wanted: { x: number; y: number }): { x: number; y: number } {
    return wanted;
  }

  dialogOpen(): boolean {
    return false;
  }
}
