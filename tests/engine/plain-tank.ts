import { Group, Mesh } from 'three';
import type { TankRig } from '../../src/models/tanks/tank-rig';

/** A tank without any looks, 1.8 m under its turret and with a gun of 5 m. */
export function plainTank(model = 'worker', skin = 'army'): TankRig {
  const g = new Group();
  const turret = new Group();
  const pivot = new Group();
  const recoil = new Group();
  const muzzleTip = new Group();
  const wheels = Array.from({ length: 10 }, () => new Mesh());
  const belt = () => ({
    belt: new Mesh(),
    links: Array.from({ length: 8 }, () => new Mesh()),
    batch: {} as never,
    atRest: [],
  });
  turret.position.y = 1.8;
  muzzleTip.position.z = 5;
  g.add(turret, ...wheels);
  turret.add(pivot);
  pivot.add(recoil);
  recoil.add(muzzleTip);
  return {
    g,
    turret,
    pivot,
    recoil,
    muzzleTip,
    barrel: new Mesh(),
    muzzle: new Mesh(),
    wheels,
    contact: new Mesh(),
    trackBelts: [belt(), belt()],
    model,
    skin,
    detailBoxes: 0,
    fragmentMeshes: () => [],
    syncTracks() {},
    materializeTracks() {},
    dispose() {},
  };
}
