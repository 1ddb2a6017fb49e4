import { Vector3 } from 'three';
import { levelled, turned } from '../../../../math/attitude';
import { FORWARD, UP } from '../../../../math/axes';
import { toTriple } from '../../../../math/vectors';
import { meshBoundsInFrame, soleVertices } from '../model-vertices';
import type { InfectedRaider } from './infected-raider';

/** Vertices up to this far above the lowest one are the sole, m. */
const SOLE = 0.004;

/** For inspection: how a raider stands on the ground. Gaps in m. */
export function supportState({ t, g, measures, chassis, gun, manager }: InfectedRaider) {
  const { physics } = manager.world;
  const { soleLocalY, solePoints } = measures;
  const soles = soleVertices(t, soleLocalY + SOLE);
  const belts = t.trackBelts.map(({ belt }, side) => {
    const gaps = soles[side]!.map((vertex) => physics.groundDistance(vertex));
    const { min, max } = meshBoundsInFrame(g, [belt]);
    const localBounds = { min: toTriple(min), max: toTriple(max) };
    return { minGap: Math.min(...gaps), maxSoleGap: Math.max(...gaps), vertices: gaps.length, localBounds };
  });
  const up = physics.normalTerrain(chassis.walker.n);
  const nose = levelled(gun.muzzle.clone().sub(t.turret.getWorldPosition(new Vector3())), up).normalize();
  return {
    belts,
    soleLocalY,
    soleSamples: solePoints.length,
    nose: toTriple(nose),
    noseDotForward: nose.dot(turned(FORWARD, g.quaternion, new Vector3())),
    terrainAlignment: up.dot(turned(UP, g.quaternion, new Vector3())),
    bodyShapes: chassis.body.shapes.length,
    bodyInWorld: chassis.inWorld,
  };
}
