/*
 * Builds a short scene for each of many things that move or break and hands it to expectFilm under
 * its own name. The helpers each set up a fresh yard, put one mover into it and choose what the
 * diary takes as its middle. An entry of takes spreads such a yard into a Scene and adds seconds,
 * figures and deeds, a deed being a moment paired with what happens then. Entries are functions,
 * so no world is built before its own test runs and none shares state with another. Figures are
 * functions as well and read the live objects whenever they are called.
 */
import { Body, Box, Vec3 } from 'cannon-es';
import { type Object3D, Quaternion, Vector3 } from 'three';
import { test } from 'vitest';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import type { HeightAt } from '../../../../src/engine/contracts/ground-queries';
import { Cableway } from '../../../../src/engine/flat-world/sites/cableway';
import { ClimateShip } from '../../../../src/engine/flat-world/sites/climate-ship';
import { buildPocketSpaceport } from '../../../../src/engine/flat-world/sites/pocket-spaceport';
import { Airship } from '../../../../src/engine/structures/aircraft/airship';
import { buildChainSite } from '../../../../src/engine/structures/buildings/chain-reaction-sites';
import { ChickenCoop } from '../../../../src/engine/structures/flock/chicken-coop';
import { buildSpaceport } from '../../../../src/engine/structures/frontier/spaceport-builder';
import { UnderworldGate } from '../../../../src/engine/structures/set-pieces/gate/underworld-gate';
import { rampBase } from '../../../../src/engine/structures/set-pieces/rockslide/rockslide-site';
import { PhysicsYard } from '../../../../src/engine/structures/set-pieces/yard/physics-yard';
import { RoadVehicle } from '../../../../src/engine/structures/vehicles/road-vehicle';
import { flight, planetFlight } from '../aircraft/flight';
import { expectFilm, inSteps, type Scene } from '../film';
import { mischiefYard, riverLand } from '../set-pieces/mischief-yard';
import { NO_LUCK, structureYard } from '../structure-yard';
import { road } from '../vehicles/road';

/** Nothing stands in the middle of the map: there it would make no difference whether a place counts from it. */
const SITE = { x: 30, y: 0, z: -40, yaw: 0.4 };
/**
 * Offsets run along the axes of the map: the yaw of SITE is not applied, and y is taken as it is.
 * So bySite(0, 0, 190) is (30, 0, 150).
 */
const bySite = (x: number, y: number, z: number) => new Vector3(SITE.x + x, y, SITE.z + z);
/** A river runs past the coop, between these two; m. */
const RIVER = [SITE.x + 12, SITE.x + 36] as const;
/**
 * With SITE.x at 30 the water lies between x = 42 and x = 66. Both banks count as dry, so 42 is
 * not wet while 50 is.
 */
const isWet = (x: number): boolean => x > RIVER[0] && x < RIVER[1];

/**
 * The player starts 190 m from the site along z. Takes that want him nearer copy another place
 * into yard.player afterwards, and helpers that follow a mover replace diary.middle.
 */
function plot(options?: Parameters<typeof structureYard>[0]) {
  const yard = structureYard(options);
  yard.player.copy(bySite(0, 0, 190));
  yard.diary.middle = bySite(0, 0, 0);
  return yard;
}

/**
 * Adds the readings of the arcade to a mischief yard. Texts and figures ask the arcade anew at
 * each call, and the distance of the arrow counts from whatever diary.middle is by then, so
 * callers may still replace the middle after this returns.
 */
function mischief(options?: Parameters<typeof mischiefYard>[0]) {
  const yard = mischiefYard(options);
  const { arcade, pool } = yard;
  const texts = () => {
    // There may be no hud at all. The defaults then keep title, hint and tone in their places, so
    // that the marks start at the same index in either case.
    const { title = '', hint = '', tone = '' } = arcade.hud() ?? {};
    // Each mark on the map has a letter of its own.
    const marks = arcade.markers().map(({ kind, color }, mark) => `mark ${'abcdefghijkl'[mark]}: ${kind} ${color}`);
    return [title, hint, `tone: ${tone}`, ...marks];
  };
  // The factors only stretch small values: 0.5 of hp reads 4. The torpedo is recognised by
  // identity, so the figure is 3 only if pointOf returns the very vector of a torpedo; another
  // vector with equal coordinates would read 0.
  const figures = {
    'arrow points, m away': () => arcade.pointOf()?.distanceTo(yard.diary.middle) ?? 0,
    'arrow to the torpedo': () => 3 * Number(arcade.torpedoes.some(({ pos }) => pos === arcade.pointOf())),
    'bar of the hull': () => 8 * (arcade.hud()?.hp ?? 0),
    'bar of the hatch': () => 8 * (arcade.hud()?.launcher ?? 0),
  };
  return { ...yard, texts, figures, step: inSteps(yard.step, (dt) => pool.update(dt)) };
}

