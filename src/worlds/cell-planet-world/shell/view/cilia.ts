/*
 * Grows an instanced carpet of hairs on the part of a planet round a moving focus. The sphere is
 * split into fixed plots, and those near the focus each borrow one of a limited number of slots, a
 * stretch of 90 instances in a single mesh. Call update for each picture: it feeds the shader's
 * uniforms, and only after enough movement or a change of reach does it free far slots and fill
 * them again. The shader sways the hairs, shrinks them towards the edge of the reach and flattens
 * them near the tank.
 */
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  type Object3D,
  Quaternion,
  Vector3,
  Vector4,
} from 'three';
import type { QualityLevel } from '../../../../catalogues/ids';
import { patchShader } from '../../../../engine/library';
import { attitudeOf, fromLevel } from '../../../../math/attitude';
import { lcgRandom } from '../../../../math/random-streams';
import { smoothBetween } from '../../../../math/scalars';
import { sendRange } from '../../../../models/kit/send-first';
import type { PlanetTopography } from '../../../planet-trajectory';
import { fibonacciDirection } from '../../surface/arcs';

/** Ground for each plot in m², and how far its tufts stray from its middle in m. */
const PLOT = { area: 100, reach: 7 };
/** By quality level: how far it grows round the point in view, m. */
const REACH = [30, 46, 60] as const;
const TUFTS = 90;
/** The plots are looked over again after this way, m. */
const STRIDE = 3;
/**
 * Room for the widest reach with 15% to spare: 1.15 · π · 67² / 100 is 162.2, so 163 slots, or
 * 14,670 instances.
 */
const SLOTS = Math.ceil((1.15 * Math.PI * (REACH[2] + PLOT.reach) ** 2) / PLOT.area);
const SEED = 90_001;

/**
 * The w of ciliaFocus is the reach: hairs shrink from 0.7 of it and are gone at its end.
 */
const DECLARATIONS = /* glsl */ `
attribute float bead;
uniform vec4 ciliaFocus;
uniform vec3 ciliaTank;
uniform float ciliaTime;`;

/** A tuft that is taller than wide carries beads of light, amber or pink. */
const SWAY = /* glsl */ `
vec3 foot = instanceMatrix[3].xyz;
float blooms = step(1.2 * length(instanceMatrix[0].xyz), length(instanceMatrix[1].xyz));
float wave = sin(1.7 * ciliaTime + dot(foot, vec3(0.23, 0.19, 0.27)));
transformed *= 1.0 - bead * (1.0 - blooms);
transformed += 0.22 * position.y * position.y * wave * normalize(vec3(0.6, 0.5, 0.6) * mat3(instanceMatrix) + 1e-6);
transformed *= 1.0 - smoothstep(0.7 * ciliaFocus.w, ciliaFocus.w, distance(foot, ciliaFocus.xyz));
transformed.y *= 0.15 + 0.85 * smoothstep(3.0, 5.0, distance(foot, ciliaTank));
vColor.rgb *= mix(vec3(0.85, 0.95, 0.95), vec3(1.9, 1.85, 1.5), position.y);
vColor.rgb = mix(vColor.rgb, mix(vec3(1.3, 1.1, 0.55), vec3(1.25, 0.75, 0.95), step(0.0, sin(0.21 * foot.x + 0.17 * foot.z))), bead);`;

/**
 * Scratch objects shared by all calls, so nothing may keep a reference to them.
 */
const direction = new Vector3();
const offset = new Vector3();
const place = new Vector3();
const size = new Vector3();
const turn = new Quaternion();
const pose = new Matrix4();
const colour = new Color();

