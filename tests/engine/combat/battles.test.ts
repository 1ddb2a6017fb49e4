import { type Object3D, Quaternion, Vector3 } from 'three';
import { test } from 'vitest';
import { ammoCycle } from '../../../src/catalogues/ammunition';
import { Bomber } from '../../../src/engine/combat/enemies/bomber';
import type { ShotRecord } from '../../../src/engine/combat/rounds/shot-record';
import type { EnemyTankEntity } from '../../../src/engine/contracts/battle-context';
import type { ViewState } from '../../../src/engine/contracts/control-state';
import type { ShotEffects, WorldEffects } from '../../../src/engine/contracts/effects';
import type { Sounds } from '../../../src/engine/contracts/sounds';
import { NatureProp } from '../../../src/engine/flat-world/scenery/nature-prop';
import { buildHouse } from '../../../src/engine/structures/buildings/house-builder';
import type { GameRandom } from '../../../src/math/random-streams';
import type { Point3 } from '../../../src/math/vectors';
import type { FleetForms } from '../../../src/models/fleet/fleet-forms';
import { createMeshKit } from '../../../src/models/kit/mesh-kit';
import { Diary, expectFilm, type Scene } from '../structures/film';
import { NO_LUCK } from '../structures/structure-yard';
import { enemyYard } from './enemies/enemy-yard';
import { firingRange, makeTank } from './firing-range';

const spot = (x: number, y: number, z: number): Vector3 => new Vector3(x, y, z);

/** Of degrees in a radian. */
const TENS = 18 / Math.PI;

/** Whatever comes of a battle then hangs on nobody's draws. */
const random = { ...NO_LUCK, int: (_from, to) => to, next: () => 0.3 } as GameRandom;

/** Writes down all that a battle shows, sounds and tells, and in `struck` where something is hit. */
function keepDiary(
  { battle, combat, shotEffects }: ReturnType<typeof firingRange>,
  middle: Vector3,
  struck: Vector3[],
): Diary {
  const diary = new Diary();
  diary.middle = middle;
  const behindRound = (place: Point3): number => {
    const [round] = combat.projectiles.projectiles;
    return round
      ? round.p
          .clone()
          .sub(place as Vector3)
          .dot(round.v) / round.v.length()
      : 0;
  };
  const { explode, detach } = battle;
  battle.detach = (piece, velocity, spin) => {
    diary.noteRelease(piece, velocity, spin);
    return detach(piece, velocity, spin);
  };
  battle.explode = (at, radius, damage, power = 1, spec = {}) => {
    struck.push(new Vector3().copy(at));
    diary.note(`burst of ${radius} m`, at);
    diary.noteOrder('burst', radius, damage, power, `hole ${spec.crater ?? 1}`);
    return explode(at, radius, damage, power, spec);
  };
  Object.assign<WorldEffects, Partial<WorldEffects>>(battle.effects, {
    // By their colours: a flame at the muzzle, a tracer and the dust behind a tank each go their own way.
    spawnParticle(x, y, z, vx, up, vz, red, green, blue, opacity, size, life, { add = true } = {}) {
      const tint = [red, green, blue].map((part) => Math.round(9 * part)).join('');
      const kind = `${add ? 'glow' : 'haze'} ${tint}`;
      diary.note(kind, { x, y, z }, 1, {
        'm/s along': Math.hypot(vx, vz),
        'm/s up': up,
        'm behind a round': behindRound({ x, y, z }),
      });
      diary.noteOrder(kind, opacity, size, 'm', life, 's');
    },
    smokePuff(at, size) {
      diary.note('smoke', at, 1, { 'm north': Math.max(0, at.z - middle.z) });
      diary.noteOrder('smoke', size);
    },
    firePuff(at, size) {
      diary.note('flames', at);
      diary.noteOrder('flames', size);
    },
    sparkBurst(at, isBig) {
      struck.push(new Vector3().copy(at));
      diary.note(isBig ? 'bright sparks' : 'sparks', at);
    },
    addShake: (amount) => diary.note('shakes, tenths', undefined, 10 * amount),
    stampTrack: (x, z, yaw, isDeep) =>
      diary.note(isDeep ? 'deep prints' : 'prints', { x, y: middle.y, z }, 1, { 'tens of ° to the left': yaw * TENS }),
  });
  Object.assign<Sounds, Partial<Sounds>>(battle.sound, {
    att: (away) => 1 / (1 + away / 50),
    n(seconds, from, to, gain) {
      diary.note('noises', undefined, 1, { 'loud, %': 100 * gain });
      diary.noteOrder('noise', seconds, from, to);
    },
    tone: (...sound) => diary.noteOrder('tone', ...sound),
    hit: (away) => diary.note('clangs', undefined, 1, { 'm off': away }),
    boom: (away, size) => diary.note('booms', undefined, 1, { 'm off': away, 'size, tenths': 10 * size }),
    shot: () => diary.note('shots'),
  });
  Object.assign(battle.feed, {
    reward: (points: number, text: string) => diary.note(`+ ${text}`, undefined, points / 10),
    message: (text: string) => diary.note(`» ${text}`),
  });
  Object.assign(battle.replay, { mark: (at: Vector3) => diary.note('filmed', at) });
  Object.assign<ShotEffects, Partial<ShotEffects>>(shotEffects, {
    trail: ({ p }) => diary.note('trails', p),
    open: (at) => diary.note('openings', at),
    impact: (at, { id }, way) => diary.note(`impacts of ${id}`, at, 1, { 'm/s down': -way.y }),
  });
  return diary;
}