/**
 * The middle is first moved in place and, once there is a boat, replaced by the boat's own
 * position vector. Since that is no copy, the middle goes along with the boat. The distance of the
 * shot concerns the first torpedo alone and is 0 while there is none.
 */
function river() {
  const yard = mischief({ ground: riverLand(8) });
  yard.player.set(0, 5, 20);
  yard.diary.middle.set(0, 0, 60);
  yard.arcade.spawnSubmarine();
  const sub = yard.arcade.sub!;
  yard.diary.middle = sub.g.position;
  const shot = () => yard.arcade.torpedoes[0]?.pos.distanceTo(sub.pos) ?? 0;
  return {
    ...yard,
    sub,
    movers: { boat: sub.g, lid: sub.hatch },
    figures: { ...yard.figures, 'torpedo, m away': shot },
  };
}

/** A tank in the way of something heavy: what it costs him, and how far it throws him. */
function tankInTheWay({ physics, impacts }: ReturnType<typeof mischief>, x: number, y: number, z: number) {
  // The y passed in is the height of the ground. The box is 2 m high and its centre sits 1.1 m up,
  // so the tank starts with a gap of 0.1 m below it instead of overlapping the ground.
  const tank = new Body({ mass: 5500, position: new Vec3(x, y + 1.1, z) });
  tank.addShape(new Box(new Vec3(2, 1, 3)));
  tank.gameEntity = { kind: 'enemy', alive: true, hp: 1e4 } as GameEntity;
  physics.world.addBody(tank);
  // The position of a body changes as it moves, so the start has to be a clone; without it the
  // distance thrown would stay 0.
  const start = tank.position.clone();
  return {
    'damage, tens': () => impacts.reduce((sum, { target, damage }) => sum + (target === tank ? damage / 10 : 0), 0),
    'tank, m thrown': () => tank.position.distanceTo(start),
  };
}

/**
 * Relies on the arcade of the mischief yard having a train already. The first of its cars is the
 * engine, and the middle is the engine's own pos, not a copy.
 */
function railway() {
  const yard = mischief();
  const train = yard.arcade.train!;
  const [engine, first, second] = train.cars;
  yard.arcade.focus = 'train';
  yard.diary.middle = engine!.pos;
  const movers = { engine: engine!.g, 'wagon 1': first!.g, 'wagon 2': second!.g, 'coupler 3': train.couplers[2]!.g };
  return { ...yard, train, movers };
}

/** 1 as long as a thing only turns about that axis of what carries it. */
function alignment(thing: Object3D, carrier: Object3D, axis: Vector3): number {
  // Turns the same axis by the world rotation of both and compares the results. A spin about that
  // axis leaves it where it is, so the product stays 1; at right angles it is 0, and facing the
  // other way -1. This needs an axis of length 1.
  const [own, common] = [thing, carrier].map((one) =>
    axis.clone().applyQuaternion(one.getWorldQuaternion(new Quaternion())),
  );
  return own!.dot(common!);
}

/**
 * The ship's preStep is listed ahead of the yard's step, whereas the cargo of most other helpers
 * is stepped by the yard itself. Random choices hang on the fixed seed, which must stay as it is
 * for a film to repeat.
 */
function airship({ ground = 0 as number | HeightAt, x = 10 } = {}) {
  const yard = structureYard({ ground });
  const ship = new Airship(yard.context, { x, y: 0, z: -20 }, { half: 200, seed: 7 });
  yard.diary.middle = ship.g.position;
  const propeller = ship.parts.get(ship.props[0]!)!.m;
  const figures = { 'propeller faces ahead': () => 4 * alignment(propeller, ship.g, new Vector3(0, 0, 1)) };
  return { ...yard, ship, figures, step: inSteps((dt) => ship.preStep(dt), yard.step), movers: { ship: ship.g } };
}

