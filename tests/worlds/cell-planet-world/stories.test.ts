/*
 * Plays out scenes on a cell planet in steps of 1/60 s and hands named moments of them to a
 * `Story`. One game is started for the whole run, and before each test `arrive` builds a fresh
 * world on that game's context and points `at` and `story` to it. A test moves the tank, hits or
 * shoots something, lets time run with `at.pass`, notes what there is to see and awaits
 * `story.end` last; the final test compares measured motion with a known text instead. The game,
 * its player and its pressed keys are shared by the tests, so a test has to undo whatever `arrive`
 * does not reset.
 */
import { DirectionalLight, Vector3 } from 'three';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CellPlanetContext } from '../../../src/engine/contracts/world-context';
import { fibonacciDirection } from '../../../src/math/golden-spiral';
import { centroidOf, visitVertices } from '../../../src/models/kit/mesh-vertices';
import { CellPlanetWorld } from '../../../src/worlds/cell-planet-world';
import { pumpPhase } from '../../../src/worlds/cell-planet-world/shell/currents/pump-cycle';
import type { PlanetBioActor } from '../../../src/worlds/cell-planet-world/surface/encounters/planet-bio-actor';
import { board, driveTo, putDown, shootAt } from '../../play/bots/threat-bot';
import { type PlanetGame, planetGame } from '../../play/games/planet-game';
import { expectKnown } from '../../play/picture';
import { stirringOf } from '../../play/stirring';
import { type Shot, Story } from './story';

/**
 * Written once in `beforeAll` and then only a source of shared parts: its world has been left, so
 * tests must go through `at`.
 */
let first: PlanetGame;
let at: PlanetGame;
let story: Story;

beforeAll(async () => {
  first = await planetGame();
  first.game.godMode.set(true);
  first.world.leave();
});

/** Each on a planet of its own: what one leaves behind would be seen in the next. */
function arrive(settings: Partial<CellPlanetContext> = {}): void {
  const { game, host, camera } = first;
  const { ctx } = first.world;
  // A new event target per world keeps listeners that an earlier world put on its own target from
  // hearing this one. It stands before `settings` in the spread below, so a test could still
  // override it.
  const supplies = { ...ctx.supplies, events: new EventTarget() };
  let expectsShadows = false;
  const compile = vi.spyOn(game.stage.renderer, 'compile').mockImplementation((_things, _camera, scene) => {
    scene?.traverse((node) => {
      expectsShadows ||= node instanceof DirectionalLight && node.castShadow;
    });
    return new Set();
  });
  // `settings` is spread last and so wins over the shared context. With `quality: () => 0`, as in
  // the phone test, the check below expects no shadow light, as 0 > 0 is false.
  const world = new CellPlanetWorld({ ...ctx, supplies, ...settings });
  compile.mockRestore();
  const { planet } = world;
  // Otherwise the first frame would compile everything again, and the player would wait for it.
  expect(expectsShadows, 'shaders are compiled for the shadows to come').toBe(world.ctx.quality() > 0);
  world.enter();
  world.relocate([0, 1, 0], [0, 0, 1]);
  // Until their turn comes.
  for (const raider of planet.raiders.entities) raider.cooldown = Number.POSITIVE_INFINITY;
  // The spread keeps the shared game parts, while `pass` and `draw` are replaced because they have
  // to close over the new world and not the one that was left.
  at = {
    ...first,
    world,
    planet,
    // Seconds are rounded to whole steps: 0.05 gives 3, 1.65 gives 99. The condition is asked
    // before a step, so nothing moves if it holds at the start. When time runs out first, the loop
    // just ends without a failure, and the caller goes on with whatever state there is.
    pass(seconds, beforeStep) {
      for (let step = 0; step < Math.round(seconds * 60) && beforeStep?.() !== true; step++) world.step(1 / 60);
    },
    draw: () => world.render(host.createRenderer({ antialias: false, pixelRatio: 1 }), camera),
  };
  // The player outlives the world, so the damage and reload time of the last test would otherwise
  // come along. Ammunition and power are set through the shared context for the same reason.
  Object.assign(game.player, { hp: game.player.hpMax, reload: 0 });
  ctx.selectAmmo('ap');
  ctx.setPower(0.75);
  at.pass(1);
  // Comes last, since the story is handed `at`, which must already stand for the new and entered
  // world.
  story = new Story(at);
}