/** Five soft hairs from one foot, 1 high, and a bead over two of them. All normals point up, like the ground's. */
function tuftForm(): BufferGeometry {
  const points: number[] = [];
  const beads: number[] = [];
  for (let hair = 0; hair < 5; hair++) {
    // Each hair turns 2.4 rad on from the last, so that the five spread round the foot without
    // covering each other.
    const [sin, cos] = [Math.sin(2.4 * hair), Math.cos(2.4 * hair)];
    const tall = 1 - 0.11 * hair;
    const add = (bead: number, ...corners: [out: number, aside: number, up: number][]): void => {
      for (const [out, aside, up] of corners) points.push(sin * out + cos * aside, up, cos * out - sin * aside);
      beads.push(...corners.map(() => bead));
    };
    const tip = 0.3 + 0.07 * hair;
    add(0, [0.1, 0, 0], [0.2, 0.085, 0.55 * tall], [0.2, -0.085, 0.55 * tall]);
    add(0, [0.2, -0.085, 0.55 * tall], [0.2, 0.085, 0.55 * tall], [tip, 0, tall]);
    if (hair > 1) continue;
    add(1, [tip, -0.13, tall], [tip + 0.13, 0, tall + 0.07], [tip, 0.13, tall]);
    add(1, [tip, -0.13, tall], [tip, 0.13, tall], [tip - 0.13, 0, tall - 0.07]);
  }
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array(points), 3))
    .setAttribute('normal', new BufferAttribute(new Float32Array(points.map((_, at) => Number(at % 3 === 1))), 3))
    .setAttribute('bead', new BufferAttribute(new Float32Array(beads), 1));
}

/** The planet's grass: swaying hairs round the point in view, in one draw. Nothing of it can be hit. */
export class Cilia {
  readonly mesh: InstancedMesh;
  /** Unit directions, evenly over the sphere. */
  private readonly plots: Vector3[];
  /** The plot that each stretch of the instances holds; −1 for none. */
  private readonly slots = new Int32Array(SLOTS).fill(-1);
  /**
   * Focus and reach of the last growth. The w starts at 0, which is no reach, so the first update
   * always grows.
   */
  private readonly grownAt = new Vector4();
  private readonly uniforms = {
    ciliaFocus: { value: new Vector4() },
    ciliaTank: { value: new Vector3() },
    ciliaTime: { value: 0 },
  };

  constructor(
    scene: Object3D,
    private readonly radius: number,
    private readonly topography: Pick<PlanetTopography, 'height' | 'color'>,
    private readonly isBuiltOn: (point: Vector3) => boolean,
  ) {
    const count = Math.round((4 * Math.PI * radius ** 2) / PLOT.area);
    this.plots = Array.from({ length: count }, (_, index) => fibonacciDirection(index, count));
    const material = new MeshLambertMaterial({ side: DoubleSide });
    material.onBeforeCompile = (shader) => {
      Object.assign(shader.uniforms, this.uniforms);
      shader.vertexShader = patchShader(
        shader.vertexShader,
        { before: 'void main()', put: DECLARATIONS },
        { after: '#include <begin_vertex>', put: SWAY },
      );
      // With DoubleSide, three.js flips the normal on back faces; this sets it back, so both sides
      // of a hair catch the same light.
      const fromBothSides = { after: '#include <normal_fragment_begin>', put: 'normal = normalize(vNormal);' };
      shader.fragmentShader = patchShader(shader.fragmentShader, fromBothSides);
    };
    this.mesh = new InstancedMesh(tuftForm(), material, SLOTS * TUFTS);
    // Creates instanceColor at once: the shader patch needs vColor, and grow() writes into that
    // buffer.
    this.mesh.setColorAt(0, colour);
    Object.assign(this.mesh, { name: 'cell-planet-cilia', count: 0, receiveShadow: true, frustumCulled: false });
    this.mesh.userData.visualOnly = true;
    scene.add(this.mesh);
  }

  /** Once a picture; `time` in s. */
  update(focus: Vector3, tank: Vector3, time: number, quality: QualityLevel): void {
    const { uniforms, grownAt } = this;
    const reach = REACH[quality];
    uniforms.ciliaFocus.value.set(focus.x, focus.y, focus.z, reach);
    uniforms.ciliaTank.value.copy(tank);
    uniforms.ciliaTime.value = time;
    // The uniforms above are set before this return, so the fade follows the focus smoothly while
    // plots change only in strides.
    if (grownAt.w === reach && focus.distanceTo(place.copy(grownAt)) < STRIDE) return;
    grownAt.copy(uniforms.ciliaFocus.value);
    this.growRound(focus.clone().normalize(), reach);
  }