/** Between where a round flies and where the nose of its model points, in tens of degrees. */
function askew({ m, v }: ShotRecord): number {
  const nose = m.userData.shape ? spot(0, 0, 1) : spot(0, 1, 0);
  return TENS * nose.applyQuaternion(m.quaternion).angleTo(v);
}

/** What such a battle is for the film: its tanks lose hull and modules, its player reads what he has hit. */
function filmOf(range: ReturnType<typeof firingRange>, seconds: number, middle: Vector3, foe?: EnemyTankEntity): Scene {
  const { battle, combat, page, player, registry, flags, view } = range;
  const struck: Vector3[] = [];
  const hullOf = { player: player.hp, foe: foe?.hp ?? 0 };
  const modulesLost = ({ combat: state }: Pick<EnemyTankEntity, 'combat'>): number =>
    Object.values(state?.modules ?? {}).reduce((sum, health) => sum + (100 - health) / 10, 0);
  flags.started = true;
  const lookedAt = (read: (impact: NonNullable<ViewState['impactFollow']>) => number) => () =>
    view.impactFollow ? read(view.impactFollow) : 0;
  const awayFrom = (place: Vector3) => (at: Vector3) => place.distanceTo(at);
  const told = (figure: RegExp) => () => Number(figure.exec(page.texts.get('hit-report-detail') ?? '')?.[1] ?? 0) / 10;
  return {
    seconds,
    step: range.step,
    diary: keepDiary(range, middle, struck),
    debris: combat.debrisPool.items,
    scene: battle.scene,
    physics: range.physics,
    texts() {
      if (Number(page.styles.get('hit-report opacity') ?? 0) === 0) return [];
      const [title = '', detail = ''] = ['title', 'detail'].map((part) => page.texts.get(`hit-report-${part}`));
      return [title, ...detail.split(' · '), `in the colour of a ${page.attributes.get('hit-report data-kind')}`];
    },
    figures: {
      'player: hull lost, tens': () => (hullOf.player - player.hp) / 10,
      'player: modules lost, tens': () => modulesLost(player),
      'player: tracks lost, tenths': () => {
        const { left, right } = combat.trackDamage.state();
        return 10 * (2 - left - right);
      },
      'foe: hull lost, tens': () => (foe ? (hullOf.foe - foe.hp) / 10 : 0),
      'foe: modules lost, tens': () => (foe ? modulesLost(foe) : 0),
      'hits counted': () => battle.score.stats.hits,
      'he is told: armour, cm': told(/БРОНЯ (\d+)/),
      'he is told: shell, cm': told(/СНАРЯД (\d+)/),
      'he is told: hull lost, tens': told(/−(\d+)/),
      'the camera stays at an impact': () => (view.impactFollow ? 9 : 0),
      'the camera looks beside it, dm': lookedAt(({ position }) => 10 * Math.min(...struck.map(awayFrom(position)))),
      'the camera looks down, tenths': lookedAt(({ direction }) => (-10 * direction.y) / direction.length()),
      'the camera expects a burst, m': lookedAt(({ R }) => R),
      fires: () => registry.hazards.length,
      'fires: s left': () => Math.max(0, ...registry.hazards.map(({ t }) => t)),
      'fires: m wide': () => Math.max(0, ...registry.hazards.map(({ s }) => s)),
      'rounds in the air': () => combat.projectiles.projectiles.length,
      'fly askew, tens of degrees': () => Math.max(0, ...combat.projectiles.projectiles.map(askew)),
      'screen turns red, tenths': () => 10 * battle.score.damageFlash,
    },
  };
}