beforeEach(() => arrive());

afterEach(() => at.world.leave());

/**
 * Up means away from the origin, the planet's centre: a place at length 100 with height 5 comes
 * out at length 105 in the same direction. A negative height goes down, and the place itself is
 * left unchanged.
 */
const over = (place: Vector3, height: number): Vector3 => place.clone().setLength(place.length() + height);

/** So many m beside a place and above it, on the side to which the turn leads (rad). */
function beside(place: Vector3, away: number, height: number, turn = 0): Vector3 {
  // The cross product is at right angles to the place, so it lies along the ground there; turning
  // it about the place's own direction picks the side. A place parallel to (0.3, 0.2, 1) would
  // give a zero vector and thus no side.
  const aside = new Vector3(0.3, 0.2, 1).cross(place).applyAxisAngle(place.clone().normalize(), turn);
  // The step aside is straight and leaves the sphere a little: from length 100, 30 m aside ends at
  // about 104.4, and the height is added to that.
  return over(aside.setLength(away).add(place), height);
}

/**
 * Without a height the view is half as high as it is far: 12 m aside means 6 m up. The turn stays
 * 0, so pictures of an unmoved place are taken from the same side. The point beside is worked out
 * at the call, so a moving target needs a new call per picture.
 */
const closeUp = (place: Vector3, away: number, height = away / 2): Shot => [beside(place, away, height), place];

/** Puts the tank down so many m from a place, with its nose to it. */
function stand(place: Vector3, away: number, turn = 0): void {
  putDown(at, beside(place, away, 0, turn), place);
  at.pass(0.5);
}

/** In the middle of what the gun can reach of a creature's core. */
function openCore({ rig }: PlanetBioActor): Vector3 {
  // The gun must be laid on the core before `launch` is asked, as the origin of the shot is read
  // from the aimed gun.
  at.world.aimAt(rig.weakPoint.getWorldPosition(new Vector3()));
  const { origin } = at.world.launch();
  const open: Vector3[] = [];
  visitVertices([rig.weakPoint], (vertex) => {
    // A negative share in `lerp` leads past the vertex: one 50 m from the origin is tried with a
    // line of 51 m. A line ending exactly on the surface could stop short of it. Vertices whose
    // contact is not on a weak part are dropped.
    const contact = at.planet.targetSearch.contact(origin, vertex.clone().lerp(origin, -0.02));
    if (contact?.weak) open.push(contact.point);
  });
  // The middle itself may lie in a gap or behind cover, so the reachable point nearest to it is
  // taken. At least one point has to be open, or the result would be undefined.
  const middle = centroidOf(open);
  return open.sort((one, other) => one.distanceTo(middle) - other.distanceTo(middle))[0]!;
}

