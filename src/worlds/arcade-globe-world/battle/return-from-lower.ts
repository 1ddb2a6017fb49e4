import { Vector3 } from 'three';
import type { HelicopterCarrier } from '../../../engine/contracts/sub-world';
import { Airlift } from '../../../engine/library';
import { copyPoint } from '../../../math/vectors';
import type { GlobeHost } from '../world/collaborators';
import type { BattleContent } from './battle-content';
import type { WorldCombatCallbacks } from './combat-callbacks';

type CanOccupy = WorldCombatCallbacks['canOccupy'];

/** Round the summit, m. */
const LANDING_RINGS = [70, 90, 115];
const BEARINGS = 24;
/** The cosine of the steepest slope that will do. */
const LEVEL_ENOUGH = 0.8;
/** The tank is let go so far above the ground, m. */
const DROP = 0.12;

const heart = new Vector3();

/** Dry, level and free ground near the volcano; else the start. */
export function findLanding({ surface }: Pick<GlobeHost, 'surface'>, canOccupy: CanOccupy): Vector3 {
  const summit = surface.site('volcano');
  for (const ring of LANDING_RINGS) {
    for (let turn = 0; turn < BEARINGS; turn++) {
      const bearing = (2 * Math.PI * turn) / BEARINGS;
      const point = summit.point(ring * Math.sin(bearing), ring * Math.cos(bearing));
      const isLevel = surface.normalAt(point).dot(surface.upAt(point)) > LEVEL_ENOUGH;
      if (isLevel && !surface.waterAt(point).liquid && canOccupy(point, null)) return point;
    }
  }
  return surface.site('town-main').point();
}

export function putTankDown(
  { surface, physics, syncTank }: Pick<GlobeHost, 'surface' | 'physics' | 'syncTank'>,
  point: Vector3,
): void {
  const { tank, rootOffset } = physics;
  const { up, quaternion } = surface.frameAt(point);
  copyPoint(point.clone().addScaledVector(up, rootOffset + DROP), tank.position);
  tank.quaternion.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w);
  tank.velocity.setZero();
  tank.angularVelocity.setZero();
  tank.updateInertiaWorld(true);
  tank.aabbNeedsUpdate = true;
  tank.wakeUp();
  syncTank();
}

/** The helicopter that has brought the tank up flies it from the gate to the volcano. */
export function carryTank(
  host: GlobeHost,
  content: BattleContent,
  canOccupy: CanOccupy,
  carrier: HelicopterCarrier,
): Airlift {
  const { ctx, scene, physics, player, surface } = host;
  const summit = surface.site('volcano').point();
  return new Airlift(
    {
      scene,
      physics,
      player,
      surface,
      summit,
      gate: content.systems.gate?.center ?? player.pos.clone(),
      touch: ctx.touchMode,
      paused: ctx.paused,
      keys: ctx.keys,
      input: ctx.drive,
      message: ctx.message,
      landing: () => findLanding(host, canOccupy),
      trackAim() {
        const boss = content.apocalypse?.boss;
        if (boss?.alive) host.keepGunOn(boss.heart.getWorldPosition(heart));
      },
    },
    carrier,
    ctx.airliftPanel,
  );
}
