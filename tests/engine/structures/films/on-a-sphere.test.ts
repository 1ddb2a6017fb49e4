/*
 * Films things that move or break on a planet instead of a flat map. Places are written in
 * coordinates of the map and pass through poseAt, onGround or toWorld to reach the sphere; toLocal
 * leads back where a height is wanted. Each take builds a world, tells world.film where to look
 * and returns a Scene. The loop at the end tells the entities that the terrain has changed, adds a
 * count of sunken pieces and passes the scene to expectFilm.
 */
import { Matrix4, Mesh, Vector3 } from 'three';
import { test } from 'vitest';
import { Cableway } from '../../../../src/engine/flat-world/sites/cableway';
import { ClimateShip } from '../../../../src/engine/flat-world/sites/climate-ship';
import { buildPocketSpaceport } from '../../../../src/engine/flat-world/sites/pocket-spaceport';
import { Airship } from '../../../../src/engine/structures/aircraft/airship';
import { buildHouse } from '../../../../src/engine/structures/buildings/house-builder';
import { ChickenCoop } from '../../../../src/engine/structures/flock/chicken-coop';
import { buildSpaceport } from '../../../../src/engine/structures/frontier/spaceport-builder';
import { UnderworldGate } from '../../../../src/engine/structures/set-pieces/gate/underworld-gate';
import { Rockslide } from '../../../../src/engine/structures/set-pieces/rockslide/rockslide';
import { PhysicsYard } from '../../../../src/engine/structures/set-pieces/yard/physics-yard';
import { RoadVehicle } from '../../../../src/engine/structures/vehicles/road-vehicle';
import { expectFilm, type Scene } from '../film';
import {
  directed,
  heightAt,
  onGround,
  PLAIN,
  planet,
  poseAt,
  railRing,
  toLocal,
  toWorld,
  traffic,
} from '../on-a-sphere/planet';

/** m */
const SUNK = 0.3;
/**
 * The height is that of the plain, not 0, as y is measured on the map and not from the ground.
 */
const MIDDLE = { x: 0, y: PLAIN, z: 0, yaw: 0.4 };

/**
 * The traffic is made for the same x and z as the vehicle, so both have to be given the same
 * place.
 */
function vehicle(type: RoadVehicle['type'], x: number, z: number, isPatrol = true) {
  const world = traffic(x, z);
  const made = new RoadVehicle(world.context, x, z, isPatrol, type);
  world.film(made.pos);
  return { ...world, made, movers: { [type]: made.g } };
}

