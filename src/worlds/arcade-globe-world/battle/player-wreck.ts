/*
 * Ends the player's tank once and keeps what happened as a record. The first call stores the
 * record, sets off the explosion, throws the turret and fills in the pieces and the mass left.
 * Later calls do none of this again and get a marked copy. The smoke of each step depends on the
 * same record, so it begins only after the tank has been destroyed.
 */
import { Mesh, Vector3 } from 'three';
import type { DebrisItem } from '../../../engine/contracts/debris';
import { DebrisRelease, throwTurret, WRECK_BLAST } from '../../../engine/library';
import { GameplayRandom } from '../../../math/random-streams';
import { type Triple, toTriple } from '../../../math/vectors';
import type { TankOnSphere } from '../../planet-trajectory';
import type { GlobeCombat, GlobeHost } from '../world/collaborators';

interface WreckRecord {
  /** The tank was a wreck already. */
  duplicate: boolean;
  /** Pieces thrown, and those of them with a body. */
  count: number;
  physical: number;
  wreckBodyId: number;
  /** kg */
  normalMassBefore: number;
  /**
   * Equals the mass before until the turret has been thrown, then is read from the physics again.
   */
  normalMassAfter: number;
  explosion: { position: Triple; radius: number; damage: number; power: number };
  parts: ReturnType<typeof describePiece>[];
}

interface PlayerWreckParts extends Pick<GlobeHost, 'ctx' | 'scene' | 'physics'> {
  tank: Pick<TankOnSphere, 'frame'>;
  combat: Pick<GlobeCombat, 'explode' | 'fragmentPool' | 'smoke'>;
}

/** m */
const SMOKE = { rise: 2.6, size: 2.6 };

const above = new Vector3();

/** The end of the player's tank: the turret flies off along the local up, and the hull stays as a smoking chassis. */
export class PlayerWreck {
  record: WreckRecord | null = null;

  constructor(private readonly parts: PlayerWreckParts) {}

  destroyGlobeVehicle(): WreckRecord {
    // The copy alone is marked, so the stored record keeps `duplicate` false. A call that comes
    // out of the explosion itself gets a copy with no pieces, and that copy isn't filled in later.
    if (this.record) return { ...this.record, duplicate: true };
    const { ctx, scene, physics, tank, combat } = this.parts;
    const { rise, radius, damage, power } = WRECK_BLAST;
    const { up, quaternion: frame } = tank.frame();
    const centre = ctx.player.pos.clone().addScaledVector(up, rise);
    // Stored first: the explosion may lead here again.
    const record: WreckRecord = {
      duplicate: false,
      count: 0,
      physical: 0,
      wreckBodyId: physics.tank.id,
      normalMassBefore: physics.normalTankMass,
      normalMassAfter: physics.normalTankMass,
      explosion: { position: toTriple(centre), radius, damage, power },
      parts: [],
    };
    this.record = record;
    combat.explode(centre, radius, damage, power);

    // Milliseconds of physics time are added to the seed: seed 7 at 12.5 s gives 12507. The throw
    // so depends on the world and the moment, not on a global random source.
    const random = new GameplayRandom(ctx.seed + Math.round(1000 * physics.elapsed));
    const { detachDebris: detach } = new DebrisRelease({
      scene,
      pool: combat.fragmentPool,
      random,
      cloneTankPaint: (paint) => ctx.supplies.tankPaint.cloneFleetMaterial(paint),
    });
    const pieces = throwTurret(ctx.player.t, { mass: ctx.spec.mass, physics, random, detach, frame });
    // The record is already stored, so it is filled in place; `this.record` shows these values
    // too.
    record.parts = pieces.map(describePiece);
    record.count = pieces.length;
    record.physical = pieces.filter(({ body }) => body).length;
    record.normalMassAfter = physics.normalTankMass;
    return record;
  }

  /** In each step. */
  smoulder(): void {
    if (!this.record) return;
    const { ctx, physics, combat } = this.parts;
    const { pos } = ctx.player;
    // The up vector is stretched to 2.6 and the tank's position added to it, which leaves the
    // position itself unchanged.
    combat.smoke(physics.upAt(pos, above).multiplyScalar(SMOKE.rise).add(pos), SMOKE.size);
  }
}

function describePiece({ m, body, v, av, policy }: DebrisItem) {
  // A mass noted on the mesh goes before the policy's, even when it is 0.
  const mass: number = m.userData.debrisMass ?? policy.mass;
  return {
    name: m.name,
    uuid: m.uuid,
    geometry: m instanceof Mesh ? String(m.geometry.uuid) : null,
    mass,
    bodyId: body?.id ?? null,
    position: toTriple(m.position),
    velocity: toTriple(v),
    angular: toTriple(av),
  };
}
