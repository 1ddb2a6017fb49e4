import { type Object3D, Vector3 } from 'three';
import type { ParticleOptions, WorldEffects } from '../contracts/effects';
import type { GroundFrame } from '../contracts/ground-frame';
import { PARTICLE_CAPACITY, ParticleCloud, SPOT_ROW } from './particle-cloud';

/** More than the clouds can draw: the rest ages unseen and gets its turn. */
const MOST_ALIVE = 1.9 * PARTICLE_CAPACITY;
/** The wind, m/s. */
export const WIND_X = 1.7;
export const WIND_Z = 0.95;

const noOptions: ParticleOptions = {};

/** Where a particle's numbers stand in its row. */
const X = 0;
const Y = 1;
const Z = 2;
const VX = 3;
const VY = 4;
const VZ = 5;
const RED = 6;
const GREEN = 7;
const BLUE = 8;
const OPACITY = 9;
const SIZE = 10;
/** Seconds left, and seconds at birth. */
const LIFE = 11;
const FULL_LIFE = 12;
const GRAVITY = 13;
const DRAG = 14;
const GROWTH = 15;
const FADING = 16;
const WIND = 17;
const ADDITIVE = 18;
/** Up where it was born: none flies far enough for that to change. */
const UP_X = 19;
const UP_Y = 20;
const UP_Z = 21;
const ROW = 22;

const up = new Vector3();

/** All smoke, fire, sparks and dust of a world. */
export class ParticleSystem {
  readonly additive = new ParticleCloud('fire');
  readonly normal = new ParticleCloud('smoke');
  /** Particles alive. */
  count = 0;
  /** Packed numbers: thousands of small objects would cost a phone several times as much. */
  private readonly rows = new Float32Array(ROW * (MOST_ALIVE + 1));

  constructor(
    scene: Object3D,
    private readonly ground: Pick<GroundFrame, 'up'>,
  ) {
    scene.add(this.additive.mesh, this.normal.mesh);
  }

  readonly spawn: WorldEffects['spawnParticle'] = (x, y, z, vx, vy, vz, r, g, b, a, size, life, look = noOptions) => {
    const { gr = 0, dg = 0.8, grow = 0, add = true, fd = 1, wd = 0 } = look;
    if (this.count > MOST_ALIVE) return;
    const { rows } = this;
    const at = ROW * this.count++;
    rows[at + X] = x;
    rows[at + Y] = y;
    rows[at + Z] = z;
    rows[at + VX] = vx;
    rows[at + VY] = vy;
    rows[at + VZ] = vz;
    rows[at + RED] = r;
    rows[at + GREEN] = g;
    rows[at + BLUE] = b;
    rows[at + OPACITY] = a;
    rows[at + SIZE] = size;
    rows[at + LIFE] = rows[at + FULL_LIFE] = life;
    rows[at + GRAVITY] = gr;
    rows[at + DRAG] = dg;
    rows[at + GROWTH] = grow;
    rows[at + FADING] = fd || 1;
    rows[at + WIND] = wd;
    rows[at + ADDITIVE] = add ? 1 : 0;
    this.ground.up(up.set(x, y, z), up);
    rows[at + UP_X] = up.x;
    rows[at + UP_Y] = up.y;
    rows[at + UP_Z] = up.z;
  };

  update(dt: number): void {
    const { rows, additive, normal } = this;
    additive.count = normal.count = 0;
    // Neighbours mostly come from one puff and are slowed alike.
    let drag = 0;
    let slowing = 1;
    for (let index = this.count - 1; index >= 0; index--) {
      const at = ROW * index;
      const life = rows[at + LIFE]! - dt;
      if (life <= 0) {
        // The last one takes the free row.
        this.count--;
        rows.copyWithin(at, ROW * this.count, ROW * (this.count + 1));
        continue;
      }
      if (rows[at + DRAG] !== drag) {
        drag = rows[at + DRAG]!;
        slowing = Math.exp(-drag * dt);
      }
      const upX = rows[at + UP_X]!;
      const upY = rows[at + UP_Y]!;
      const upZ = rows[at + UP_Z]!;
      const fall = rows[at + GRAVITY]! * dt;
      const vx = (rows[at + VX]! - fall * upX) * slowing;
      const vy = (rows[at + VY]! - fall * upY) * slowing;
      const vz = (rows[at + VZ]! - fall * upZ) * slowing;
      const wind = rows[at + WIND]!;
      // The wind blows along the ground.
      const updraught = WIND_X * upX + WIND_Z * upZ;
      const x = rows[at + X]! + (vx + (WIND_X - updraught * upX) * wind) * dt;
      const y = rows[at + Y]! + (vy - updraught * upY * wind) * dt;
      const z = rows[at + Z]! + (vz + (WIND_Z - updraught * upZ) * wind) * dt;
      rows[at + LIFE] = life;
      rows[at + VX] = vx;
      rows[at + VY] = vy;
      rows[at + VZ] = vz;
      rows[at + X] = x;
      rows[at + Y] = y;
      rows[at + Z] = z;
      const cloud = rows[at + ADDITIVE] ? additive : normal;
      if (cloud.count < PARTICLE_CAPACITY) this.draw(cloud, at);
    }
    additive.show(additive.count);
    normal.show(normal.count);
  }

  private draw(cloud: ParticleCloud, at: number): void {
    const { rows } = this;
    const share = rows[at + LIFE]! / rows[at + FULL_LIFE]!;
    const fading = rows[at + FADING]!;
    const spots = cloud.rows;
    const to = SPOT_ROW * cloud.count++;
    spots[to] = rows[at + X]!;
    spots[to + 1] = rows[at + Y]!;
    spots[to + 2] = rows[at + Z]!;
    spots[to + 3] = rows[at + SIZE]! * (1 + rows[at + GROWTH]! * (1 - share));
    spots[to + 4] = rows[at + RED]!;
    spots[to + 5] = rows[at + GREEN]!;
    spots[to + 6] = rows[at + BLUE]!;
    spots[to + 7] = rows[at + OPACITY]! * (fading === 1 ? share : share ** fading);
  }
}
