import { type Body, ContactMaterial, Material, Quaternion, Vec3 } from 'cannon-es';
import type { Point3, Rotation, Triple } from '../../../../math/vectors';
import type { BodyKit } from '../../../contracts/physics-host';
import { MarkedBody } from '../../../physics/bodies/marked-body';
import { icosahedron } from '../kit/icosahedron';

/** A rock of radius 1: corner by corner what is drawn of it. */
export const ICOSAHEDRON = icosahedron(1);

/** The slope: half a metre up for each metre uphill, m. */
const RAMP = { width: 8, height: 6 } as const;
const STEEPNESS = Math.atan(0.5);
/** The rails at both sides of the slope, in the slide's frame. */
export const SLIDE_RAILS = {
  size: [0.6, 1.6, 13.42] as Triple,
  places: [
    [-4.3, 3.7, 0],
    [4.3, 3.7, 0],
  ] as Triple[],
  pitch: -STEEPNESS,
} as const;
/** Under the slope, down into the ground: neither a steep hill nor a crater leaves it in the air, m. */
export const SLIDE_FOUNDATION = { size: [7.9, 12, 11.8] as Triple, place: [0, -6, 0] as Triple } as const;
const GATE = { size: { x: 8, y: 3.6, z: 1.1 }, place: { x: 0, y: 1.8, z: -6.2 } } as const;
/** Three rows of two; the middle one has the biggest rocks. m */
const ROW_RADII = [1.15, 1.27, 1.15];
const FIRST_ROW = -3;
const ROW_SPACING = 3.1;
const HALF_ROW = 1.35;
const GAP = 0.1;
const ON_RAMP = { friction: 0.2, restitution: 0.08 } as const;
/** Loose soil gives way under so much weight; with more grip the flat faces would stop a rock after a few turns. */
const ON_GROUND = { friction: 0.12, restitution: 0.2 } as const;
/** They have leaned on the gate for years, m/s. */
const BURST = 9;
/** Slower and on gentler ways down than this a rock slides, m/s and metres of fall per metre. */
const ROLL = { speed: 1, descent: 0.04, torque: 2 } as const;
/** kg per cubic metre of a cube on the radius. */
const ROCK_DENSITY = 6200;

const upward = new Vec3();
const turning = new Vec3();

/** The bodies of a rockslide: a ramp full of rocks that a gate holds back. */
export class RockslideRig {
  readonly quaternion: Quaternion;
  readonly ramp: ReturnType<BodyKit['ramp']>;
  readonly gate: Body;
  readonly rocks: Body[] = [];
  released = false;

  constructor(
    readonly physics: BodyKit,
    readonly position: Point3,
    readonly yaw: number | Rotation = 0,
  ) {
    this.ramp = physics.ramp(position, yaw, RAMP);
    this.quaternion = this.ramp.body.quaternion;
    const pitch = new Quaternion().setFromAxisAngle(new Vec3(1, 0, 0), SLIDE_RAILS.pitch);
    const [width, height, length] = SLIDE_RAILS.size;
    for (const [x, y, z] of SLIDE_RAILS.places) {
      physics.block(this.ramp.body, { x: width, y: height, z: length }, { x, y, z }, pitch);
    }
    const { size, place } = SLIDE_FOUNDATION;
    physics.block(this.ramp.body, new Vec3(...size), new Vec3(...place));
    const { x, y, z } = GATE.place;
    this.gate = physics.compound(this.point(x, y, z), this.quaternion);
    physics.block(this.gate, GATE.size, { x: 0, y: 0, z: 0 });
    this.gate.blastTransmission = 0.5;

    const stone = new Material('loose-stone');
    const { world } = physics;
    world.addContactMaterial(new ContactMaterial(stone, stone, ON_RAMP));
    world.addContactMaterial(new ContactMaterial(stone, world.defaultMaterial, ON_GROUND));
    this.ramp.body.material = stone;
    for (const [row, radius] of ROW_RADII.entries()) {
      const along = FIRST_ROW + ROW_SPACING * row;
      for (const side of [-1, 1]) {
        const height = (along + RAMP.height) / 2 + radius + GAP;
        this.rocks.push(this.makeRock(this.point(side * HALF_ROW, height, along), radius, stone));
      }
    }
  }

  /** A point of the slide's frame in the world. */
  point(x: number, y: number, z: number): Vec3 {
    const { position } = this;
    return this.quaternion.vmult(new Vec3(x, y, z)).vadd(new Vec3(position.x, position.y, position.z));
  }

  /** Takes the gate away; false when it was gone already. */
  release(): boolean {
    if (this.released) return false;
    this.released = true;
    this.physics.remove(this.gate);
    const way = this.quaternion.vmult(new Vec3(0, -Math.sin(STEEPNESS), -Math.cos(STEEPNESS)));
    for (const rock of this.rocks) {
      rock.wakeUp();
      way.scale(BURST, rock.velocity);
    }
    return true;
  }

  /**
   * On its way down a rock turns as fast as it runs. Left to its twenty flat faces it would slide like a sledge or stick
   * to the slope. To be called once per step; `up` points away from the ground.
   */
  roll(rock: Body, up: Point3): void {
    const { velocity, angularVelocity, torque, boundingRadius, inertia } = rock;
    const speed = velocity.length();
    upward.set(up.x, up.y, up.z);
    if (!this.released || speed < ROLL.speed || velocity.dot(upward) > -ROLL.descent * speed) return;
    upward.cross(velocity, turning);
    turning.scale(1 / boundingRadius, turning);
    turning.vsub(angularVelocity, turning);
    torque.addScaledVector(ROLL.torque * inertia.x, turning, torque);
  }

  private makeRock(position: Vec3, radius: number, material: Material): Body {
    const rock = new MarkedBody({
      mass: radius ** 3 * ROCK_DENSITY,
      material,
      linearDamping: 0.02,
      angularDamping: 0.06,
      sleepSpeedLimit: 0.12,
      sleepTimeLimit: 2,
    });
    rock.blastTransmission = 0.12;
    const size = { x: radius, y: radius, z: radius };
    this.physics.convex(rock, size, { x: 0, y: 0, z: 0 }, undefined, ICOSAHEDRON);
    rock.position.copy(position);
    rock.quaternion.copy(this.quaternion);
    rock.updateInertiaWorld(true);
    rock.aabbNeedsUpdate = true;
    this.physics.world.addBody(rock);
    return rock;
  }
}
