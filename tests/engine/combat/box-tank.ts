import { BoxGeometry, Group, Mesh, Object3D } from 'three';
import type { CombatTank } from '../../../src/engine/contracts/tank-hit';

/** A tank of plain boxes that faces +z: hull sides at ±2.25 m, front plate at 3.4 m. */
export function boxTank(model: string): CombatTank & { t: { g: Group } } {
  const g = new Group();
  const hull = new Mesh(new BoxGeometry(4.5, 1.5, 6.8));
  hull.position.y = 1.8;
  const recoil = new Object3D();
  recoil.position.set(0, 3.25, 1.4);
  const muzzleTip = new Object3D();
  muzzleTip.position.z = 5.4;
  g.add(hull, recoil);
  recoil.add(muzzleTip);
  return { alive: true, t: { g, recoil, muzzleTip, model } };
}