/**
 * Brings the player from 190 m to 150 m and moves the middle from the site to the rocket, so that
 * the view follows it when it leaves the ground.
 */
function bigRocket() {
  const yard = plot();
  const port = buildSpaceport(yard.frontier, SITE);
  port.rocket.countdown = 4;
  yard.player.copy(bySite(0, 0, 150));
  yard.diary.middle = port.rocket.g.position;
  return { ...yard, ...port, movers: { rocket: port.rocket.g } };
}

/**
 * Unlike with the big rocket, the middle stays at the site, where both the rocket and its tower
 * are watched.
 */
function pocketRocket() {
  const yard = plot();
  const port = buildPocketSpaceport(yard.frontier, SITE);
  port.rocket.countdown = 2;
  return { ...yard, ...port, movers: { rocket: port.rocket.g, tower: port.tower.g } };
}

/**
 * The ground lies at -30 while the ship is placed at the height of SITE, which is 0. That leaves
 * 30 m between the two.
 */
function ship() {
  const yard = plot({ ground: -30 });
  const cruiser = new ClimateShip(yard.frontier, SITE, 'cruiser');
  return { ...yard, cruiser, movers: { ship: cruiser.g } };
}

/**
 * The ends stand at x = 10 and x = 50, the second 6 m higher, so the cabin has 40 m to cross and a
 * slope to climb.
 */
function cableway() {
  const yard = plot();
  const cable = new Cableway(yard.context, { ...SITE, x: SITE.x - 20 }, { ...SITE, x: SITE.x + 20, y: 6 });
  return { ...yard, cable, step: inSteps((dt) => cable.update(dt), yard.step), movers: { cabin: cable.cabin.g } };
}

/**
 * The random of the traffic is overridden after the spread; in the other order the yard's own
 * would win. The type also serves as the label of the mover, so a carrier shows up as apc.
 */
function vehicle(type: RoadVehicle['type'], isPatrol = true, route?: Vector3[]) {
  const yard = road();
  const made = new RoadVehicle({ ...yard.traffic, random: NO_LUCK.range }, SITE.x, SITE.z, isPatrol, type, route);
  yard.player.copy(bySite(40, 0, 40));
  yard.diary.middle = made.pos;
  return { ...yard, made, movers: { [type]: made.g } };
}

/** The same hands fly both. */
const ferry = ({
  airlift,
  assets,
  player,
  hands,
  fly,
  diary,
}: ReturnType<typeof flight | typeof planetFlight>): Scene => ({
  seconds: 48,
  isSmooth: true,
  step: fly,
  diary,
  debris: [],
  movers: { helicopter: assets.heli, tank: player.t.g, cables: assets.cables },
  figures: {
    'rotor turns about its mast': () => 4 * alignment(assets.rotor, assets.heli, new Vector3(0, 1, 0)),
    'tail rotor turns about its axle': () => 4 * alignment(assets.tailRotor, assets.heli, new Vector3(1, 0, 0)),
  },
  deeds: [
    [16, () => Object.assign(hands, { throttle: 1, steer: 0.3 })],
    [20, () => Object.assign(hands, { throttle: 0, steer: 0 })],
    [20, () => airlift.changeHeight(1)],
    [23, () => airlift.changeHeight(0)],
    [24, () => airlift.land()],
  ],
});

