import { Scene } from 'three';
import { addRunningGear, type GearPlan, node, part } from './running-gear.ts';
import type { Sculptor } from './sculptor.ts';

export interface TankPlan {
  /** Axes as in the rig: metres, the front at +z, the ground at y = 0. */
  hull: Sculptor;
  /** About the turret's ring, which stands at (0, 2.55, -0.3). */
  turret: Sculptor;
  /** About the trunnions; the muzzle is at z = 5.4. */
  gun: Sculptor;
  gear: GearPlan;
  /** Half the width of hull and turret, where patterns turn down the sides. */
  hullHalfWidth: number;
  turretHalfWidth: number;
}

/** The node tree of a tank's model file: the game finds, aims and breaks the tank by these names. */
export function tankScene({ hull, turret, gun, gear, hullHalfWidth, turretHalfWidth }: TankPlan): Scene {
  const root = node('TankRoot', [0, 0, 0]);
  const turretNode = node('Turret', [0, 2.55, -0.3]);
  const pivot = node('GunPivot', [0, 0.7, 1.7]);
  const recoil = node('Recoil', [0, 0, 0]);
  root.add(part('TankRoot_Hull', hull.geometry(hullHalfWidth), [0, 0, 0]), turretNode);
  turretNode.add(part('Turret_TurretMesh', turret.geometry(turretHalfWidth), [0, 0, 0]), pivot);
  pivot.add(recoil);
  recoil.add(part('Recoil_GunMesh', gun.geometry(0.3), [0, 0, 0]), node('MuzzleTip', [0, 0, 5.4]));
  addRunningGear(root, gear);
  root.userData = { detail_parts: hull.parts + turret.parts + gun.parts };
  const scene = new Scene();
  scene.add(root);
  return scene;
}
