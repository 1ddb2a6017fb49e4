import { Color, InstancedMesh, Matrix4, type Object3D, SphereGeometry, Vector3 } from 'three';
import { levelled } from '../../../../math/attitude';
import { toTriple } from '../../../../math/vectors';
import { placeInstance } from '../../../../models/kit/place-instance';
import { CELL_PALETTE, listOf, TissueMaterial } from '../../../cell-creatures';
import type { PlanetTerrain, TangentBasis } from '../../../planet-trajectory';
import { directionAt } from '../arcs';
import type { BarePlanet } from '../bare-planet';
import { sineHash } from './sine-hash';
import type { TissueWaves } from './tissue-waves';

/** An ellipse in the coordinates of a district or an organelle, m. */
export interface FlowLane {
  readonly id: string;
  readonly frame: TangentBasis;
  readonly x: number;
  readonly z: number;
  readonly rx: number;
  readonly rz: number;
  readonly color: number;
}

export interface FlowVesicle {
  readonly lane: FlowLane;
  /** The ground under the lane, once round. */
  readonly path: readonly Vector3[];
  /** Laps, and laps per second. */
  readonly phase: number;
  readonly speed: number;
  /** m */
  readonly size: number;
  readonly altitude: number;
  readonly seed: number;
}

/** By quality level. */
const PER_LANE = [10, 16, 22] as const;
const ORGANELLE_COLOURS = [CELL_PALETTE.amber, CELL_PALETTE.water, CELL_PALETTE.rose];
const SHAPE = new Vector3(0.78, 0.63, 1.3);
const CORE = new Vector3().setScalar(0.34);
const PEARL = new Color(CELL_PALETTE.pearl);
/** Round a lane, about half a metre apart. */
const PATH_POINTS = 512;

const here = new Vector3();
const ahead = new Vector3();
const up = new Vector3();
const side = new Vector3();
const scale = new Vector3();
const matrix = new Matrix4();
const colour = new Color();

function lanesOf({ locations, organellePlan }: BarePlanet): FlowLane[] {
  const arrival = locations.locations
    .filter(({ id }) => id === 'quiet-origin')
    .map((frame) => ({ id: 'arrival-current', frame, x: -22, z: 35, rx: 48, rz: 29, color: CELL_PALETTE.water }));
  const roundOrganelles = organellePlan.slice(0, ORGANELLE_COLOURS.length).map((frame, index) => {
    const reach = { rx: frame.width / 2 + 14, rz: frame.length / 2 + 13 };
    return { id: `current-${frame.id}`, frame, x: 0, z: 0, ...reach, color: ORGANELLE_COLOURS[index]! };
  });
  return [...arrival, ...roundOrganelles];
}

/** The planet's ground never changes, so it is asked once and not for every bubble in every step. */
function pathOf({ frame, x, z, rx, rz }: FlowLane, terrain: PlanetTerrain): Vector3[] {
  return listOf(PATH_POINTS, (index) => {
    const angle = (2 * Math.PI * index) / PATH_POINTS;
    return terrain.surfacePoint(
      directionAt(frame, x + rx * Math.cos(angle), z + rz * Math.sin(angle), terrain.radius, up),
    );
  });
}

/** Small bubbles that drift round their lanes over the ground, and swell when a wave passes. */
export class VesicleStream {
  readonly items: readonly FlowVesicle[];
  readonly shell: InstancedMesh<SphereGeometry, TissueMaterial>;
  readonly core: InstancedMesh<SphereGeometry, TissueMaterial>;
  private readonly paintedPulses: number[] = [];

  constructor(
    private readonly world: BarePlanet,
    private readonly waves: TissueWaves,
    parent: Object3D,
  ) {
    const count = PER_LANE[world.ctx.quality()];
    this.items = lanesOf(world).flatMap((lane, laneIndex) => {
      const path = pathOf(lane, world.terrain);
      return listOf(count, (index) => {
        const seed = sineHash(index + 1, laneIndex + 15, world.ctx.seed);
        const lap = 2 * Math.PI * Math.sqrt((lane.rx ** 2 + lane.rz ** 2) / 2);
        const phase = index / count + 0.014 * (seed - 0.5);
        const speed = (5.5 + 2.2 * seed) / lap;
        return { lane, path, phase, speed, size: 0.42 + 0.34 * seed, altitude: 1.2 + 0.9 * seed, seed };
      });
    });
    const ball = new SphereGeometry(1, 12, 8);
    const clear = { transparent: true, opacity: 0.35, depthWrite: false, envMapIntensity: 0.15 };
    const skin = new TissueMaterial({ ...clear, roughness: 0.28 });
    const contents = new TissueMaterial({ roughness: 0.35, emissive: 0x203a28, emissiveIntensity: 0.35 });
    this.shell = new InstancedMesh(ball, skin, this.items.length);
    this.core = new InstancedMesh(ball, contents, this.items.length);
    this.shell.name = 'surface-vesicle-flow';
    this.core.name = 'surface-vesicle-contents';
    this.shell.renderOrder = 10;
    this.shell.frustumCulled = this.core.frustumCulled = false;
    parent.add(this.shell, this.core);
    this.poseFlow();
  }

  poseFlow(): void {
    const { items, shell, core } = this;
    for (let index = 0; index < items.length; index++) {
      const item = items[index]!;
      this.locate(item);
      const pulse = this.waves.pulseAt(here);
      scale.copy(SHAPE).multiplyScalar(item.size * (1 + 0.09 * pulse));
      matrix.makeBasis(side.crossVectors(up, ahead), up, ahead).scale(scale).setPosition(here);
      placeInstance(shell, index, matrix);
      placeInstance(core, index, matrix.scale(CORE));
      // Between two waves every bubble keeps its colour.
      if (pulse !== this.paintedPulses[index]) this.paint(index, pulse);
    }
  }

  /** A few of them, as plain data. */
  flowSamples() {
    return this.items.flatMap((item, index) => {
      if (index >= 6 && index % 16 !== 0) return [];
      const altitude = this.locate(item);
      const id = `${item.lane.id}-${index}`;
      return { id, position: toTriple(here), normal: toTriple(up), altitude, direction: toTriple(ahead) };
    });
  }

  dispose(): void {
    for (const owned of [this.shell.geometry, this.shell.material, this.core.material]) owned.dispose();
  }

  private paint(index: number, pulse: number): void {
    const { shell, core } = this;
    this.paintedPulses[index] = pulse;
    shell.setColorAt(index, colour.setHex(this.items[index]!.lane.color).multiplyScalar(1 + 0.5 * pulse));
    core.setColorAt(index, colour.lerp(PEARL, 0.5));
    shell.instanceColor!.needsUpdate = core.instanceColor!.needsUpdate = true;
  }

  /** Fills `here`, `up` and `ahead`, and gives the height over the ground. */
  private locate({ path, phase, speed, altitude, seed }: FlowVesicle): number {
    const { time } = this.waves;
    const along = PATH_POINTS * (1 + phase + time * speed);
    const passed = Math.floor(along);
    const from = path[passed % PATH_POINTS]!;
    const to = path[(passed + 1) % PATH_POINTS]!;
    const height = altitude + 0.22 * Math.sin(0.58 * time + 2 * Math.PI * seed);
    // A bubble leans with the planet, not with the slope under it.
    this.world.terrain.upAt(here.lerpVectors(from, to, along - passed), up);
    here.addScaledVector(up, height);
    levelled(ahead.subVectors(to, from), up).normalize();
    return height;
  }
}