/** What comes to pass with whatever moves, left alone or not. */
const takes: Record<string, () => Scene> = {
  // Its own torpedo shakes it.
  submarine: () => ({ ...river(), isSmooth: false, seconds: 48 }),
  'submarine without its hatch'() {
    // Calling hit only makes a deed. The place of the launcher is read when the deed runs, so the
    // second blast finds it where the boat has carried it by then.
    const yard = river();
    const { launcher } = yard.sub;
    const hit = (damage: number) => () => launcher.blast(launcher.pos, 6, damage);
    return {
      ...yard,
      isScattered: true,
      seconds: 24,
      deeds: [
        [1, hit(56)],
        [4, hit(30)],
      ],
    };
  },
  'submarine blown up'() {
    const yard = river();
    const deed = (): void => {
      // So far away it was not drawn.
      yard.sub.g.visible = false;
      yard.sub.blast(yard.sub.pos, 15, 300);
    };
    return { ...yard, seconds: 16, deeds: [[4, deed]] };
  },
  train: () => ({ ...railway(), seconds: 8 }),
  'train uncoupled'() {
    const yard = railway();
    return { ...yard, seconds: 8, deeds: [[1, () => yard.train.couplers[0]!.destroy()]] };
  },
  'train blown up'() {
    const yard = railway();
    const deed = (): void => {
      // The engine is hidden before it is destroyed, within one deed, so that it goes to pieces
      // while it is not being drawn.
      yard.movers.engine.visible = false;
      yard.train.cars[0]!.destroy();
    };
    return { ...yard, seconds: 32, deeds: [[1, deed]] };
  },
  'tank on the rails'() {
    const yard = railway();
    // The figures of the tank replace those of the yard here; the rockslide merges both instead.
    return { ...yard, isSmooth: false, seconds: 8, figures: tankInTheWay(yard, -92, 5, -130) };
  },
  rockslide() {
    const { x, z } = SITE;
    // The slope rises 0.3 m per metre of z, so downhill is towards smaller z. At the site, z =
    // -40, the ground is at 28; at the tank, 30 m further down, it is at 19.
    const ground = (_x: number, z: number) => 40 + 0.3 * z;
    const yard = mischief({ ground, site: { x, z, yaw: 0, y: rampBase(x, z, 0, ground) } });
    const { rocks, support } = yard.arcade.slide!;
    yard.diary.middle = support.pos;
    const tank = tankInTheWay(yard, x, ground(x, z - 30), z - 30);
    // How hard is luck.
    const isHit = () => 3 * Number(tank['damage, tens']() > 0);
    // Averages how far the rocks have come below the site's z, not below the place where each one
    // started. A rock at z = -55 counts 15.
    const downhill = () => rocks.reduce((sum, { pos }) => sum + z - pos.z, 0) / rocks.length;
    return {
      ...yard,
      seconds: 12,
      figures: { ...yard.figures, 'tank is hit': isHit, 'rocks, m downhill': downhill },
      deeds: [[1, () => support.destroy()]],
    };
  },
  yard() {
    const place = plot();
    const { context } = place;
    const yard = new PhysicsYard({ ...context, position: bySite(0, 0, 0), ground: () => 0, recycle() {} });
    const { barrel, stack } = yard;
    const deeds: Scene['deeds'] = [
      [1, () => yard.breakSupport()],
      [3, () => barrel.blast(barrel.pos.clone().add(new Vector3(0, -0.5, -3)), 12, 60)],
      [5, () => stack[0]!.blast(stack[0]!.pos, 12, 220)],
    ];
    // Cloned before anything happens, as the distance needs the place where the barrel stood at
    // first.
    const lane = barrel.pos.clone();
    return {
      ...place,
      seconds: 8,
      step: inSteps(place.step, (dt) => yard.update(dt)),
      movers: { beam: yard.beam.m, cargo: yard.cargo.m, barrel: barrel.m, crate: stack[0]!.m },
      figures: { 'barrel, m away': () => barrel.pos.distanceTo(lane), 'crates moved': () => yard.state().stackMoved },
      deeds,
    };
  },
  coop() {
    // The bed of the river is at -3 and the land at 1, which puts the coop at 1.04 just above the
    // land.
    const yard = plot({ ground: (x) => (isWet(x) ? -3 : 1) });
    const coop = new ChickenCoop(
      {
        ...yard.context,
        registerBird: yard.context.register,
        // The flock joins the updatables of the yard, while single birds go through register like
        // other entities.
        registerFlock: (flock) => void yard.updatables.push(flock),
      },
      { ...SITE, y: 1.04 },
      { seed: 7, half: 190 },
    );
    const { flock } = coop;
    // Makes a figure out of a measure for one bird: the mean over the flock as it is at that
    // moment.
    const overBirds = (measure: (bird: (typeof flock.birds)[0]) => number) => () =>
      flock.birds.reduce((sum, bird) => sum + measure(bird), 0) / flock.birds.length;
    // Normalising a velocity of zero gives zero, so a bird at rest adds 0 to the look ahead, and
    // one that moves straight forward adds 4. A low mean may thus come from resting birds as well
    // as from birds going sideways.
    const figures = {
      'birds, m away': overBirds(({ pos }) => pos.distanceTo(yard.diary.middle)),
      'birds in the water': () => flock.birds.filter(({ pos }) => isWet(pos.x)).length,
      'birds afraid': overBirds(({ panic }) => 4 * panic),
      'birds look ahead': overBirds(
        ({ forward, body }) => 4 * forward.dot(new Vector3().copy(body.velocity).normalize()),
      ),
      'birds in the air, tenths': overBirds(({ grounded }) => 10 * Number(!grounded)),
    };
    const scare = (): void => {
      // Each chicken gets a blast at its own position, so all of them are reached however far they
      // have scattered in 20 seconds.
      for (const thing of yard.entities) if (thing.kind === 'chicken') thing.blast!(thing.pos, 9, 60);
    };
    const deeds: Scene['deeds'] = [
      [1, () => coop.blast(coop.partCentre(coop.parts.get(coop.gate)!), 3, 60)],
      [20, scare],
    ];
    return { ...yard, seconds: 32, figures, deeds };
  },
  iceberg() {
    const yard = plot();
    const player = bySite(0, 0, 60);
    // Counts what the gate reports. open and enter add up, but drained keeps only the latest
    // amount, times ten: 0.5 and then 0.2 reads 2.
    const told = { open: 0, drained: 0, enter: 0 };
    const site = { ...SITE, id: 'underworld', name: '', hint: '', r: 24 };
    const gate = new UnderworldGate(
      {
        ...yard.context,
        player: () => player,
        open: () => void told.open++,
        drain: (_site, amount) => {
          told.drained = 10 * amount;
        },
        enter: () => void told.enter++,
      },
      site,
    );
    return {
      ...yard,
      // Reads the same site object the gate was given, so whatever the gate writes into its name
      // or hint shows here.
      texts: () => [site.name, site.hint],
      seconds: 16,
      // Its owner steps it whether it lives or not.
      step: inSteps(yard.step, (dt) => gate.update(dt)),
      movers: { shaft: gate.shaft, glow: gate.glow, foam: gate.foam },
      figures: { open: () => told.open, drained: () => told.drained, 'goes down': () => told.enter },
      deeds: [
        [1, () => gate.blast(gate.pos, 20, 400)],
        // The funnel is not there yet.
        [2, () => player.copy(bySite(5, -1, 0))],
      ],
    };
  },
  'big rocket': () => ({ ...bigRocket(), seconds: 32 }),
  'big rocket without its power'() {
    const yard = bigRocket();
    const { generator, pad } = yard;
    // It stays where it is, as long as it has something to stand on.
    const deeds: Scene['deeds'] = [
      [1, () => generator.release(generator.core)],
      [6, () => pad.release(pad.deck)],
    ];
    return { ...yard, seconds: 16, deeds };
  },
  'big rocket without its pad'() {
    const yard = bigRocket();
    return { ...yard, seconds: 16, deeds: [[1, () => yard.pad.release(yard.pad.deck)]] };
  },
  'big rocket loses a stage'() {
    const yard = bigRocket();
    const [, second] = yard.rocket.stages;
    return { ...yard, seconds: 16, deeds: [[1, () => yard.rocket.release(second!)]] };
  },
  'big rocket loses its engines'() {
    const yard = bigRocket();
    const { rocket } = yard;
    // slice makes a list of its own, so the five are settled before the first release and cannot
    // shift if releasing changes rocket.engines.
    const lose = () => rocket.engines.slice(0, 5).map((engine) => rocket.release(engine));
    return { ...yard, seconds: 16, deeds: [[7, lose]] };
  },
  'pocket rocket'() {
    const yard = pocketRocket();
    yard.player.copy(bySite(0, 0, 70));
    return { ...yard, seconds: 8 };
  },
  'tower beside the pocket rocket'() {
    const yard = pocketRocket();
    return { ...yard, seconds: 12, deeds: [[1, () => yard.tower.release(yard.tower.feet[0]!)]] };
  },
  cruiser: () => ({ ...ship(), seconds: 16 }),
  'cruiser holed'() {
    const yard = ship();
    const { cruiser } = yard;
    const tear = () => cruiser.hulls.slice(0, 4).map((hull) => cruiser.release(hull));
    return { ...yard, seconds: 16, deeds: [[2, tear]] };
  },
  cableway: () => ({ ...cableway(), seconds: 32 }),
  'cableway cut'() {
    const yard = cableway();
    const [station] = yard.cable.supports;
    return { ...yard, seconds: 16, deeds: [[4, () => station!.poles.map((pole) => station!.release(pole))]] };
  },
  'cabin pushed against its station'() {
    const yard = cableway();
    const { cabin, supports } = yard.cable;
    const [, far] = supports;
    const push = () =>
      yard.physics.impulse(cabin.body, cabin.g.position, new Vector3(15000, 0, 0).applyQuaternion(cabin.g.quaternion));
    const deeds: Scene['deeds'] = [
      [0, () => far!.poles.map((pole) => far!.release(pole))],
      [2, push],
    ];
    return { ...yard, seconds: 8, deeds };
  },
  airship: () => ({ ...airship(), seconds: 48 }),
  'airship between hills and the edge of the map'() {
    // The ground jumps from 0 to 50 at z = 0, and the ship starts 20 m before that step. It also
    // starts at x = 150, only 50 m short of the half of 200 it was given.
    const ground: HeightAt = (_x, z) => (z > 0 ? 50 : 0);
    const yard = airship({ ground, x: 150 });
    const { position } = yard.ship.g;
    const overGround = () => position.y - ground(position.x, position.z);
    return { ...yard, seconds: 96, figures: { 'm over the ground': overGround, 'm east': () => position.x - 150 } };
  },
  'airship pushed'() {
    const yard = airship();
    const { ship, physics } = yard;
    // This push runs along the x axis of the world, whichever way the ship is heading.
    const push = () => physics.impulse(ship.body, ship.above(6), new Vector3(6000, 0, 0));
    return { ...yard, seconds: 16, deeds: [[2, push]] };
  },
  'airship holed'() {
    const yard = airship();
    return { ...yard, seconds: 16, deeds: [[2, () => yard.ship.hitDamage(90)]] };
  },
  'airship blown up'() {
    const yard = airship();
    return { ...yard, seconds: 16, deeds: [[2, () => yard.ship.blast(yard.ship.pos, 15, 400)]] };
  },
  airlift: () => ferry(flight()),
  'airlift on a planet': () => ferry(planetFlight()),
  car: () => ({ ...vehicle('car'), seconds: 16 }),
  'car on its route': () => ({
    ...vehicle('car', true, [bySite(0, 0, 30), bySite(40, 0, 30), bySite(40, 0, 0)]),
    seconds: 16,
  }),
  carrier: () => ({ ...vehicle('apc'), seconds: 16 }),
  'truck before a tree'() {
    const yard = vehicle('truck');
    const { made, physics } = yard;
    // Rotates first and adds the position afterwards: 20 m along the truck's own z and 2 m up. The
    // other way round, the position itself would be turned about the origin.
    const way = new Vector3(0, 2, 20).applyQuaternion(made.g.quaternion).add(made.pos);
    physics.block(physics.compound(way, made.g.quaternion), { x: 1, y: 4, z: 1 }, { x: 0, y: 0, z: 0 });
    return { ...yard, isSmooth: false, seconds: 32 };
  },
  'tanker blown up'() {
    const yard = vehicle('tanker', false);
    return { ...yard, seconds: 8, deeds: [[1, () => yard.made.blast(bySite(3, 1, 0), 10, 400)]] };
  },
};

// These entries must be added before test.each below reads takes, or they would get no test.
for (const [id, tree] of [
  ['sawmill', 'pine'],
  ['watergarden', 'topiary'],
  ['giantyard', 'baobab'],
] as const) {
  takes[`chain of the ${id}`] = () => {
    const yard = plot();
    const { target, entities } = buildChainSite(yard.context, { ...SITE, id, tree } as never);
    // Sums the parts over all entities of the site, so the figure also covers what falls in
    // neighbours of the target.
    const standing = () => entities.reduce((sum, { parts }) => sum + parts.size, 0);
    const whole = standing();
    const begin = () => {
      target.entity.release(target.id);
      target.entity.settle();
    };
    return { ...yard, seconds: 12, figures: { 'parts lost': () => whole - standing() }, deeds: [[1, begin]] };
  };
}

// The name of a film is that of its take with hyphens for spaces: big rocket becomes big-rocket.
test.each(Object.entries(takes))('%s', async (name, take) => {
  await expectFilm(name.replaceAll(' ', '-'), take());
});