test('the cameras show the tank and the land ahead, and a shell on its way', async () => {
  const { game, world, planet, pass } = at;
  story.note('near');
  world.cycleCamera();
  story.note('high');
  await story.paintView('high');
  world.cycleCamera();
  story.note('atlas');
  await story.paintView('orbit');
  world.cycleCamera();
  game.player.elev = -0.12;
  // The key is held only while the moment is noted. `arrive` does not touch the keys, so one left
  // down would still be down in the next test.
  game.input.keys.ShiftLeft = true;
  story.note('through the scope');
  game.input.keys.ShiftLeft = false;
  const { forward } = planet.tank.frame();
  world.aimAt(planet.terrain.surfacePoint(game.player.pos.clone().addScaledVector(forward, 30)));
  world.fire();
  const { round } = planet.gunnery.shots.latest!;
  // Copied at once, because `round.p` is read again below as the place where the shell has ended
  // up.
  const muzzle = round.p.clone();
  pass(0.1);
  story.note('on its way');
  story.noteAir('at the muzzle', muzzle);
  // Runs until the shell is spent, for 3 s at most. The pulse is then read only three steps later,
  // while it is still strong.
  pass(3, () => !round.alive);
  pass(0.05);
  expect(planet.lifeMotion.pulseAt(round.p), 'the tissue shivers').toBeGreaterThan(0.3);
  story.noteAir('its flash', round.p);
  pass(0.1);
  story.note('struck', closeUp(round.p, 12));
  story.noteAir('its spray', round.p);
  pass(0.5);
  story.noteAir('drifts off', round.p);
  game.player.elev = -0.2;
  // The key stays down through both passes, 96 and 99 steps or 3.25 s together; the picture in
  // between shows the charge about halfway.
  game.input.keys.KeyL = true;
  pass(1.6);
  story.note('the laser charges');
  pass(1.65);
  game.input.keys.KeyL = false;
  pass(0.1);
  const blast = new Vector3(...planet.blasts.blastEvents[0]!.position);
  story.note('it has fired', closeUp(blast, 30));
  story.noteAir('its blast', blast);
  await story.end('arrival');
});

test('a shell goes round the planet, as the sight has promised', async () => {
  const { game, world, planet, pass } = at;
  // Tests a place and also sets it up. `pass` returns undefined, so `??` goes on to `presetOrbit`,
  // after a second on the new spot. If `relocate` refuses, neither runs.
  const isFree = (place: Vector3) => world.relocate(place.toArray()) && (pass(1) ?? world.presetOrbit());
  // `some` stops at the first of the 40 directions that works, and so leaves the tank there with
  // its sight set. The rest of the test builds on that side effect.
  expect(Array.from({ length: 40 }, (_, index) => fibonacciDirection(index, 40)).some(isFree)).toBe(true);
  story.note('the sight is set');
  world.fire();
  const { round } = planet.gunnery.shots.latest!;
  // Or the line of the next shot would lie over its trail.
  game.player.ty += 1.5;
  pass(6);
  story.note('in orbit', closeUp(round.p, 12, 3));
  await story.paint('shell', closeUp(round.p, 2.5, 1));
  const follow = vi.spyOn(world.ctx, 'followEnabled').mockReturnValue(true);
  story.note('the camera flies with it');
  await story.paintView('flight');
  follow.mockRestore();
  world.toggleAtlas();
  story.note('from orbit');
  world.toggleAtlas();
  // A full turn is 2π, about 6.283 rad, so 6.4 means the shell has gone slightly more than once
  // round.
  pass(90, () => round.angularTravel > 6.4);
  story.note('has come round');
  await story.end('orbit');
});

test('a shot-up tank smokes, limps and is mended on the spot', async () => {
  const { game, pass } = at;
  const { trackDamage } = game.combat;
  // Two seconds under way and one to roll out. The same drive before and after the damage makes
  // the two pictures comparable.
  const drive = (): void => {
    game.input.keys.KeyW = true;
    pass(2);
    game.input.keys.KeyW = false;
    pass(1);
  };
  drive();
  story.note('whole');
  trackDamage.health[0] = 0;
  game.player.combat.modules.engine = 30;
  drive();
  story.note('limps', closeUp(game.player.pos, 9, 4));
  story.noteAir('smokes', game.player.pos);
  // Mending takes place while the key is held, so it stays down for the whole 12 s and is let go
  // before the picture.
  game.input.keys.KeyF = true;
  pass(12);
  game.input.keys.KeyF = false;
  story.note('mended', closeUp(game.player.pos, 9, 4));
  await story.end('damaged');
});

