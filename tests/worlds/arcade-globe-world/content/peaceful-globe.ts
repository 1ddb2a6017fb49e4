import { Quaternion, type Vector3 } from 'three';
import { attitudeOf } from '../../../../src/math/attitude';
import { copyPoint } from '../../../../src/math/vectors';
import { SourceGlobeContent } from '../../../../src/worlds/arcade-globe-world/content/source-globe-content';
import type { GlobeGame } from '../../../play/games/globe-game';

/** Stands the tank on the ground under a point. */
export function putTankOn({ physics: { tank }, surface }: GlobeGame['world'], point: Vector3): void {
  const up = surface.upAt(point);
  const { x, y, z, w } = attitudeOf(up, surface.frameAt(point).forward, new Quaternion());
  copyPoint(surface.surfacePoint(up, 2), tank.position);
  tank.quaternion.set(x, y, z, w);
  tank.velocity.setZero();
  tank.angularVelocity.setZero();
  tank.aabbNeedsUpdate = true;
}

/** The real globe without waves or guards. */
export function inPeace(globe: GlobeGame) {
  const { content } = globe.world;
  if (!(content instanceof SourceGlobeContent)) throw new Error('The globe is bare');
  content.waves.enemyMode = false;
  for (const group of content.guardGroups) group.spawned = true;
  return { ...globe, content, putTank: (point: Vector3) => putTankOn(globe.world, point) };
}
