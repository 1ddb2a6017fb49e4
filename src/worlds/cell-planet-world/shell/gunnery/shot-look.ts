import { type Object3D, Sprite, SpriteMaterial, Vector3 } from 'three';
import { type Point3, type Triple, toTriple } from '../../../../math/vectors';
import { poseRoundModel, type RoundModel } from '../../../../models/rounds/round-model';
import { createPathLine, setPathLine } from '../../../planet-trajectory';
import { paintMark } from '../view/mark-texture';
import type { PlanetShot } from './planet-shots';

/** How this frame is taken. */
interface ShotScene {
  eye: Vector3;
  /** World time, and how far the frame is behind it, s. */
  clock: number;
  lag: number;
  showsArcs: boolean;
  isFromOrbit: boolean;
  isFollowing: boolean;
}

const MODEL_SCALE = 1.4;
const TRAIL_POINTS = { orbit: 1000, other: 24 };
const TRAIL_OPACITY = { orbit: 0.65, other: 0.28 };
/** A shot is shown so long after its launch, and after its end, s. */
const RECENT = { flying: 4, ended: 0.8 };
/** Least size in m, and size as a share of the distance. A round dot needs more than a square to be seen. */
const MARKER = { least: 0.22, perMetre: 0.0028, dot: 4 };

const MARKER_MATERIAL = new SpriteMaterial({ color: 0xffe3a1, map: paintMark(), depthWrite: false });

const place = new Vector3();

export function createShotMarker(): Sprite {
  return new Sprite(MARKER_MATERIAL);
}

/** What is seen of one shell: itself, its trail, and a dot that marks it from afar. */
export class ShotLook {
  readonly trail = createPathLine(0xe4d49c, TRAIL_POINTS.orbit);
  readonly marker = createShotMarker();
  readonly points: Triple[] = [];

  constructor(
    scene: Object3D,
    readonly mesh: RoundModel,
  ) {
    mesh.scale.multiplyScalar(MODEL_SCALE);
    scene.add(mesh, this.trail, this.marker);
  }

  extendTrail(point: Readonly<Point3>, isOrbit: boolean): void {
    const { points } = this;
    points.push(toTriple(point));
    points.splice(0, points.length - (isOrbit ? TRAIL_POINTS.orbit : TRAIL_POINTS.other));
    setPathLine(this.trail, points);
  }

  present({ round, initial, resolvedAt }: PlanetShot, view: Readonly<ShotScene>): void {
    const { mesh, trail, marker } = this;
    const { alive, age } = round;
    const isOrbit = initial === 'orbit';
    const isRecent = alive ? age < RECENT.flying : view.clock - (resolvedAt ?? view.clock) < RECENT.ended;
    const isNoted = view.isFromOrbit || isRecent || (isOrbit && alive);
    trail.visible = view.showsArcs && isNoted;
    trail.material.opacity = isOrbit ? TRAIL_OPACITY.orbit : TRAIL_OPACITY.other;
    mesh.visible = alive;
    marker.visible = alive && isNoted && !view.isFollowing;
    if (!alive) return;
    const lag = Math.min(view.lag, age);
    poseRoundModel(mesh, place.copy(round.p).addScaledVector(round.v, -lag), round.v, age - lag);
    marker.position.copy(place);
    marker.scale.setScalar(Math.max(MARKER.least, MARKER.dot * MARKER.perMetre * place.distanceTo(view.eye)));
  }

  dispose(): void {
    for (const node of [this.mesh, this.trail, this.marker]) node.removeFromParent();
    this.trail.geometry.dispose();
    this.trail.material.dispose();
  }
}