test('a pump breathes, and shows and tells it', async () => {
  const { planet, pass } = at;
  const pump = planet.pumps.entities[0]!;
  const shot: Shot = [pump.point(3, -24, 11), pump.point(0, 0, 3)];
  putDown(at, pump.point(-7, -30), pump.aimPoint());
  // The window is 0.02 s wide and a step lasts about 0.0167 s, so a phase running at the clock's
  // pace cannot jump over it. A narrower window could be missed, and the 13 s would run out.
  const waitFor = (second: number) => pass(13, () => Math.abs(pumpPhase(planet.clock.time).local - second) < 0.01);
  // Object keys keep their written order, and the seconds rise, so the four moments follow one
  // another within a cycle.
  for (const [moment, second] of Object.entries({ inhales: 1.5, swells: 4.8, ejects: 5.6, rests: 9 })) {
    waitFor(second);
    story.note(moment, shot);
    if (moment === 'swells') await story.paint('pump', shot);
  }
  pump.hit(5);
  pass(0.05);
  story.note('is hit', shot);
  pass(0.6);
  story.note('has calmed down', shot);
  waitFor(0.1);
  shootAt(at, pump.aimPoint());
  story.note('charged', shot);
  // What is left is read at this moment, as the earlier hit and the shot may have changed it.
  pump.hit(pump.hp);
  pass(0.3);
  story.note('is broken', shot);
  await story.end('pump');
});

test('a carrier passes, is hit and bursts over the stream', async () => {
  const { planet, pass } = at;
  const carrier = planet.traffic.entities[0]!;
  // A function, since the carrier flies on: a shot made once would keep looking from where the
  // carrier used to be.
  const below = (): Shot => [beside(carrier.pos, 26, -6), carrier.pos];
  board(at, carrier.id);
  pass(3);
  story.note('takes the tank along');
  // Goes back along the flight by four seconds of its speed, for example 20 m at 5 m/s, so the
  // tank stands behind the carrier and faces it.
  putDown(at, planet.traffic.predict(carrier.id)!.position.addScaledVector(carrier.body.velocity, -4), carrier.pos);
  pass(0.1);
  story.note('passes', below());
  await story.paint('carrier', below());
  // Leaves a single point, so the carrier is seen hurt but flying; the `hit(1)` further down takes
  // that last one.
  carrier.hit(carrier.hp - 1);
  pass(0.05);
  story.note('is hit', below());
  pass(0.5);
  story.note('flies on', below());
  carrier.hit(1);
  pass(0.3);
  story.note('bursts', below());
  story.noteAir('its spray', carrier.pos);
  pass(3);
  story.note('spills', closeUp(planet.circulation.spills[0]!.position, 28));
  await story.end('carrier');
});

