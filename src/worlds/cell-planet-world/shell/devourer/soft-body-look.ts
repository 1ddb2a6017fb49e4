/*
 * Builds and moves the soft body as it slides between two ground sites. Each `pose` first places
 * the body's own site, then turns it, and only then takes the frame from which the root's attitude
 * and the lobes' places follow. The home and centre sites are only read. Several scratch vectors
 * are shared by the whole module, so a value in them lasts only until the next step that writes
 * it.
 */
import { Group, type Mesh, type Object3D, SphereGeometry, Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { levelled, signedAngle } from '../../../../math/attitude';
import { clamp } from '../../../../math/scalars';
import { addMesh, letRoundsPass, listOf } from '../../../cell-creatures';
import { emptyFrame } from '../../../planet-trajectory';
import { levelHeading } from '../../surface/arcs';
import { devourerTissue, GRAINS, LAYERS, SHELL_VEINS } from './devourer-tissue';
import { GroundSite } from './ground-site';

const LOBES = 8;
/** Of the unit sphere: what lies lower would be under the ground. */
const SHELL_HEM = -0.46;
const COLOURS = { shell: 0x8f6fb8, lobes: 0x9a78c2, nucleus: 0xf0608c };

/** rad/s. Its nucleus lies 15 m off its middle, and is a target: a sudden turn would make that jump. */
const TURN_RATE = 1.1;

const way = new Vector3();
const heading = new Vector3();

/**
 * Keeps the triangles whose three corners lie above the hem on average. Only the index shrinks, on
 * a clone, because the lobes and the nucleus still need the whole sphere. The geometry must be
 * indexed.
 */
function withoutBottom(sphere: SphereGeometry): SphereGeometry {
  const positions = sphere.getAttribute('position');
  const corners = [...sphere.getIndex()!.array];
  const triangles = listOf(corners.length / 3, (index) => corners.slice(3 * index, 3 * index + 3));
  const heightOf = (triangle: number[]) => triangle.reduce((sum, corner) => sum + positions.getY(corner), 0) / 3;
  return sphere.clone().setIndex(triangles.filter((triangle) => heightOf(triangle) > SHELL_HEM).flat());
}

/** The devourer's body: a clear dome on a skirt of lobes. Shells pass through all of it but the nucleus. */
export class SoftBodyLook {
  readonly root = new Group();
  /** The shell and the lobes. */
  readonly tissue = new Group();
  readonly shell: Mesh;
  readonly frame = emptyFrame();
  private readonly nucleus: Mesh;
  private readonly lobes: readonly Mesh[];
  private readonly site: GroundSite;

  constructor(
    parent: Object3D,
    terrain: SphericalSurface,
    private readonly home: GroundSite,
    private readonly centre: GroundSite,
  ) {
    const { root, tissue } = this;
    const sphere = new SphereGeometry(1, 28, 18);
    const lobe = devourerTissue(COLOURS.lobes, 0.28, GRAINS);
    const nucleus = Object.assign(devourerTissue(COLOURS.nucleus, 0.36, GRAINS), { innerGlow: 0.6 });
    this.site = new GroundSite(terrain).moveTo(home.normal, home.forward);
    this.shell = addMesh(tissue, withoutBottom(sphere), devourerTissue(COLOURS.shell, 0.105, SHELL_VEINS), [0, 6, 0]);
    this.lobes = listOf(LOBES, () => Object.assign(addMesh(tissue, sphere, lobe), { renderOrder: LAYERS.lobes }));
    this.nucleus = addMesh(root, sphere, nucleus, [-13, 10.5, 7], [4.2, 4.8, 4]);
    this.shell.renderOrder = LAYERS.shell;
    this.nucleus.renderOrder = LAYERS.nucleus;
    for (const mesh of [this.shell, ...this.lobes]) letRoundsPass(mesh);
    parent.add(root.add(tissue));
  }

  /** `slide` is 0 at home and 1 over the centre. */
  pose(time: number, slide: number, dt: number): void {
    // The blend of two unit vectors is shorter than 1, but `moveTo` normalizes it. Passing the
    // site's own heading levels the old one at the new place, ready for `turn`.
    const { root, site, frame, home, centre } = this;
    site.moveTo(way.lerpVectors(home.normal, centre.normal, slide), site.forward);
    this.turn(slide, dt);
    root.position.copy(site.position);
    root.quaternion.copy(site.frameAt(site.position, site.forward, frame).quaternion);

    const breath = 0.018 * Math.sin(0.72 * time);
    // Width and depth breathe against each other: at a breath of 0.018 the half-width grows from
    // 32 to about 32.6 while the half-depth shrinks from 30 to about 29.7.
    this.shell.scale.set(32 * (1 + breath), 14, 30 * (1 - 0.6 * breath));
    this.nucleus.rotation.set(0.09 * Math.sin(0.37 * time), 0.12 * Math.sin(0.29 * time), 0.1 * Math.sin(0.41 * time));
    for (let index = 0; index < LOBES; index++) this.poseLobe(index, time);
    root.updateMatrixWorld(true);
  }

  /** On its way it goes head first; at rest it faces as the trap does. */
  private turn(slide: number, dt: number): void {
    const { site, centre } = this;
    // Close to the centre the remaining way is too short to give a steady direction, so the trap's
    // own heading takes over.
    const isUnderWay =
      levelled(way.subVectors(centre.position, site.position), site.normal).length() > 1 && slide < 0.99;
    const angle = signedAngle(
      site.forward,
      levelHeading(isUnderWay ? way : centre.forward, site.normal, way),
      site.normal,
    );
    // The turn is limited by the step: at dt 0.05 it is at most 0.055 rad. The heading is copied
    // first because `face` writes into `site.forward`.
    site.face(heading.copy(site.forward).applyAxisAngle(site.normal, clamp(angle, -TURN_RATE * dt, TURN_RATE * dt)));
  }

  /** A ripple runs round the skirt. */
  private poseLobe(index: number, time: number): void {
    const { site, frame } = this;
    const { position, scale, rotation } = this.lobes[index]!;
    const angle = (2 * Math.PI * index) / LOBES;
    // The swell runs from 0.4 to 1, so the half-height runs from 3.72 to 4.2; each lobe lags 0.7
    // rad behind the one before it.
    const swell = 0.7 + 0.3 * Math.sin(0.85 * time - 0.7 * index);
    const height = 3.4 + 0.8 * swell;
    site.point(Math.sin(angle) * (24 + 2 * swell), Math.cos(angle) * (22 + 2 * swell), 0, way).sub(site.position);
    // The offset is in world axes, while the lobes live in the turned root, hence the projection
    // on the frame's axes. Each lobe's underside stays 0.35 m below its ground point, whatever its
    // height.
    position.set(way.dot(frame.right), way.dot(frame.up) + height - 0.35, way.dot(frame.forward));
    scale.set(8.6, height, 10.7);
    rotation.y = -angle;
  }
}
