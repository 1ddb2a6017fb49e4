import { Vector3 } from 'three';
import { turned } from '../../../../math/attitude';
import { UP } from '../../../../math/axes';
import { toTriple } from '../../../../math/vectors';
import type { SetPieceHost, TrainPiece } from '../../../contracts/set-pieces';
import type { ArcadeContext } from '../../../contracts/structure-context';
import { groundOf } from '../../../ground-frame/ground-of';
import { scaledUp } from '../kit/places';
import { FlatRailway, type Railway, SpatialRailway } from './railways';
import { TrainCar } from './train-car';
import { TrainCoupler } from './train-coupler';
import { TrainRig } from './train-rig';

/** Where the locomotive starts on the straight railway, and on a route, m. */
const START = 152;
const ALONG = 170;
/** The cars' wheels stand on the deck, a little over the profile, m. */
const DECK = 0.05;
/** A whole train leaves where its last car is so near the map's edge, m. */
const EDGE = 12;
const ABSENCE = 22; // s
/** A part of a broken train is lost so far beyond the edge, or so deep, m. */
const LOST = 60;

/** A locomotive and three wagons that run along the railway until somebody takes them apart. */
export class Train implements TrainPiece {
  /** Seconds until the next train comes; null while there is one. */
  wait: number | null = null;
  rig!: TrainRig;
  cars: TrainCar[] = [];
  couplers: TrainCoupler[] = [];

  constructor(private readonly host: SetPieceHost) {
    this.spawn();
  }

  /** On a flat map the player's half decides which way it runs. */
  spawn(): void {
    const { host } = this;
    const { physics, surface, railDir = 1, player } = host.ctx;
    const dir = surface ? railDir : player().z > 0 ? -1 : 1;
    this.rig = new TrainRig(physics, railwayOf(host.ctx, dir), { dir });
    this.cars = this.rig.cars.map((car, index) => new TrainCar(host, this, index, car));
    this.couplers = this.rig.joints.map((_, index) => new TrainCoupler(host, this, index));
  }

  preStep(dt: number): void {
    if (this.wait === null) this.rig.preStep(dt);
  }

  update(dt: number): void {
    if (this.wait !== null) {
      this.wait -= dt;
      if (this.wait > 0) return;
      this.wait = null;
      this.spawn();
    }
    const { cars, couplers, rig } = this;
    for (const car of cars) if (car.alive || car.physical.wreck) car.update(dt);
    for (const coupler of couplers) {
      if (!coupler.alive) continue;
      if (rig.joints[coupler.index]) coupler.update();
      else coupler.dispose();
    }
    const { ctx } = this.host;
    if (ctx.surface || ctx.railRoute) return;
    if (cars.every((car) => car.alive && this.isBeyond(car, ctx.half - EDGE))) {
      this.dispose();
      this.wait = ABSENCE;
    } else this.loseStragglers(ctx.half);
  }

  dispose(): void {
    this.rig.dispose();
    for (const car of this.cars) car.dispose();
    for (const coupler of this.couplers) coupler.dispose();
  }

  state() {
    return {
      motor: this.rig.motor,
      cars: this.cars.map(({ alive, hp, physical: { guided, body } }) => ({
        alive,
        hp,
        guided,
        position: toTriple(body.position),
        velocity: toTriple(body.velocity),
        mass: body.mass,
        up: turned(UP, body.quaternion, new Vector3()).dot(scaledUp(this.host.ctx, body.position, 1)),
      })),
      couplers: this.couplers.map(({ alive, pos }) => ({ alive, position: toTriple(pos) })),
    };
  }

  private isBeyond({ pos: { z } }: TrainCar, edge: number): boolean {
    return z * this.rig.dir > edge;
  }

  /** What is left of a broken train may drive or fall off the map; nobody could ever reach it there. */
  private loseStragglers(half: number): void {
    for (const car of this.cars) {
      if (!car.alive || (!this.isBeyond(car, half + LOST) && car.pos.y > -LOST)) continue;
      car.isGone = true;
      this.rig.remove(car.index);
      car.dispose();
    }
  }
}

function railwayOf(ctx: ArcadeContext, dir: number): Railway {
  if (!ctx.surface) {
    const height = (z: number): number => ctx.railH(z) + DECK;
    return new FlatRailway({ x: ctx.railX, z: -dir * START, height, route: ctx.railRoute, along: ALONG });
  }
  if (!ctx.railRoute) throw new Error('Train: a spherical world needs a railRoute');
  return new SpatialRailway(ctx.railRoute, groundOf(ctx), ALONG);
}