test('a shore is eaten by its viruses, and its macrophage goes for the tank', async () => {
  const { world, planet, pass } = at;
  const { ecology, enemies } = planet;
  const hub = ecology.hubs[0]!;
  // Made once, because the hub stays put: the whole, half-eaten and lost states are seen from
  // exactly the same point.
  const helix: Shot = closeUp(over(hub.visual.group.position, 5), 17, 3);
  // Picks the first and fourth enemy by position, so this test depends on the order in which they
  // are listed.
  const [driller, , , macrophage] = enemies.entities;
  world.relocate(hub.normal.toArray());
  pass(1);
  story.note('whole', helix);
  // A copy, or a position updated in place would be compared with itself and the distance would
  // stay 0.
  const lair = macrophage!.pos.clone();
  pass(10, () => macrophage!.pos.distanceTo(lair) > 1);
  story.note('the macrophage comes', closeUp(macrophage!.pos, 20));
  pass(30, () => driller!.phase === 'warning');
  pass(0.5);
  story.note('a virus is about to inject', closeUp(driller!.pos, 14));
  await story.paint('driller', closeUp(driller!.pos, 14));
  driller!.hit(5);
  pass(0.05);
  story.note('is hit', closeUp(driller!.pos, 14));
  pass(30, () => macrophage!.phase === 'warning');
  // The aim is given as a function, so the open spot can be worked out when it is needed and not
  // once beforehand; the macrophage moves, and so does what the gun can reach.
  shootAt(at, () => openCore(macrophage!));
  story.note('the macrophage: its core is hit', closeUp(macrophage!.pos, 20));
  // The phases are listed in the order they are awaited. If the warning still lasts, the first
  // wait ends at once, without a step.
  for (const phase of ['warning', 'closing', 'captured'] as const) {
    pass(30, () => macrophage!.phase === phase);
    pass(0.2);
    story.note(`the macrophage: ${phase}`, closeUp(macrophage!.pos, 20));
    if (phase === 'closing') await story.paint('macrophage', closeUp(macrophage!.pos, 12));
  }
  // Two equal bites of 60 at the same pore: the first leaves the half-eaten state, the second the
  // lost one.
  ecology.damageDna(60, hub.pores[0]!.id, 'test');
  pass(0.1);
  story.note('half eaten', helix);
  ecology.damageDna(60, hub.pores[0]!.id, 'test');
  pass(0.1);
  story.note('lost', helix);
  for (const actor of [driller!, macrophage!]) {
    actor.hit(500);
    pass(0.2);
    story.note(`the ${actor.kind} in pieces`, closeUp(actor.pos, 14));
  }
  await story.end('shore');
});

test('a site is won back, pays with its ATP, and mends the tank', async () => {
  const { game, world, planet, pass } = at;
  const site = planet.activities.sites.find(({ kind }) => kind === 'open')!;
  const infection = site.infection!;
  const [raider] = planet.activities.raiders(site);
  const receptor = closeUp(over(site.position, 4), 11, 3);
  stand(site.position, 9);
  story.note('held', receptor);
  raider!.hit(500);
  stand(infection.pos, 30);
  story.note('its clot lies ahead');
  // A light hit comes first to show the clot reacting; the 500 further down is meant to finish it
  // whatever it has left.
  infection.hit(10);
  pass(0.1);
  story.note('its clot is hit', closeUp(infection.pos, 11, 3));
  await story.paint('clot', closeUp(infection.pos, 11, 3));
  infection.hit(500);
  pass(0.5);
  story.note('its clot bursts', closeUp(infection.pos, 11, 3));
  stand(site.position, 9);
  story.note('won', receptor);
  await story.paint('receptor', receptor);
  // The three moments below come from the same `interact` call. Only the state differs, which
  // starts here with 4 energy and 50 hit points and is changed by the calls themselves.
  planet.metabolism.energy = 4;
  game.player.hp = 50;
  for (const moment of ['two taken', 'mended', 'nothing to do']) {
    world.interact();
    pass(0.1);
    story.note(moment, receptor);
  }
  game.player.hp = game.player.hpMax;
  planet.interactables.registry.get(`physical-${site.id}`)!.hit(500);
  pass(0.3);
  story.note('its receptor is broken', receptor);
  await story.end('site');
});

test('the defended DNA dwindles before the eyes', async () => {
  const { planet, pass } = at;
  const { activities } = planet;
  const site = activities.sites.find(({ kind }) => kind === 'defend')!;
  stand(site.position, 9);
  // The damage adds up: nothing, then 15, then 105 in all. Zero is skipped, so the first picture
  // shows the DNA before any call.
  for (const [moment, damage] of Object.entries({ whole: 0, eaten: 15, lost: 90 })) {
    if (damage > 0) activities.damageDna(damage, site.poreId!, 'test');
    pass(0.1);
    story.note(moment, closeUp(over(site.position, 6), 13, 3));
  }
  activities.raiders(site)[0]!.hit(500);
  stand(activities.actors(site)[0]!.pos, 25);
  story.note('its foes lie ahead');
  const [pore] = site.wave!.pores as readonly { normal: Vector3 }[];
  story.note('its pore', closeUp(planet.terrain.surfacePoint(pore!.normal), 9, 7));
  for (const foe of activities.actors(site)) foe.hit(500);
  pass(0.5);
  story.note('won back without its DNA');
  await story.end('defended');
});

