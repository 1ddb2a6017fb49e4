/*
 * Throws cubes out of the crater, moves them and draws them as instances of one mesh. The live
 * array is the only record of a cube: emitCube appends to it, and update ages the cubes, passes
 * them to the given flight function and removes the old ones. After that the instance buffers are
 * rewritten from the array, so an instance's index means nothing from one frame to the next.
 */
import { Color, DynamicDrawUsage, InstancedMesh, Matrix4, Vector3 } from 'three';
import { chippedBlock, MoltenRock } from '../../../engine/library';
import { type RandomStream, xorshift32 } from '../../../math/random-streams';
import type { SummitFrame } from '../summit-frame';
import type { CubeFlight, LavaCube } from './cube-flight';
import type { VolcanoPlan } from './volcano-plan';

const CAPACITY = 128;
const SALT = 182026531;
/** s */
const LIFETIME = 15;
const COOLING_TIME = 11;

const matrix = new Matrix4();
const scale = new Vector3();
const colour = new Color();

/** The glowing blocks that the crater throws: one draw call, and no bodies. */
export class LavaCubes {
  readonly live: LavaCube[] = [];
  readonly cubeMesh = new InstancedMesh(chippedBlock(), new MoltenRock(), CAPACITY);
  emitted = 0;
  /** Times that a cube has struck the ground. */
  landed = 0;
  private readonly random: RandomStream;

  constructor(
    private readonly plan: VolcanoPlan,
    private readonly frame: SummitFrame,
    private readonly fly: CubeFlight,
  ) {
    const { cubeMesh } = this;
    // The salt gives the cubes a random stream of their own, repeatable for a given plan seed.
    // Adding or reordering draws in emitCube changes every later throw.
    this.random = xorshift32(plan.seed ^ SALT);
    // Its shader depends on there being instance colours.
    cubeMesh.setColorAt(0, colour);
    cubeMesh.instanceMatrix.setUsage(DynamicDrawUsage);
    cubeMesh.count = 0;
    cubeMesh.receiveShadow = true;
    cubeMesh.frustumCulled = false;
  }

  emitCube(): void {
    // A full list drops the throw before any random number is drawn, and emitted doesn't count it.
    if (this.live.length >= CAPACITY) return;
    const { random, frame } = this;
    const { site } = this.plan;
    const azimuth = 2 * Math.PI * random();
    const [sine, cosine] = [Math.sin(azimuth), Math.cos(azimuth)];
    const away = 12 + 7 * random();
    const speed = 6 + 13 * random();
    const [x, z] = [site.x + away * sine, site.z + away * cosine];
    // A cube starts 12 to 19 m from the site, at least 1 m over the ground and no lower than 5 m
    // under the site's height.
    this.live.push({
      p: frame.chartToFrame(x, Math.max(site.y - 5, frame.height(x, z) + 1), z, new Vector3()),
      v: new Vector3(speed * sine, 18 + 18 * random(), speed * cosine),
      size: 0.55 + 1.25 * random(),
      angle: 2 * Math.PI * random(),
      spin: 4 * (random() - 0.5),
      age: 0,
      rest: false,
      bounces: 0,
    });
    this.emitted++;
  }

  update(dt: number): void {
    const { live } = this;
    // Backwards, so that a splice shifts only cubes that have already been moved.
    for (let index = live.length - 1; index >= 0; index--) {
      const cube = live[index]!;
      cube.age += dt;
      if (this.fly(cube, dt)) this.landed++;
      if (cube.age > LIFETIME) live.splice(index, 1);
    }
    this.draw();
  }

  private draw(): void {
    const { live, cubeMesh } = this;
    cubeMesh.count = live.length;
    if (live.length === 0) return;
    for (let index = 0; index < live.length; index++) {
      const { p, size, angle, age } = live[index]!;
      const heat = Math.max(0, 1 - age / COOLING_TIME);
      // The rotation overwrites the whole shared matrix, and the position goes in last, so the
      // scale doesn't affect it.
      cubeMesh.setMatrixAt(index, matrix.makeRotationY(angle).scale(scale.setScalar(size)).setPosition(p));
      // Green and blue fade faster than red, so a cooling cube reddens. At 5.5 s heat is 0.5,
      // which gives about 0.5 red, 0.072 green and 0.012 blue. From 11 s on it stays dark until it
      // is removed after 15 s.
      cubeMesh.setColorAt(
        index,
        colour.setRGB(0.025 + 0.95 * heat, 0.018 + 0.43 * heat ** 3, 0.012 + 0.05 * heat ** 7),
      );
    }
    cubeMesh.instanceMatrix.needsUpdate = cubeMesh.instanceColor!.needsUpdate = true;
  }
}
