export const globeSiteNames: Readonly<Record<string, string>> = {
  'town-main': 'ДЕРЕВНЯ',
  'town-south': 'ЮЖНАЯ ДЕРЕВНЯ',
  'hangar-site': 'АНГАР',
  farm: 'КУРЯТНИК',
  'harbor-sea': 'ПОРТ',
  'southern-sea': 'ЮЖНОЕ МОРЕ',
  spaceport: 'КОСМОДРОМ',
  yard: 'ФИЗИЧЕСКИЙ ДВОР',
  volcano: 'ВУЛКАН',
  airfield: 'АЭРОДРОМ',
  demolition: 'НЕФТЕБАЗА',
};

/** What the player reads of a place. Villages have no names of their own. */
export function siteName({ id, name }: { readonly id: string; readonly name?: string }): string {
  return globeSiteNames[id] ?? name ?? (id.startsWith('source-village-') ? 'ДЕРЕВНЯ' : id);
}
