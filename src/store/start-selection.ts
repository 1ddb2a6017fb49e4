import { ammoCycle } from '../catalogues/ammunition';
import type {
  AmmoId,
  MapId,
  OperationId,
  PlayMode,
  QualityLevel,
  RoundSkinId,
  SkinId,
  TankClassId,
} from '../catalogues/ids';
import { worldProfile } from '../catalogues/maps';
import { isOperationId } from '../catalogues/operations';
import { qualityIndex } from '../catalogues/quality-levels';
import { RoundSkinTable } from '../catalogues/round-skins';
import { SkinTable } from '../catalogues/skins';
import { TankClassTable } from '../catalogues/tank-classes';
import { buildWorldUrl } from './page-address';
import type { TextStore } from './safe-storage';

/** What the page starts the engine with. The engine keeps it by reference and writes the settings back into it. */
export interface KorvantConfig {
  readonly mode: PlayMode;
  quality: QualityLevel;
  godMode: boolean;
  /** Absent on the globe. */
  readonly operation?: OperationId;
  readonly model: TankClassId;
  skin: SkinId;
  ammo: AmmoId;
  readonly world: MapId;
  roundSkin: RoundSkinId;
  /** Starts with the tutorial. */
  readonly firstMinute: boolean;
}

export interface StartSelection {
  /** A first visit: the address asks for nothing and the tutorial was never finished. */
  fresh: boolean;
  /** As asked for; it may name no mode at all. */
  mode: string;
  world: MapId;
}

export function resolveStartSelection(query: URLSearchParams, store: TextStore): StartSelection {
  const asked = query.has('mode') || query.has('world');
  const stored = store.getItem('tank_world');
  const fresh = !asked && store.getItem('tank_first_minute') !== 'done';
  const world =
    !asked && stored === 'arcade-globe'
      ? stored
      : worldProfile(query.get('world') || (fresh ? 'classic' : stored || 'wide')).id;
  if (world === 'arcade-globe') return { fresh: false, mode: 'sandbox', world };
  return { fresh, mode: query.get('mode') || (fresh ? 'operations' : 'campaign'), world };
}

const playModes: readonly string[] = ['sandbox', 'tasks', 'contracts', 'operations'] satisfies PlayMode[];

/** Address first, store second; an invalid address value means the default, not the stored value. */
function loadoutId<Id extends string>(
  query: URLSearchParams,
  store: TextStore,
  field: 'model' | 'skin' | 'ammo' | 'roundSkin',
  isKnown: (id: string) => boolean,
  fallback: Id,
): Id {
  const id = query.get(field) || store.getItem(`tank_${field}`) || '';
  return isKnown(id) ? (id as Id) : fallback;
}

/** The start configuration, and the address that the page should show for it. */
export function deriveStartConfig(address: URL, store: TextStore): { config: KorvantConfig; address: URL } {
  const query = address.searchParams;
  const { fresh, mode: asked, world } = resolveStartSelection(query, store);
  const mode = playModes.includes(asked) ? (asked as PlayMode) : 'campaign';
  const named = query.get('operation') ?? '';
  const operation = world === 'arcade-globe' ? undefined : isOperationId(named) ? named : 'launch';
  const firstMinute =
    (fresh || query.get('intro') === '1') && mode === 'operations' && operation === 'launch' && world === 'classic';
  const config: KorvantConfig = {
    mode,
    quality: qualityIndex(store.getItem('tank_quality')),
    godMode: store.getItem('tank_god_mode') === '1',
    operation,
    model: loadoutId(query, store, 'model', (id) => Object.hasOwn(TankClassTable, id), 'worker'),
    skin: loadoutId(query, store, 'skin', (id) => Object.hasOwn(SkinTable, id), 'army'),
    ammo: loadoutId(query, store, 'ammo', (id) => ammoCycle.some((ammo) => ammo === id), 'ap'),
    world,
    roundSkin: loadoutId(query, store, 'roundSkin', (id) => Object.hasOwn(RoundSkinTable, id), 'factory'),
    firstMinute,
  };
  return { config, address: shownAddress(address, world, mode, fresh && firstMinute) };
}

/** A reload must start the same way: the globe's address says so, and so does the tutorial's. */
function shownAddress(address: URL, world: MapId, mode: PlayMode, isFirstVisit: boolean): URL {
  if (world === 'arcade-globe') return buildWorldUrl(address, world, { mode });
  return isFirstVisit ? buildWorldUrl(address, 'classic', { mode: 'operations', firstMinute: true }) : address;
}