test('a raider aims, fires, is hit and goes to pieces', async () => {
  const { planet, pass } = at;
  const raider = planet.raiders.entities[0]!;
  const eye = raider.aimPoint();
  // Looks from the raider's eye to a point 2 m above the spot where the tank might stand, so a
  // spot behind a rise is passed over.
  const sees = (turn: number): boolean => planet.raiders.lineOfSight(eye, beside(raider.pos, 45, 2, turn));
  // Six turns of 0 to 5 rad, about 57° apart, go nearly round the raider. If none has a clear
  // view, `find` gives undefined, and `stand` falls back to its default turn of 0.
  stand(raider.pos, 45, [0, 1, 2, 3, 4, 5].find(sees));
  // `arrive` has set this to infinity for the raiders; a finite value wakes this one alone.
  raider.cooldown = 2;
  pass(0.5);
  story.note('patrols', closeUp(raider.pos, 11));
  pass(30, () => raider.phase === 'aim');
  pass(1);
  story.note('aims', closeUp(raider.pos, 11));
  await story.paint('raider', closeUp(raider.pos, 11));
  pass(5, () => raider.phase === 'evade');
  pass(0.05);
  story.note('fires', closeUp(raider.pos, 11));
  story.noteAir('at its muzzle', raider.gun.muzzle);
  raider.hit(20);
  pass(0.05);
  story.note('is hit', closeUp(raider.pos, 11));
  pass(0.6);
  story.note('recovers', closeUp(raider.pos, 11));
  stand(raider.pos, 7);
  for (let line = 0; line < 72 && !raider.combat.ammoCookoff; line++) {
    const aim = over(raider.pos, 0.8 + 0.4 * (line % 4));
    const from = beside(raider.pos, 7, 1, (Math.PI * Math.floor(line / 4)) / 9);
    // Has to come before the direction is worked out, because `aim.sub(from)` turns `aim` itself
    // into that direction.
    const contact = raider.segmentContact(from, aim);
    const direction = aim.sub(from).normalize();
    // `Object.assign` returns the raider, so one statement restores its full strength and sets the
    // ammunition to 30. Otherwise the many tries would add up and could destroy it before its
    // ammunition is hit.
    Object.assign(raider, { hp: raider.maxHp }).combat.modules.ammo = 30;
    if (contact) raider.hit(30, contact.point, { ...contact, source: 'direct', ammo: 'needle', direction });
    pass(1 / 60);
  }
  pass(0.05);
  story.note('its ammunition burns', closeUp(raider.pos, 11));
  raider.hit(500);
  pass(0.2);
  story.note('in pieces', closeUp(raider.pos, 14));
  story.noteAir('its smoke', raider.pos);
  await story.end('raider');
});

test('the creatures draw in when the tank comes', async () => {
  const { planet, pass } = at;
  for (const creature of planet.fauna.entities.slice(0, 3)) {
    // From 50 m the creature is shown undisturbed; the 16 m further down are meant to be close
    // enough to frighten it.
    stand(creature.home, 50);
    pass(1);
    story.note(`${creature.kind} feeds`, closeUp(creature.pos, 7));
    await story.paint(creature.kind, closeUp(creature.pos, 5));
    stand(creature.pos, 16);
    pass(2, () => creature.moving);
    story.note(`${creature.kind} takes fright`, closeUp(creature.pos, 7));
    pass(14, () => creature.phase === 'hide');
    story.note(`${creature.kind} hides`, closeUp(creature.pos, 7));
  }
  await story.end('creatures');
});