/** What moves and breaks on a planet, where the map lies on its underside. */
const takes: Record<string, () => Scene> = {
  'house shelled'() {
    const world = planet();
    const house = buildHouse(world.context, MIDDLE);
    world.film(house.pos);
    // The blast needs a point in the world: 7 m along x from the middle of the map and 2 m above
    // the plain. Map coordinates passed on directly would mean another place.
    const side = toWorld({ x: 7, y: PLAIN + 2, z: 0 });
    const whole = house.parts.size;
    const figures = { 'parts lost': () => whole - house.parts.size };
    return { ...world, seconds: 8, figures, deeds: [[1, () => house.blast(side, 12, 140)]] };
  },
  submarine() {
    const world = directed();
    world.player.copy(onGround(90, 20));
    // Before the boat exists, film gets a place on the map at x = 190; once it has surfaced, film
    // gets the boat's own position instead.
    world.film(poseAt({ x: 190, y: 0, z: 0 }).position);
    const sub = world.surface();
    sub.timer.remaining = 6;
    world.film(sub.g.position);
    return { ...world, isSmooth: false, seconds: 24, movers: { boat: sub.g, lid: sub.hatch } };
  },
  train() {
    const world = directed(railRing());
    const [engine, wagon] = world.arcade.train!.cars;
    world.film(engine!.pos);
    return { ...world, seconds: 16, movers: { engine: engine!.g, wagon: wagon!.g } };
  },
  'train uncoupled'() {
    const world = directed(railRing());
    const train = world.arcade.train!;
    const [engine, first, second] = train.cars;
    world.film(engine!.pos);
    // The coupler watched is the first one, while the deed destroys the second. What is seen of it
    // is how it fares when another one goes.
    const movers = { engine: engine!.g, 'wagon 1': first!.g, 'wagon 2': second!.g, coupler: train.couplers[0]!.g };
    return { ...world, seconds: 12, movers, deeds: [[3, () => train.couplers[1]!.destroy()]] };
  },
  rockslide() {
    const world = directed();
    const { position, quaternion } = poseAt(MIDDLE);
    const slide = new Rockslide(world.arcade, { ...position, yaw: 0, quaternion });
    // This slide is made by hand, so it has to be entered in the arcade twice: as the current
    // slide and in the list of source slides.
    world.arcade.slide = slide;
    world.arcade.sourceSlides = [slide];
    world.film(position);
    const start = slide.rocks.map(({ pos }) => pos.clone());
    // A sum and not a mean: ten rocks that have gone 2 m each read 20. Each is measured from its
    // own start in a straight line, which needs no notion of downhill on a sphere.
    const gone = () => slide.rocks.reduce((sum, { pos }, rock) => sum + pos.distanceTo(start[rock]!), 0);
    return { ...world, seconds: 8, figures: { 'rocks, m gone': gone }, deeds: [[1, () => slide.support.destroy()]] };
  },
  yard() {
    const world = planet();
    // On the flank of the hill.
    const [left, ahead] = [-70, 30];
    const level = heightAt(left, ahead);
    const frame = poseAt({ x: left, y: level, z: ahead });
    // Heights are relative to the middle of the yard, so localGround(0, 0) is 0 and places further
    // down the hill are negative.
    const localGround = (x: number, z: number) => heightAt(left + x, ahead + z) - level;
    const yard = new PhysicsYard({
      ...world.context,
      position: frame.position,
      site: { frame: () => frame, localGround },
      recycle() {},
    });
    // Its lane is level: one end of it stands out of the slope.
    const figures = { 'barrel, dm over 1.5 m': () => 10 * (world.ground.altitude(yard.barrel.pos) - 1.5) };
    world.actors.push({ update: (dt) => void yard.update(dt) });
    world.film(frame.position);
    const deeds: Scene['deeds'] = [
      [1, () => yard.breakSupport()],
      [4, () => yard.stack[0]!.blast(yard.stack[0]!.pos, 12, 220)],
    ];
    return { ...world, seconds: 8, movers: { beam: yard.beam.m, cargo: yard.cargo.m }, figures, deeds };
  },
  coop() {
    const world = planet();
    // A short way from the bay.
    const [x, z] = [100, 0];
    const coop = new ChickenCoop(
      { ...world.context, registerBird() {}, registerFlock: (flock) => void world.actors.push(flock) },
      { x, y: heightAt(x, z) + 0.04, z, yaw: 0.4 },
      { seed: 7 },
    );
    const { birds } = coop.flock;
    // A clone, so that the distance of the birds counts from a fixed place even if the coop itself
    // moves.
    const home = coop.g.position.clone();
    const drawn = new Matrix4();
    world.film(home);
    const overBirds = (measure: (bird: (typeof birds)[0]) => number) => () =>
      birds.reduce((sum, bird) => sum + measure(bird), 0) / birds.length;
    const figures = {
      'birds, m away': overBirds(({ pos }) => pos.distanceTo(home)),
      'birds in the water': () => birds.filter(({ swimming }) => swimming).length,
      'birds look ahead': overBirds(
        ({ forward, body }) => 4 * forward.dot(new Vector3().copy(body.velocity).normalize()),
      ),
      'feet moved to the ground, dm': overBirds(({ feet }) => 10 * Math.abs(feet[0]!.correction)),
      'birds upright': overBirds(({ index, pos }) => {
        coop.flock.mesh.getMatrixAt(index, drawn);
        return 4 * new Vector3().setFromMatrixColumn(drawn, 1).normalize().dot(pos.clone().normalize());
      }),
    };
    return {
      ...world,
      seconds: 32,
      figures,
      deeds: [[1, () => coop.blast(coop.partCentre(coop.parts.get(coop.gate)!), 3, 60)]],
    };
  },
  iceberg() {
    const world = planet();
    // Returns the player's own vector, so the deed that copies into it really moves him. Negating
    // that copy puts him at the point opposite the gate, through the centre of the planet.
    const player = () => world.player;
    let visits = 0;
    const gate = new UnderworldGate(
      { ...world.context, player, open() {}, drain() {}, enter: () => ++visits },
      { x: 200, y: 0, z: 0, id: 'underworld', name: '', hint: '', r: 24 },
    );
    world.film(gate.g.position);
    world.actors.push({ update: (dt) => void gate.update(dt) });
    const movers = { shaft: gate.shaft, foam: gate.foam };
    const deeds: Scene['deeds'] = [
      [1, () => gate.blast(gate.pos, 20, 400)],
      // On the far side the funnel lies below, too.
      [5, () => player().copy(gate.g.position).negate()],
    ];
    return { ...world, seconds: 8, movers, figures: { 'goes down': () => 3 * visits }, deeds };
  },
  'big rocket'() {
    const world = planet();
    const { rocket } = buildSpaceport(world.context, MIDDLE);
    rocket.countdown = 4;
    world.player.copy(onGround(0, 150));
    world.film(rocket.g.position);
    return { ...world, seconds: 16, movers: { rocket: rocket.g } };
  },
  'big rocket without its pad'() {
    const world = planet();
    const { rocket, pad } = buildSpaceport(world.context, MIDDLE);
    world.film(rocket.g.position);
    return { ...world, seconds: 8, movers: { rocket: rocket.g }, deeds: [[1, () => pad.release(pad.deck)]] };
  },
  'tower beside the pocket rocket'() {
    const world = planet();
    const { rocket, tower } = buildPocketSpaceport(world.context, MIDDLE);
    // Film gets a clone here, so the view stays at the launch place; in the takes of the big
    // rocket it gets the rocket's own position.
    world.film(rocket.g.position.clone());
    return {
      ...world,
      seconds: 8,
      movers: { rocket: rocket.g, tower: tower.g },
      deeds: [[1, () => tower.release(tower.feet[0]!)]],
    };
  },
  'cruiser holed'() {
    const world = planet();
    world.player.copy(onGround(100, 0));
    const cruiser = new ClimateShip(world.context, { x: 220, y: 0, z: 0, yaw: 0.4 }, 'cruiser');
    world.film(cruiser.g.position);
    const tear = () => cruiser.hulls.slice(0, 4).map((hull) => cruiser.release(hull));
    return { ...world, seconds: 16, movers: { ship: cruiser.g }, deeds: [[6, tear]] };
  },
  'cableway cut'() {
    const world = planet();
    // Each end takes its height from the terrain at its own x and z, since the two stand on
    // different ground.
    const site = (x: number, z: number) => ({ x, y: heightAt(x, z), z });
    const cable = new Cableway(world.context, site(-60, -90), site(-90, 60));
    world.actors.push(cable);
    world.film(cable.cabin.g.position);
    const [station] = cable.supports;
    const cut = () => station!.poles.map((pole) => station!.release(pole));
    return { ...world, seconds: 16, movers: { cabin: cable.cabin.g }, deeds: [[6, cut]] };
  },
  'airship holed'() {
    const world = planet();
    const ship = new Airship(
      world.context,
      { x: 0, y: PLAIN, z: 0 },
      {
        // Writes the next point of the circle into target, turned from map to world, and returns
        // the height still to climb. The body's position is in the world, so toLocal is needed
        // before its y is a height: 55 with a cruising height of 60 gives 5.
        course(self, target) {
          toWorld(self.circlePoint(target).setY(self.nominal), target);
          return self.cruiseHeight(PLAIN, PLAIN) - toLocal(self.body.position).y;
        },
      },
    );
    world.film(ship.g.position);
    return { ...world, seconds: 32, movers: { ship: ship.g }, deeds: [[20, () => ship.hitDamage(90)]] };
  },
  car: () => ({ ...vehicle('car', -60, 20), seconds: 16 }),
  carrier() {
    const world = vehicle('apc', 0, 0);
    world.player.copy(onGround(40, 40));
    return { ...world, seconds: 16 };
  },
  'patrol at the shore'() {
    const world = vehicle('truck', 90, 0);
    // Puts the centre one radius further along x, so the truck starts on its circle and the far
    // side lies two radii out. With a radius of 20 the circle runs from x = 90 to 130.
    Object.assign(world.made.centre, { x: 90 + world.made.orbitRadius, z: 0 });
    return { ...world, seconds: 32 };
  },
  'tanker blown up'() {
    const world = vehicle('tanker', 0, 0, false);
    return { ...world, seconds: 8, deeds: [[1, () => world.made.blast(onGround(3, 0), 10, 400)]] };
  },
};

