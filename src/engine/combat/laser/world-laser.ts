import { type Object3D, Vector3 } from 'three';
import { copyPoint, type Triple } from '../../../math/vectors';
import type { ContactHit, DirectContact, GameEntity } from '../../contracts/game-entity';
import type { HeightAt } from '../../contracts/ground-queries';
import type { BlastAmmo } from '../../contracts/structure-context';
import type { LaserControl, ShotLaunch } from '../../contracts/sub-world';
import { laserContact } from './laser-contact';
import type { LaserWorld } from './laser-trace';
import { type LaserOptions, type LaserPulse, NuclearLaser } from './nuclear-laser';

/** A world on a height field whose tank carries the laser. */
interface LaserHost extends Pick<LaserWorld, 'scene' | 'player' | 'event'> {
  scene: Object3D;
  ctx: {
    laserLaunch?(): ShotLaunch;
    launch?(heavy?: boolean): ShotLaunch;
    /** Counts for the run's statistics. */
    shot?(): void;
    paused?(): boolean;
    quality?(): number;
  };
  readonly active?: boolean;
  readonly clock?: number;
  height: HeightAt;
  targets(): readonly GameEntity[];
  explode?(
    point: Vector3,
    radius: number,
    damage: number,
    target: ContactHit['hit'] | undefined,
    ammo: BlastAmmo & { damage: number; radius: number },
    contact: DirectContact,
  ): void;
  shotCamera?: { stop(): void };
}

/** The contact is looked up again a little beyond the end of the beam, m. */
const BEYOND = 0.02;
const BEAM_COLOUR = 0xff3430;

const from = new Vector3();
const to = new Vector3();

/** What a pulse has struck, by the world as it is now. */
export function struckBy(pulse: LaserPulse, { height, targets }: Pick<LaserHost, 'height' | 'targets'>) {
  const direction = new Vector3().fromArray(pulse.direction);
  const end = new Vector3().fromArray(pulse.position);
  to.copy(end).addScaledVector(direction, BEYOND);
  const contact = laserContact(copyPoint(pulse.origin as Triple, from), to, { height, entities: targets() });
  return { contact, direction, end };
}

/** The laser of a world on a height field; without a way of its own the pulse ends in the world's explosion. */
export function createWorldLaser(
  host: LaserHost,
  { onPulse, maxRange = 900, blastRadius = 42 }: Pick<LaserOptions, 'onPulse' | 'maxRange' | 'blastRadius'> = {},
): NuclearLaser {
  const { ctx } = host;
  const world: LaserWorld = {
    scene: host.scene,
    ctx,
    player: host.player,
    get active() {
      return host.active;
    },
    get clock() {
      return host.clock;
    },
    launch: () => ctx.laserLaunch?.() ?? ctx.launch?.(false),
    laserContact: (a, b) => laserContact(a, b, { height: host.height, entities: host.targets() }),
    event: (record) => host.event?.(record),
  };
  return new NuclearLaser(world, { maxRange, blastRadius, onPulse: onPulse ?? ((pulse) => blowUp(host, pulse)) });
}

function blowUp(host: LaserHost, pulse: LaserPulse): void {
  const { contact, direction, end } = struckBy(pulse, host);
  const { id, radius, damage } = pulse;
  host.shotCamera?.stop();
  host.ctx.shot?.();
  const ammo = { id: 'nuclear-laser', damage, radius, color: BEAM_COLOUR, crater: 1.6 };
  const hit = { ...contact, source: 'direct', ammo: { id: 'nuclear-laser' }, direction, hitId: id };
  host.explode?.(end, radius, damage, contact?.hit, ammo, hit);
}

/** One weapon follows the player through all worlds: what it has still to cool comes along. */
export function transferLaserState(from: LaserControl | undefined, to: LaserControl): LaserControl {
  if (!from || from === to) return to;
  from.cancel('world-transfer');
  to.cancel('world-transfer');
  to.cooldown = from.cooldown;
  to.pulses = from.pulses;
  to.time = from.time;
  to.phase = to.cooldown > 0 ? 'cooldown' : 'idle';
  return to;
}
