import { type Body, Plane, type Vec3 } from 'cannon-es';
import {
  BoxGeometry,
  BufferGeometry,
  Float32BufferAttribute,
  InstancedMesh,
  LineBasicMaterial,
  LineSegments,
  Matrix4,
  type Object3D,
  Quaternion,
  Vector3,
} from 'three';
import { UP } from '../../../math/axes';
import { lerp } from '../../../math/scalars';
import type { Point3, PointXZ, Triple } from '../../../math/vectors';
import { editShaders } from '../../../models/kit/patch-shader';
import type { RecoveryBoundary } from '../../combat/tank/recovery-host';
import type { HeightAt } from '../../contracts/ground-queries';
import type { BodyKit } from '../../contracts/physics-host';
import { BOX_FACES } from '../../physics/bodies/block-shape';
import { MarkedBody } from '../../physics/bodies/marked-body';
import { structureMaterial } from '../../structures/model/structure-geometry';

interface BoundaryOptions {
  /** Half the map's width and depth, m. */
  half: number;
  halfZ?: number;
  height: HeightAt;
  /** Where a straight railway leaves the map. */
  railX?: number;
  /** The railway is a ring and stays inside. */
  closedRail?: boolean;
}

/** One stretch of the fence: its ends, with the ground and with the level that the fence stands on. */
interface Stretch {
  from: PointXZ;
  to: PointXZ;
  ground: readonly [number, number];
  level: readonly [number, number];
  isPassage: boolean;
}

const INSET = 7; // m from the map's edge
const STRETCH = 5; // m, at most
const PANELS_PER_BODY = 4;
/** Over water the fence stands on this level, m. */
const LOWEST_LEVEL = -0.2;
const TOP = 3.2;
/** How deep the panels reach: nothing digs itself out. */
const DEPTH = 6.4;
const HALF_THICKNESS = 0.8;
const PASSAGE = 10; // m to either side of the rails
const TRAINS = 2;
const BOUNDARY = 16;
const POINT_ACTORS = 4;
const STRANDS = [0.3, 0.85, 1.4, 1.95, 2.5];
/** Up to here a wire is drawn at full strength, m. */
const WIRE_SIGHT = 30;
const PICKETS = [0.25, 0.5, 0.75];
/** Recovery may always stop in time, 11 m from the edge: twice 35 m/s². */
const STOP = 11;
const BRAKING = 70;

const UNIT: Point3 = { x: 1, y: 1, z: 1 };
const UPRIGHT = new Quaternion();
const postSize = new Vector3(0.2, 3.4, 0.2);
const place = new Vector3();
const matrix = new Matrix4();

/** Closes the map: a fence on thick panels that let nothing through but trains. */
export class WorldBoundary implements RecoveryBoundary {
  readonly half: number;
  readonly halfZ: number;
  /** Feet of the posts. */
  readonly records: Point3[];
  readonly bodies: Body[];
  readonly posts: InstancedMesh;
  readonly pointPlanes: Body[];
  readonly net: LineSegments;
  /** Posts drawn at the last look. */
  visible = 0;

  constructor(
    readonly physics: BodyKit & { boundary?: RecoveryBoundary },
    scene: Object3D,
    { half, halfZ = half, height, railX = -92, closedRail = false }: BoundaryOptions,
  ) {
    this.half = half;
    this.halfZ = halfZ;
    const isPassage = (x: number): boolean => !closedRail && Math.abs(x - railX) < PASSAGE;
    const sides = fenceSides(half - INSET, halfZ - INSET, height, isPassage);
    this.bodies = sides.flatMap((side) => raisePanels(physics, side));
    const fenced = sides.flat().filter((stretch) => !stretch.isPassage);
    this.records = fenced.map(({ from, level }) => ({ x: from.x, y: level[0], z: from.z }));
    this.posts = makePosts(this.records.length);
    this.net = makeNet(fenced);
    scene.add(this.posts, this.net);
    this.pointPlanes = holdPointActors(physics, half, halfZ);
    physics.boundary = this;
  }

  /** Draws the posts within the range, m. */
  update({ x, z }: Readonly<PointXZ>, range = 550): void {
    const { posts, records } = this;
    let drawn = 0;
    for (const record of records) {
      if ((record.x - x) ** 2 + (record.z - z) ** 2 >= range * range) continue;
      place.set(record.x, record.y + 1.6, record.z);
      posts.setMatrixAt(drawn++, matrix.compose(place, UPRIGHT, postSize));
    }
    posts.count = drawn;
    posts.instanceMatrix.needsUpdate = true;
    this.visible = drawn;
  }

  /** Caps a velocity towards the edge so that the tank can stop before it; changes the given vector. */
  limitRecovery(position: Vec3, velocity: Vec3): Vec3 {
    velocity.x = limited(velocity.x, position.x, this.half);
    velocity.z = limited(velocity.z, position.z, this.halfZ);
    return velocity;
  }

  state() {
    const { half, halfZ, bodies, records, visible } = this;
    return {
      half,
      halfZ,
      panels: bodies.reduce((sum, { shapes }) => sum + shapes.length, 0),
      bodies: bodies.length,
      posts: records.length,
      visible,
      draws: 2,
      railPassage: 'train group 2, tank blocked',
    };
  }
}

function limited(speed: number, position: number, limit: number): number {
  const side = Math.sign(speed);
  if (side === 0) return speed;
  const room = Math.max(0, limit - STOP - side * position);
  return side * Math.min(Math.abs(speed), Math.sqrt(BRAKING * room));
}