test.each([...ammoCycle, 'he'] as const)('a round of %s, for a tank before a house', async (ammo) => {
  const range = firingRange({ random });
  const foe = range.enemy(0, 60, { yaw: Math.PI - 0.4 });
  const house = buildHouse(range.structures, { x: 3, y: 5, z: 74 });
  const film = filmOf(range, 4, foe.pos, foe);
  await expectFilm(`../battles/${ammo}`, {
    ...film,
    figures: { ...film.figures, 'parts of the house lost': () => house.sequence - house.parts.size },
    deeds: [
      [
        0.1,
        () => {
          range.view.following = true;
          range.view.followedShell = range.fire(ammo, spot(0, 6.2, 58));
        },
      ],
    ],
  });
});

test('shells, a beam, a blast and a fire wear the player down, and the crew mends what it can', async () => {
  const range = firingRange({ random });
  const { battle, combat, player, physics } = range;
  player.hp = player.hpMax = 1000;
  // One more hit, and they burn.
  player.combat.modules.ammo = 75;
  const film = filmOf(range, 16, player.pos);
  const shell = (height: number) => () =>
    battle.spawnSimpleShot({ x: 30, y: 5 + height, z: 0 }, { x: -90, y: 0.6, z: 0 }, 'e', 34, 11, 0.4);
  const dropBeam = (): void => {
    const beam = makeTank('worker').barrel;
    beam.userData.debrisMass = 900;
    beam.position.set(0, 14, 0);
    combat.debrisPool.add(beam, { x: 2, y: 1, z: 2 }, spot(0, -6, 0), spot(0, 0, 0));
  };
  const burn = (): void => {
    for (let step = 0; step < 30; step++) combat.fireDamage(spot(3, 5, 2), 1 / 60, step / 60);
  };
  let isRepairing = false;
  await expectFilm('../battles/player', {
    ...film,
    movers: { tank: player.t.g },
    step(seconds) {
      range.step(seconds);
      combat.moduleEffects.emitModuleSmoke(player, seconds);
      combat.hitReport.update(seconds);
      if (isRepairing) combat.trackDamage.requested = true;
      combat.fieldRepair.stepFieldRepair(seconds, physics);
    },
    deeds: [
      [0.5, shell(1)],
      [1, shell(1)],
      [1.5, shell(1)],
      [2, shell(1.8)],
      [3, dropBeam],
      [5, () => battle.explode(spot(-8, 6, 3), 15, 60)],
      [6, burn],
      [6.8, () => Object.assign(physics.tank!.velocity, { y: 12 })],
      [9.8, () => (isRepairing = true)],
    ],
  });
});

