import type { Body } from 'cannon-es';
import { Vector3 } from 'three';
import { type RoundSpec, roundSpec } from '../../../catalogues/round-spec';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import type { SphericalWorldContext } from '../../../engine/contracts/world-context';
import { pointVelocity, RECOIL_WAY } from '../../../engine/library';
import { pointBarrel } from '../../../models/tanks/aim-turret';
import { emptyFrame } from '../ground/frames';
import type { TankOnSphere } from './tank-on-sphere';

interface PlanetGunParts {
  ctx: Pick<SphericalWorldContext, 'player' | 'ammo' | 'model' | 'skin'>;
  physics: { readonly tank: Body };
  tank: Pick<TankOnSphere, 'modelFrame'>;
  /** The muzzle's velocity while something else carries the tank; nothing while it drives. */
  carrierVelocity?(origin: Vector3, out: Vector3): Vector3 | undefined;
}

const frame = emptyFrame();

/** The player's gun, aimed against the local horizon. It works on the model: in a frame, on the drawn tank. */
export class PlanetGun {
  private readonly loaded: ShotLaunch;
  private loadedPower: number;

  constructor(private readonly parts: PlanetGunParts) {
    this.loaded = {
      round: this.round(false),
      direction: new Vector3(),
      origin: new Vector3(),
      velocity: new Vector3(),
    };
    this.loadedPower = parts.ctx.player.power;
  }

  /** Poses turret, barrel and recoil; returns the unit aim. */
  aimGun(out = new Vector3()): Vector3 {
    this.pose(out);
    this.parts.ctx.player.t.g.updateWorldMatrix(true, true);
    return out;
  }

  /** A shot as it would leave the muzzle now; the caller may keep it. */
  launch(heavy = false): ShotLaunch {
    const round = this.round(heavy);
    return this.measure({ round, direction: new Vector3(), origin: new Vector3(), velocity: new Vector3() });
  }

  /** The same of the primary round, for those who ask in every step: one record, overwritten by the next call. */
  peek(): Readonly<ShotLaunch> {
    const { ctx } = this.parts;
    if (this.loaded.round.id !== ctx.ammo() || this.loadedPower !== ctx.player.power) {
      this.loaded.round = this.round(false);
      this.loadedPower = ctx.player.power;
    }
    return this.measure(this.loaded);
  }

  private round(heavy: boolean): RoundSpec {
    const { ctx } = this.parts;
    return roundSpec(heavy ? 'he' : ctx.ammo(), ctx.model, ctx.player.power, ctx.skin);
  }

  private pose(out: Vector3): void {
    const { t: rig, ty, elev, rec, alive } = this.parts.ctx.player;
    const { up, forward } = this.parts.tank.modelFrame(frame);
    out.copy(forward).applyAxisAngle(up, ty).multiplyScalar(Math.cos(elev)).addScaledVector(up, Math.sin(elev));
    // A wreck's turret is debris.
    if (!alive) return;
    pointBarrel(rig, out);
    rig.recoil.position.z = -RECOIL_WAY * rec;
  }

  private measure(launch: ShotLaunch): ShotLaunch {
    const { ctx, physics, carrierVelocity } = this.parts;
    const { round, direction, origin, velocity } = launch;
    this.pose(direction);
    const { muzzleTip } = ctx.player.t;
    muzzleTip.updateWorldMatrix(true, false);
    origin.setFromMatrixPosition(muzzleTip.matrixWorld);
    velocity.copy(carrierVelocity?.(origin, velocity) ?? pointVelocity(physics.tank, origin, velocity));
    velocity.addScaledVector(direction, round.velocity);
    return launch;
  }
}