test('the devourer waits, closes, holds the tank, burns it and lets it out', async () => {
  const { planet, pass } = at;
  const { devourer } = planet;
  const { centre, home } = devourer;
  const trap = (): Shot => [centre.point(0, -42, 26), centre.point(0, 0, 4)];
  // Starts at 90 m to show the trap waiting, then at 50 m, where it is to notice the tank.
  putDown(at, home.point(0, -90), home.position);
  pass(0.5);
  story.note('waits', [home.point(0, -52, 26), home.point(0, 0, 4)]);
  putDown(at, home.point(0, -50), home.position);
  pass(1);
  story.note('has noticed the tank', trap());
  // Waits until closing has gone on for over 1.5 s, so the picture shows the movement and not its
  // first instant.
  pass(7, () => devourer.phase === 'closing' && devourer.phaseTime > 1.5);
  story.note('closes', trap());
  pass(7, () => devourer.inside);
  pass(0.5);
  story.note('from within');
  pass(2.6);
  story.note('sprays', trap());
  await story.paint('trap', trap());
  for (const part of [devourer.exit, devourer.lysosomes[0]!]) part.hit(10);
  // Only the way out is thin.
  devourer.panels[4]!.hit(130);
  pass(0.05);
  story.note('three of its parts are hit', trap());
  pass(0.5);
  story.note('have calmed down', trap());
  // Fires until the exit gives way, four times at most, so a shot that misses does not spoil the
  // scene.
  for (let shots = 0; shots < 4 && devourer.exit.alive; shots++) shootAt(at, devourer.exit.aimPoint());
  story.note('torn open', trap());
  story.noteAir('its spray', devourer.exit.ground);
  // The goal lies 14 m beyond the exit along its outward direction. The ground point is copied,
  // because `addScaledVector` changes the vector it is called on.
  driveTo(at, devourer.exit.ground.clone().addScaledVector(devourer.exit.out, 14), 25);
  story.note('escaped', trap());
  planet.interactables.registry.get('physical-devourer-tissue')!.hit(500);
  pass(0.3);
  story.note('bursts', trap());
  await story.end('devourer');
});

test('a cell overhead is shot apart, falls and lies there', async () => {
  const { world, planet, pass } = at;
  const cell = planet.fallingCells.cells[0]!;
  world.relocate([0, 1, -0.1]);
  pass(0.2);
  // A height of -5 looks up at the cell from below, and the shot is made anew per picture because
  // the cell falls.
  const shot = (): Shot => [beside(cell.pos, 20, -5), cell.pos];
  story.note('floats', shot());
  for (const part of [...cell.parts.values()].filter(({ kind }) => kind === 'mitochondrion').slice(0, 2))
    cell.hit(95, part.aimPoint(), { partId: part.id });
  pass(0.1);
  story.note('has lost two organelles', shot());
  // Up to twelve hits, with a step after each so that the change of phase can show before the next
  // is dealt.
  for (let shots = 0; shots < 12 && cell.phase === 'floating'; shots++) {
    cell.hit(70, cell.aimPoint());
    pass(1 / 60);
  }
  pass(1);
  story.note('falls', shot());
  pass(10, () => cell.phase === 'wreck');
  pass(0.1);
  story.note('has come down', shot());
  story.noteAir('its dust', planet.terrain.surfacePoint(cell.pos));
  const before = beside(cell.pos, 21, 0);
  // Mirrors the cell through the tank's place, so the tank looks away from it: with the tank at 10
  // and the cell at 4, it faces 16.
  putDown(at, before, before.clone().multiplyScalar(2).sub(cell.pos));
  pass(0.5);
  story.note('lies behind the tank');
  await story.end('falling-cell');
});

