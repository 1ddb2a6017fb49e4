import type { MapId, OperationId, PlayMode } from '../catalogues/ids';
import { buildWorldUrl, cellOrbitUrl } from '../store/page-address';
import type { PageShell } from './page-shell';

const LARGEST_MAP_CODE = 2 ** 32 - 1;

/** A new map code: 0 means "from the clock" in an address, so it is never one. */
export function newMapSeed(): number {
  return crypto.getRandomValues(new Uint32Array(1))[0] || 1;
}

/** Every other map, mode, operation or map code is another address: the page starts afresh there. */
export class MapNavigation {
  constructor(
    private readonly shell: Pick<PageShell, 'config' | 'store' | 'getGame' | 'notify' | 'address' | 'navigate'>,
  ) {}

  goToWorld(world: MapId): void {
    const next = this.worldAddress(world);
    this.shell.store.setItem('tank_world', world);
    this.shell.navigate(next);
  }

  openCellOrbit(): void {
    const next = cellOrbitUrl(this.shell.address());
    this.shell.store.setItem('tank_world', 'wide');
    this.shell.navigate(next);
  }

  openDescent(): void {
    const next = this.operationAddress('descent');
    next.searchParams.set('world', 'wide');
    this.shell.navigate(next);
  }

  /** The operation after a finished one, on a new map. */
  openNextOperation(operation: string): void {
    const next = this.operationAddress(operation);
    next.searchParams.set('seed', String(newMapSeed()));
    this.shell.navigate(next);
  }

  chooseOperation(operation: string): void {
    const next = this.shell.address();
    next.searchParams.set('operation', operation);
    this.shell.navigate(next);
  }

  applyMapSeed(code: string | number, mode: PlayMode = this.shell.config.mode): void {
    const seed = /^\d{1,10}$/.test(String(code)) ? Number(code) : 0;
    if (seed < 1 || seed > LARGEST_MAP_CODE) {
      this.shell.notify('Код карты — число от 1 до 4294967295');
      return;
    }
    const next = this.worldAddress(this.shell.config.world, mode);
    next.searchParams.set('seed', String(seed));
    this.shell.navigate(next);
  }

  /** The running game's map code, or a new one while there is none. */
  currentSeed(): number {
    return this.shell.getGame()?.state().seed || newMapSeed();
  }

  worldAddress(world: MapId, mode: PlayMode = this.shell.config.mode): URL {
    return buildWorldUrl(this.shell.address(), world, { mode, firstMinute: this.shell.config.firstMinute });
  }

  private operationAddress(operation: OperationId | string): URL {
    const next = this.shell.address();
    next.searchParams.set('mode', 'operations');
    next.searchParams.set('operation', operation);
    next.searchParams.delete('intro');
    return next;
  }
}