/** North, east, south and west, each cut into equal stretches. */
function fenceSides(
  east: number,
  south: number,
  height: HeightAt,
  isAtRails: (x: number) => boolean,
): readonly Stretch[][] {
  const corners: readonly PointXZ[] = [
    { x: -east, z: -south },
    { x: east, z: -south },
    { x: east, z: south },
    { x: -east, z: south },
  ];
  return corners.map((start, side) => {
    const end = corners[(side + 1) % 4]!;
    const count = Math.ceil(Math.hypot(end.x - start.x, end.z - start.z) / STRETCH);
    const at = (index: number): PointXZ => ({
      x: lerp(start.x, end.x, index / count),
      z: lerp(start.z, end.z, index / count),
    });
    return Array.from({ length: count }, (_, index) => {
      const [from, to] = [at(index), at(index + 1)];
      const ground = [height(from.x, from.z), height(to.x, to.z)] as const;
      return {
        from,
        to,
        ground,
        level: [Math.max(LOWEST_LEVEL, ground[0]), Math.max(LOWEST_LEVEL, ground[1])],
        isPassage: side % 2 === 0 && isAtRails((from.x + to.x) / 2),
      };
    });
  });
}

function raisePanels(physics: BodyKit, side: readonly Stretch[]): Body[] {
  const bodies: Body[] = [];
  for (let first = 0; first < side.length; first += PANELS_PER_BODY) {
    const origin = middleOf(side[first]!);
    const body = physics.compound(origin, UPRIGHT);
    body.cameraObstacle = true;
    for (const stretch of side.slice(first, first + PANELS_PER_BODY)) {
      const { from, to, isPassage } = stretch;
      const turn = new Quaternion().setFromAxisAngle(UP, Math.atan2(from.z - to.z, to.x - from.x));
      const offset = middleOf(stretch).sub(origin);
      const panel = physics.convex(body, UNIT, offset, turn, { vertices: panelCorners(stretch), faces: BOX_FACES });
      if (isPassage) panel.collisionFilterMask = ~TRAINS;
    }
    bodies.push(body);
  }
  return bodies;
}

function middleOf({ from, to, level }: Stretch): Vector3 {
  return new Vector3((from.x + to.x) / 2, (level[0] + level[1]) / 2, (from.z + to.z) / 2);
}

/** Along x, its edges following the ground; in the order of a box's corners. */
function panelCorners({ from, to, ground, level }: Stretch): Triple[] {
  const reach = Math.hypot(to.x - from.x, to.z - from.z) / 2;
  const middle = (level[0] + level[1]) / 2;
  const bottom = ground.map((height) => height - DEPTH - middle) as [number, number];
  const top = level.map((height) => height + TOP - middle) as [number, number];
  return [-HALF_THICKNESS, HALF_THICKNESS].flatMap((z): Triple[] => [
    [-reach, bottom[0], z],
    [reach, bottom[1], z],
    [reach, top[1], z],
    [-reach, top[0], z],
  ]);
}

function makePosts(count: number): InstancedMesh {
  const posts = new InstancedMesh(new BoxGeometry(), structureMaterial(0x75816b), count);
  posts.name = 'mountain-rim-fence-posts';
  posts.frustumCulled = false;
  posts.count = 0;
  return posts;
}

function makeNet(fenced: readonly Stretch[]): LineSegments {
  const points: number[] = [];
  for (const { from, to, level } of fenced) {
    for (const strand of STRANDS) points.push(from.x, level[0] + strand, from.z, to.x, level[1] + strand, to.z);
    for (const share of PICKETS) {
      const [x, z] = [lerp(from.x, to.x, share), lerp(from.z, to.z, share)];
      const foot = lerp(level[0], level[1], share);
      points.push(x, foot + 0.1, z, x, foot + 3.1, z);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new Float32BufferAttribute(points, 3));
  const net = new LineSegments(geometry, wireMaterial());
  net.name = 'mountain-rim-wire-fence';
  return net;
}

/** A line is a pixel wide at any distance: far wires have to fade, or together they draw a black stroke on the sky. */
function wireMaterial(): LineBasicMaterial {
  const material = new LineBasicMaterial({ color: 0x697764, transparent: true, opacity: 0.76 });
  return editShaders(material, 'fence-wire', {
    fragment: [
      {
        after: '#include <color_fragment>',
        put: `diffuseColor.a *= min( 1.0, ${WIRE_SIGHT.toFixed(1)} * gl_FragCoord.w );`,
      },
    ],
  });
}

/** Chickens are points and would slip between the panels: they meet four endless planes inside the fence. */
function holdPointActors({ world }: BodyKit, half: number, halfZ: number): Body[] {
  const inset = INSET + HALF_THICKNESS;
  const walls: readonly [x: number, z: number, yaw: number][] = [
    [half - inset, 0, -Math.PI / 2],
    [inset - half, 0, Math.PI / 2],
    [0, halfZ - inset, Math.PI],
    [0, inset - halfZ, 0],
  ];
  return walls.map(([x, z, yaw]) => {
    const body = new MarkedBody({ mass: 0, collisionFilterGroup: BOUNDARY, collisionFilterMask: POINT_ACTORS });
    // A plane looks along +z.
    body.addShape(new Plane());
    body.position.set(x, 0, z);
    body.quaternion.setFromEuler(0, yaw, 0);
    body.cameraObstacle = false;
    body.blastTransmission = 1;
    world.addBody(body);
    return body;
  });
}
