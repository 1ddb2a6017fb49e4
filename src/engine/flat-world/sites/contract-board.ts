import { type Point3, toTriple } from '../../../math/vectors';

/** What the demolition bureau reads of a thing that can be taken apart. */
export interface ContractTarget {
  readonly alive: boolean;
  readonly pos: Point3;
  readonly kind: string;
  readonly name?: string;
  readonly contractName?: string;
  readonly parts?: ReadonlyMap<number, { readonly tag?: string }>;
  /** Parts that counted when the contract was made. */
  contractInitial?: number;
  readonly phase?: string | number;
  readonly falling?: boolean;
  /** Id of the part without which it is worth nothing. */
  readonly core?: number;

  /** Each of one kind only. */
  readonly flock?: { readonly released: boolean };
  readonly sinking?: boolean;
  readonly lids?: readonly number[];
  readonly cableway?: { readonly broken: boolean };
  /** s */
  readonly flightAge?: number;
  readonly group?: { readonly spawned: boolean; readonly enemies: readonly { readonly alive: boolean }[] };
  readonly trees?: readonly { readonly alive: boolean; readonly falling?: boolean }[];
}

export interface ContractItem {
  /** Its place in the list. */
  readonly id: number;
  readonly entity: ContractTarget;
  readonly title: string;
  /** For good. */
  done: boolean;
}

/** Nobody pays for these, and nobody minds when they stay. */
const CONTRACT_DECOR_TAGS: ReadonlySet<string | undefined> = new Set([
  'foundation',
  'parking',
  'mark',
  'window',
  'warning',
  'rail',
  'fin',
  'pipe',
  'gutter',
  'band',
  'floor',
  'light',
]);

const TITLES: Readonly<Record<string, string>> = {
  icebreaker: 'АТОМНЫЙ ЛЕДОКОЛ',
  cruiser: 'ЗЕНИТНЫЙ КРЕЙСЕР',
  house: 'ДОМ',
  silo: 'ЯДЕРНАЯ РАКЕТА В ШАХТЕ',
  'silo-hatch': 'ЛЮК ШАХТЫ',
  'big-radar': 'БОЛЬШАЯ ТАРЕЛКА',
  'cable-station': 'СТАНЦИЯ ФУНИКУЛЁРА',
  gondola: 'КАБИНА ФУНИКУЛЁРА',
  hangar: 'АНГАР',
  airport: 'ДИСПЕТЧЕРСКАЯ',
  traffic: 'ТЕХНИКА',
  train: 'ВАГОН',
  rocket: 'РАКЕТА КОСМОДРОМА',
  launchpad: 'СТАРТОВАЯ БАШНЯ',
  fuel: 'ТОПЛИВНЫЙ БАК',
  airdefense: 'ПВО',
  generator: 'ГЕНЕРАТОР',
  miniport: 'МИНИ-КОСМОДРОМ',
  plane: 'САМОЛЁТ',
  helicopter: 'ВЕРТОЛЁТ',
  ufo: 'НЛО',
  forest: 'ЛЕСОПОВАЛ',
};

const REWARD = 180;
/** This share of its counted parts may stay standing. */
const LEFTOVER = 0.25;
/** A small rocket that has flown this long never comes back, s. */
const GONE_TO_SPACE = 28;

const hasLost = ({ parts }: ContractTarget, part: number | undefined): boolean =>
  part === undefined || !parts?.has(part);

const isCoreGone = (target: ContractTarget): boolean => hasLost(target, target.core);

/** Kinds that are done in a way of their own; of all others most parts must go. */
const RULES: Readonly<Record<string, (target: ContractTarget) => boolean>> = {
  coop: ({ flock }) => flock?.released === true,
  airship: (ship) => isCoreGone(ship) || ship.phase === 'falling',
  defenders: ({ group }) =>
    group?.spawned === true && group.enemies.length > 0 && group.enemies.every(({ alive }) => !alive),
  forest: ({ trees = [] }) => trees.every(({ alive, falling }) => !alive || falling),
  icebreaker: ({ sinking }) => sinking === true,
  cruiser: ({ sinking }) => sinking === true,
  silo: isCoreGone,
  'silo-hatch': (hatch) => (hatch.lids ?? []).every((lid) => hasLost(hatch, lid)),
  gondola: (cabin) => isCoreGone(cabin) || cabin.cableway?.broken === true,
  rocket: (rocket) => isCoreGone(rocket) || rocket.phase === 'wreck' || rocket.phase === 'falling',
  pocketrocket: (rocket) =>
    (rocket.phase === 'launch' && (rocket.flightAge ?? 0) > GONE_TO_SPACE) || isTakenApart(rocket),
};

function countParts({ parts }: ContractTarget): number {
  let count = 0;
  for (const { tag } of parts?.values() ?? []) if (!CONTRACT_DECOR_TAGS.has(tag)) count++;
  return count;
}

function isTakenApart(target: ContractTarget): boolean {
  return countParts(target) <= LEFTOVER * (target.contractInitial ?? 0);
}

export function contractDone(target: ContractTarget): boolean {
  if (!target.alive) return true;
  const rule = RULES[target.kind];
  if (rule) return rule(target);
  return target.parts ? isTakenApart(target) : target.falling === true;
}

/** How the bureau pays and tells of it. */
export interface ContractOffice {
  reward(points: number, text: string): void;
  announce(text: string): void;
}

/** Lists what the demolition bureau wants to see in pieces, and pays for each thing once. */
export class ContractBoard {
  readonly items: ContractItem[] = [];
  /** Id of the chosen item. */
  selected = 0;
  done = 0;
  /** How many parts each item's structure had at the last look. */
  private readonly partsSeen: number[] = [];

  constructor(
    targets: Iterable<ContractTarget>,
    private readonly office: ContractOffice,
  ) {
    for (const target of targets) this.add(target);
  }

  get total(): number {
    return this.items.length;
  }

  add(entity: ContractTarget, title = titleOf(entity)): void {
    if (entity.parts) entity.contractInitial = countParts(entity);
    this.items.push({ id: this.items.length, entity, title, done: false });
  }

  /** Once a step. */
  update(): void {
    for (const item of this.items) {
      if (item.done || this.isUntouched(item) || !contractDone(item.entity)) continue;
      item.done = true;
      this.done++;
      this.office.reward(REWARD, `КОНТРАКТ: ${item.title}`);
      this.office.announce('КОНТРАКТ ВЫПОЛНЕН');
    }
  }

  /** Chooses the next open item; with none left the choice stays. */
  next(): ContractItem | undefined {
    const { items, selected } = this;
    for (let step = 1; step <= items.length; step++) {
      const item = items[(selected + step) % items.length]!;
      if (item.done) continue;
      this.selected = item.id;
      break;
    }
    return items[this.selected];
  }

  state() {
    const { total, done, selected } = this;
    const items = this.items.map(({ id, title, done, entity }) => ({
      id,
      title,
      kind: entity.kind,
      done,
      position: toTriple(entity.pos),
    }));
    return { total, done, selected, items };
  }

  /** Counting parts takes long, so a structure is looked at again only when it has lost some. */
  private isUntouched({ id, entity }: ContractItem): boolean {
    const { alive, parts, kind } = entity;
    if (!alive || !parts || kind in RULES) return false;
    if (this.partsSeen[id] === parts.size) return true;
    this.partsSeen[id] = parts.size;
    return false;
  }
}

function titleOf({ contractName, kind, name }: ContractTarget): string {
  return contractName ?? TITLES[kind] ?? name ?? 'ОБЪЕКТ';
}
