import { Vector3 } from 'three';
import { roundSpec } from '../../../catalogues/round-spec';
import { ballisticElevation } from '../../../math/ballistics';
import { angleDifference, clamp } from '../../../math/scalars';
import type { Triple } from '../../../math/vectors';
import { aimTurret } from '../../../models/tanks/aim-turret';
import { combatFactors } from '../../combat/damage/tank-combat';
import type { EngineHost } from '../../contracts/engine-host';
import type { RunFlags } from '../../contracts/run-state';
import type { FlatGame } from '../start/flat-game';

type Used = 'player' | 'loadout' | 'settings' | 'view' | 'layers' | 'slots' | 'shotOrbit';

interface PlayerAimParts extends Pick<FlatGame, Used> {
  host: Pick<EngineHost, 'now' | 'send'>;
  run: RunFlags;
  replaying(): boolean;
}

const LOWEST = -0.45; // rad
const HIGHEST = 0.78; // rad
/** Radians of turret for each pixel of the mouse. */
const GAIN = 0.0022;
const OPTICS_GAIN = 0.0007;

const turret = new Vector3();
const muzzle = new Vector3();
const factors = { drive: 1, turn: 1, turret: 1, reload: 1 };

/** Points the gun: by the player's hand, or at a place so that the round comes down there. */
export class PlayerAim {
  constructor(private readonly parts: PlayerAimParts) {}

  /** The mouse or a finger moved, in pixels. */
  aim(dx: number, dy: number): void {
    const { run, layers, view, shotOrbit, replaying } = this.parts;
    if (run.paused || !run.started || replaying()) return;
    const world = layers.spherical;
    if (world?.atlas.active) {
      world.atlas.drag(dx, dy);
      world.updateAtlasHud();
    } else if (view.following) {
      (layers.current?.shotCamera ?? shotOrbit).drag(dx, dy);
    } else {
      this.turnGun(dx, dy);
    }
  }

  private turnGun(dx: number, dy: number): void {
    const { host, player, settings, view, layers, slots } = this.parts;
    if (slots.carrier) slots.carrier.userAimed = true;
    view.aimWindowEnd = host.now() + 1600;
    const gain = (view.optics ? OPTICS_GAIN : GAIN) * (settings.sens / 100) * combatFactors(player, factors).turret;
    player.ty -= dx * gain;
    player.elev = clamp(player.elev - 0.55 * dy * gain, LOWEST, HIGHEST);
    layers.spherical?.aimChanged();
    layers.spherical?.aimGun();
    view.aimDirty = true;
  }

  /** False when the point is out of reach; the gun then stays as far as it got. */
  aimTurretAt([x, y, z]: Triple, ammo = this.parts.loadout.ammo, power = this.parts.player.power): boolean {
    const { player, loadout, view } = this.parts;
    const rig = player.t;
    this.setPower(power);
    const { velocity } = roundSpec(ammo, loadout.model, player.power, loadout.skin);
    rig.g.updateWorldMatrix(true, true);
    rig.turret.getWorldPosition(turret);
    player.ty = Math.atan2(x - turret.x, z - turret.z) - player.yaw;
    // The muzzle moves while the gun turns, so the angles are approached; close to the tank it moves most.
    const isNear = Math.hypot(x - turret.x, y - turret.y, z - turret.z) < 24;
    const share = isNear ? 0.18 : 0.35;
    for (let round = isNear ? 48 : 28; round > 0; round--) {
      aimTurret(rig, player.yaw + player.ty, player.elev);
      rig.g.updateWorldMatrix(true, true);
      rig.muzzleTip.getWorldPosition(muzzle);
      const dx = x - muzzle.x;
      const dz = z - muzzle.z;
      const elevation = ballisticElevation(Math.hypot(dx, dz), y - muzzle.y, velocity);
      if (elevation === undefined) return false;
      player.ty += angleDifference(Math.atan2(dx, dz) - player.yaw, player.ty) * share;
      player.elev += (clamp(elevation, LOWEST, HIGHEST) - player.elev) * share;
    }
    aimTurret(rig, player.yaw + player.ty, player.elev);
    view.aimDirty = true;
    return true;
  }

  /** Sets the shot's charge, 0.25 to 1, and returns it. */
  setPower(value: number): number {
    const { host, player, view, replaying } = this.parts;
    if (Number.isFinite(value) && !replaying()) {
      player.power = clamp(Math.round(1000 * value) / 1000, 0.25, 1);
      view.aimDirty = true;
      host.send('korvant:power', player.power);
    }
    return player.power;
  }

  /** The unit vector along the barrel, in the world. */
  muzzleDirection(out: Vector3): Vector3 {
    return this.parts.player.t.pivot.getWorldDirection(out);
  }

  /** How far rounds may stray, rad. */
  spread(): number {
    const { player, loadout, view } = this.parts;
    return (0.0015 + 0.0065 * (1 - player.settle)) * (view.optics ? 0.5 : 1) * loadout.spec.spread;
  }
}