test('on a weak phone all is there, in plainer shapes', async () => {
  // `beforeEach` has already entered a world, which must be left before another is entered;
  // `afterEach` then leaves the second one.
  at.world.leave();
  arrive({ quality: () => 0, mobileDevice: true });
  const { planet, pass } = at;
  const [amoeba, vesicle, polyp] = planet.fauna.entities;
  const carrier = planet.traffic.entities[0]!;
  story.note('near');
  for (const creature of [amoeba!, vesicle!, polyp!]) {
    stand(creature.home, 50);
    pass(1);
    story.note(creature.kind, closeUp(creature.pos, 7));
  }
  story.note('a carrier', [beside(carrier.pos, 26, -6), carrier.pos]);
  await story.end('phone');
});

test('a tree is felled', async () => {
  const { planet, pass } = at;
  const tree = [...planet.interactables.registry.values()].find(({ kind, alive }) => kind === 'planet-tree' && alive)!;
  const foot = tree.entry.position.clone();
  const shot = closeUp(over(foot, 4), 16, 2);
  stand(foot, 30);
  story.note('stands', shot, true);
  // The blow points from the foot towards the place the picture is taken from, so its direction is
  // fixed in relation to the view.
  tree.hit(80, over(foot, 3), { direction: shot[0].clone().sub(foot).normalize() });
  pass(1);
  story.note('falls', shot, true);
  await story.end('tree');
});

test('every landscape has its own ground, growth and name', async () => {
  const { world, planet, pass } = at;
  // The first biome is left out; the others are visited after the named locations by means of
  // their `name` and `normal`.
  const biomes = planet.terrain.topography!.biomes.slice(1);
  for (const { name, normal } of [...planet.locations.locations, ...biomes]) {
    world.relocate(normal.toArray());
    pass(0.5);
    story.note(name);
  }
  await story.end('land');
});

test('whatever lives stirs by itself', async () => {
  const { world, planet, pass, draw } = at;
  const { pumps, devourer, ecology, fauna, activities } = planet;
  const places = [
    new Vector3(0, 1, 0),
    pumps.entities[0]!.pos,
    ecology.hubs[0]!.normal,
    devourer.home.point(0, -90),
    fauna.entities[0]!.home,
    activities.sites.find(({ kind }) => kind === 'open')!.position,
  ];
  const stirring = new Map<string, number>();
  for (const place of places) {
    world.relocate(place.toArray());
    pass(2);
    // Three looks of 0.3 s, of which the greatest change counts, so something that happens to rest
    // during one look is still recorded.
    for (let look = 0; look < 3; look++) {
      // Draws before the measurement as well as within it, so that both states compared have been
      // through a frame.
      draw();
      const now = stirringOf(planet.scene, () => {
        pass(0.3);
        draw();
      });
      for (const [name, change] of now) stirring.set(name, Math.max(change, stirring.get(name) ?? 0));
    }
  }
  // Of the player's tank, and of what grows round it.
  const others = [...stirring].filter(
    ([name]) => !/^(Blender|T|Recoil|Wheel|tank-|forest-|cell-planet(?!-devourer))/.test(name),
  );
  // Sorting by plain string comparison keeps the text the same whatever the order in which things
  // were met or the language of the machine.
  const lines = others.sort(([a], [b]) => (a < b ? -1 : 1)).map(([name, change]) => `${name} ${change.toPrecision(2)}`);
  // What sways may be at another point of its way, but nothing may suddenly race or creep.
  await expectKnown('planet/stirring', lines.join('\n'), (known) => {
    // Splits at the last space only, since a name may hold spaces itself: "a b 0.12" becomes "a b"
    // and "0.12".
    const before = new Map(known.split('\n').map((line) => line.split(/ (?=\S+$)/) as [string, string]));
    // As e to the power of 1.4 is about 4.06, a known 0.1 allows roughly 0.025 to 0.4. An unknown
    // name gives NaN and a change of 0 gives an infinite or undefined logarithm, and both fail.
    const isAlike = ([name, change]: [string, number]) => Math.abs(Math.log(change / Number(before.get(name)))) < 1.4;
    // Equal counts catch a name that has gone missing, while the check one by one catches a new
    // name or a changed pace.
    return before.size === others.length && others.every(isAlike);
  });
});