  private growRound(up: Vector3, reach: number): void {
    const { plots, slots } = this;
    // Plots are compared by cosine, so a greater dot product is nearer. At radius 100 and reach
    // 60, 67 m of arc is 0.67 rad, which gives 0.78.
    const least = Math.cos((reach + PLOT.reach) / this.radius);
    // Far slots must be freed first, or the new plots would find no room. An empty slot reads
    // plots[-1], gets −1 and stays empty.
    for (let slot = 0; slot < SLOTS; slot++) if ((plots[slots[slot]!]?.dot(up) ?? -1) < least) slots[slot] = -1;
    for (let plot = 0; plot < plots.length; plot++) {
      const slot = plots[plot]!.dot(up) >= least && !slots.includes(plot) ? slots.indexOf(-1) : -1;
      if (slot >= 0) this.grow(slot, plot);
    }
    // Draws up to the last slot in use; freed ones between are drawn too, but their hairs stand
    // beyond the reach and the shader shrinks them away.
    this.mesh.count = TUFTS * (slots.findLastIndex((plot) => plot >= 0) + 1);
  }

  private grow(slot: number, plot: number): void {
    const { mesh, radius, topography } = this;
    const middle = this.plots[plot]!;
    // Seeded by the plot and not the slot, so a plot looks the same whenever it returns. Another
    // draw added in the loop would change the tufts after it.
    const random = lcgRandom(Math.imul(SEED + plot, 2_654_435_761) >>> 0);
    this.slots[slot] = plot;
    for (let tuft = slot * TUFTS; tuft < (slot + 1) * TUFTS; tuft++) {
      const angle = 2 * Math.PI * random();
      fromLevel(middle, Math.cos(angle), 0, Math.sin(angle), offset);
      // The square root spreads tufts evenly by area: a draw of 0.25 lands 3.5 m out, not 1.75.
      // Dividing by the radius turns metres into a step on the unit sphere.
      const { x, y, z } = direction
        .copy(middle)
        .addScaledVector(offset, (PLOT.reach * Math.sqrt(random())) / radius)
        .normalize();
      const height = topography.height({ x, y, z });
      const { r, g, b } = topography.color(direction, height, colour);
      const patch =
        0.5 + 0.5 * Math.sin(47 * x + 3 * Math.sin(29 * y)) * Math.sin(41 * z + 2 * Math.sin(37 * x + 43 * y));
      // High where green clearly outweighs red and blue stays below it: r 0.25, g 0.4, b 0.2 gives
      // 0.375 and 0.5, so full lushness.
      const lushness = smoothBetween(0.1, 0.26, (g - r) / g) * (1 - smoothBetween(0.88, 0.98, b / g));
      place.copy(direction).multiplyScalar(radius + height - 0.05);
      const grows = !this.isBuiltOn(place) && random() < 0.025 * Number(b < 0.4 * g) + lushness * (0.25 + patch);
      // A tuft that doesn't grow still fills its instance at size 0, which overwrites whatever the
      // slot held before.
      const width = grows ? (0.42 + 0.6 * patch) * (0.7 + 0.6 * random()) : 0;
      // The factor 1.45 must stay above the shader's 1.2, the height to width from which beads
      // show.
      size.set(width, width * (random() < 0.16 * patch ? 1.45 : 1), width);
      mesh.setMatrixAt(tuft, pose.compose(place, attitudeOf(direction, offset, turn), size));
      mesh.setColorAt(tuft, colour.multiplyScalar(0.9 + 0.3 * random()));
    }
    for (const buffer of [mesh.instanceMatrix, mesh.instanceColor!]) sendRange(buffer, slot * TUFTS, TUFTS);
  }
}