test('the player’s own tank goes up, its turret flies off, and the hull burns on', async () => {
  const range = firingRange({ random });
  const { player } = range;
  await expectFilm('../battles/player-ends', {
    ...filmOf(range, 4.8, player.pos),
    deeds: [[0.5, () => player.damage(2 * player.hp, 'ВЗРЫВ')]],
  });
});

test('an enemy comes on, fires, is shot up and ends', async () => {
  const range = enemyYard({ random });
  range.player.hp = range.player.hpMax = 1000;
  const foe = range.spawn(30, 150, 1, 'tiger');
  Object.assign(foe, { yaw: Math.PI, keep: 60 });
  // The lower half of its way is a wet shore.
  range.terrain.terrainHeight = (_x, z) => (z < 105 ? 1 : 5);
  const hurt = (amount: number) => () => foe.damage(amount, { source: 'impact' });
  const { lineOfSight } = foe.world;
  foe.world.lineOfSight = () => false;
  const film = filmOf(range, 16, foe.pos, foe);
  const { wheels, g } = foe.t;
  const bounce = (wheel: Object3D): number => Math.abs(wheel.position.y - (wheel.userData.restY ?? 0.8));
  await expectFilm('../battles/enemy', {
    ...film,
    figures: {
      ...film.figures,
      'its wheels bounce, cm': () => (foe.alive ? 100 * Math.max(...wheels.map(bounce)) : 0),
      'it stands in the way askew, tens of °': () =>
        TENS * g.quaternion.angleTo(new Quaternion().copy(foe.body.quaternion)),
    },
    movers: { foe: foe.t.g, turret: foe.t.turret },
    deeds: [
      [2, () => Object.assign(foe.world, { lineOfSight })],
      [10, hurt(0.7 * foe.hp)],
      [11, hurt(0.2 * foe.hp)],
      [12, hurt(foe.hp)],
    ],
  });
});

test('a tank drives over all that is small, and pushes the stones along', async () => {
  const range = firingRange({ random });
  const { combat, physics, player, structures } = range;
  const film = filmOf(range, 16, spot(0, 5, 40));
  const types = ['sign', 'crate', 'bush', 'bench', 'boulder', 'barrel'] as const;
  const props = types.map((type, index) => {
    const prop = new NatureProp(structures, { x: 1, y: 5, z: 14 + 9 * index, yaw: 0, type, seed: 1 });
    structures.register(prop);
    return prop;
  });
  const parts = props.map((prop) => prop.parts.size);
  await expectFilm('../battles/small-things', {
    ...film,
    movers: { tank: player.t.g, stones: props[4]!.g },
    isSmooth: false,
    figures: Object.fromEntries(
      props.map((prop, index) => [`${types[index]}: parts lost`, () => parts[index]! - prop.parts.size]),
    ),
    step(seconds) {
      physics.drive(0.4, 0, false, undefined, seconds);
      range.step(seconds);
      combat.obstacleTracker.update(seconds, 0.4);
    },
  });
});

test.each([
  { name: 'raid', seconds: 16, damage: 0 },
  { name: 'bomber-shot-down', seconds: 16, damage: 60 },
])('a plane over the player: $name', async ({ name, seconds, damage }) => {
  const range = firingRange({ random });
  const { battle, combat, page, player, terrain } = range;
  player.hp = player.hpMax = 1000;
  const forms = { fleetForm: (_name, fallback) => fallback } as Partial<FleetForms> as FleetForms;
  const film = filmOf(range, seconds, player.pos);
  const explosionEffect = (at: Vector3): void => film.diary.note('fireballs', at);
  const raid = { battle, kit: createMeshKit(), forms, terrain, page, rounds: combat.projectiles, explosionEffect };
  const plane = new Bomber(raid, 1);
  await expectFilm(`../battles/${name}`, {
    ...film,
    movers: { plane: plane.g },
    figures: { ...film.figures, 'warning, tenths': () => 10 * Number(page.styles.get('warn opacity')) },
    deeds: damage ? [[3.2, () => plane.hitDamage(damage)]] : [],
  });
});