/** How many pieces lie with a corner in the ground. */
const countSunk = (debris: Scene['debris']): number =>
  debris.filter(({ m }) => {
    // Anything that is no mesh, or no longer has a parent, is left out of the count.
    if (!(m instanceof Mesh) || !m.parent) return false;
    // The eight corners of a cube with sides of 1. localToWorld applies the scale of the mesh, so
    // they fit pieces that are scaled unit boxes. It also overwrites the vector it gets, which is
    // why each piece has corners of its own.
    const corners = [-0.5, 0.5].flatMap((x) =>
      [-0.5, 0.5].flatMap((y) => [-0.5, 0.5].map((z) => new Vector3(x, y, z))),
    );
    return corners.some((corner) => {
      const { x, y, z } = toLocal(m.localToWorld(corner));
      // One corner is enough, but it must be deeper than SUNK: with the ground at 5, a corner at
      // 4.8 does not count and one at 4.6 does.
      return y < heightAt(x, z) - SUNK;
    });
  }).length;

test.each(Object.entries(takes))('on a planet: %s', async (name, take) => {
  const scene = take();
  // A crater somewhere else moves none of them.
  for (const thing of scene.entities ?? []) thing.terrainChanged?.();
  // Joins the figures of every take, including those that have none of their own.
  const figures = { ...scene.figures, 'pieces in the ground': () => countSunk(scene.debris) };
  // The folder keeps these films apart from those of the flat map, where names such as train and
  // car occur too.
  await expectFilm(`planet/${name.replaceAll(' ', '-')}`, { ...scene, figures });
});
