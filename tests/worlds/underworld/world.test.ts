import { Box3, type CanvasTexture, Group, Mesh, type MeshBasicMaterial, PointLight, Raycaster, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { roundSpec } from '../../../src/catalogues/round-spec';
import type { UnderworldContext } from '../../../src/engine/contracts/world-context';
import { Underworld } from '../../../src/worlds/underworld';
import type { SpawnSite } from '../../../src/worlds/underworld/cave-life';
import { helicopterFlightPose } from '../../../src/worlds/underworld/extraction/flight-pose';
import { statusDetail, statusTitle } from '../../../src/worlds/underworld/hud/status-texts';
import { roomSpot } from '../../../src/worlds/underworld/rock/room-plan';
import { drawnSpheres } from '../../play/drawn-things';
import { breakOff, caveGame, emptyCave, standIn } from '../../play/games/cave-game';
import { NotedCanvas } from '../../play/noted-canvas';
import { readMinimap } from '../../play/screen';

const STEP = 1 / 60;
const HEAVY = roundSpec('he');

const { game, world: first } = await caveGame();

/** A new world without creatures in the one running game, with what it tells the game noted instead of done. */
function freshWorld(changes: Partial<UnderworldContext> = {}) {
  const wounds: Record<string, number> = {};
  const messages: string[] = [];
  const hands = { throttle: 0, steer: 0, brake: false };
  const world = new Underworld({
    ...first.ctx,
    drive: () => hands,
    damage(amount, reason) {
      wounds[reason] = (wounds[reason] ?? 0) + amount;
      return undefined;
    },
    message: (text) => messages.push(text),
    ...changes,
  });
  emptyCave(world);
  world.enter();
  const { cave } = world;
  const run = (seconds: number, afterStep?: () => void) => {
    for (let step = 0; step < Math.round(seconds / STEP); step++) {
      world.step(STEP);
      afterStep?.();
    }
  };
  const put = (site: Omit<SpawnSite, 'id'>) => {
    const creature = standIn({ ...site, id: cave.life.creatures.length });
    cave.life.creatures.push(creature);
    return creature;
  };
  const setOff = (mechanism: number) =>
    breakOff(world.mechanisms[mechanism]!.structure, world.mechanisms[mechanism]!.trigger);
  const park = (x: number, z: number) => cave.driver.setDown({ x, y: cave.height(x, z), z }, 0);
  return { ...cave, world, player: world.player, wounds, messages, hands, run, put, setOff, park };
}

describe('the floor', () => {
  test('a heavy crater is 4 m deep for the eye, the tracks and the feet; it burns, and R leads out of it', () => {
    const { world, explode, player, wounds, run, park } = freshWorld();
    explode(new Vector3(0, 0, -108), HEAVY.radius, 0, 'g', HEAVY);
    const { sample, physical } = world.groundProbe(0, -106);
    expect(sample).toBeCloseTo(-3.7, 1);
    world.cave.floorView.tiles.update(player.pos, 1);
    for (const height of [world.groundProbe(0, -106).visible, physical, world.support(0, -106, 5)]) {
      expect(height).toBeCloseTo(sample, 3);
    }
    explode(new Vector3(0, -4, -108), HEAVY.radius, 0, 'g', HEAVY);
    park(0, -108);
    run(1);
    expect([world.soil.name, Math.round(wounds.ЛАВА!)]).toEqual(['ЛАВА', 35]);
    world.recover();
    run(2);
    expect([world.soil.name, Math.round(wounds.ЛАВА!)]).toEqual(['БАЗАЛЬТ', 35]);
    const light = roundSpec('ap');
    const { scars } = world.state().groundMarks;
    for (const height of [0, 30]) explode(new Vector3(40, height, -150), light.radius, 0, 'g', light);
    expect(world.state().groundMarks.scars - scars).toBe(1);
    expect(world.height(40, -150)).toBeLessThan(-0.2);
    expect(world.height(40, -150)).toBeGreaterThan(-2);

    park(world.grid.half - 2.9, 0);
    run(STEP);
    expect(Math.abs(player.pos.x)).toBeLessThan(40);
    park(-120, -70);
    run(9);
    expect([world.soil.name, world.soil.depth, wounds.ЗАТОПЛЕНИЕ! > 0]).toEqual(['ПОДЗЕМНОЕ МОРЕ', 4, true]);
  });

  test('is lit round the tank, wherever it drives, and by a blast for a moment', () => {
    const { world, lights, player, explode, run, park } = freshWorld();
    for (const z of [-60, -160]) {
      park(0, z);
      world.render(game.stage.renderer, game.stage.camera, 0);
      expect(lights.searchlight.position.distanceTo(player.pos)).toBeLessThan(6);
      expect(lights.searchlight.intensity).toBeGreaterThan(1000);
    }
    const light = () => {
      let sum = 0;
      world.scene.traverse((lamp) => (sum += lamp instanceof PointLight ? lamp.intensity : 0));
      return sum;
    };
    const place = new Vector3(0, 3, -190);
    const near = () => drawnSpheres(world.scene).filter(({ center }) => center.distanceTo(place) < 12).length;
    const [calm, empty] = [light(), near()];
    explode(place, 10, 10);
    expect(light() - calm).toBeGreaterThan(1000);
    run(0.1);
    expect(near() - empty).toBeGreaterThan(5);
    run(2);
    expect(light()).toBeCloseTo(calm, -1);
  });

  test('shows lava, sea, pad and deck from above, and the wall ahead', () => {
    const { world, layout, expanse, driver, run } = freshWorld();
    const room = expanse.rooms[1]!;
    const stand = roomSpot(room, 12, -30);
    stand.y = world.support(stand.x, stand.z, stand.y + 2);
    driver.setDown(stand, room.yaw);
    run(0.1);
    world.render(game.stage.renderer, game.stage.camera, 0);
    const sight = new Raycaster();
    sight.camera = game.stage.camera;
    const meets = (from: Vector3, way: Vector3): Vector3 | undefined => {
      sight.set(from, way);
      const things = world.scene.children.filter((thing) => thing instanceof Mesh || thing instanceof Group);
      const tank = world.player.t.g;
      return sight.intersectObjects(things.filter((thing) => thing.visible && thing !== tank))[0]?.point;
    };
    const below = ({ x, z }: { x: number; z: number }, from: number) =>
      meets(new Vector3(x, from, z), new Vector3(0, -1, 0))?.y;
    expect(below({ x: 0, z: layout.channel + layout.channelWidth / 2 }, 3)).toBeCloseTo(-5.8, 1);
    expect(below({ x: -115, z: -69 }, 0)).toBeCloseTo(-3.8, 0);
    expect(below({ x: layout.dock.x, z: layout.dock.z + 5 }, 0.5)).toBeCloseTo(0.2, 1);
    expect(below(stand, stand.y + 1)).toBeCloseTo(stand.y, 0);
    const wall = meets(stand.clone().setY(stand.y + 8), room.outward.clone());
    expect(wall?.distanceTo(stand)).toBeLessThan(75);
  });

  test('carries whatever is built on it, up to the bridges', () => {
    const { world, structures } = freshWorld();
    world.scene.updateMatrixWorld(true);
    const size = new Vector3();
    // Wrecks and veins are sunk into it, and the work lights hang.
    const built = structures.filter(({ kind }) => !/wreck|crystal|worklight/.test(kind));
    const gaps = built.map((structure) => {
      const feet = [...structure.parts.values()].map((part) => {
        const { x, y, z } = structure.partCentre(part);
        return y - new Box3().setFromObject(part.m, true).getSize(size).y / 2 - world.support(x, z, y + 1);
      });
      return { kind: structure.kind, gap: Math.min(...feet) };
    });
    expect(gaps.length).toBeGreaterThan(60);
    expect(gaps.filter(({ gap }) => Math.abs(gap) > 0.5)).toEqual([]);
  });

  test('a blast on a deck dents the deck under the tank and leaves the floor alone', () => {
    const { world, explode, expanse, floor, navigation, player, driver, run } = freshWorld();
    const { x, y, z } = expanse.route[16]!;
    const before = floor.heights.slice();
    driver.setDown({ x, y, z }, 0);
    run(1);
    explode(new Vector3(x, y, z), 15, 60, undefined, roundSpec('ap'));
    expect(world.support(x, z, y + 2)).toBeLessThan(y - 1);
    expect([floor.heights.every((height, node) => height === before[node]), navigation.revision]).toEqual([true, 1]);
    run(3);
    expect(player.pos.y).toBeLessThan(y - 0.2);
  });
});

test('the camera stands behind the tank, at three distances', () => {
  const { world, player, park } = freshWorld();
  const { renderer, camera } = game.stage;
  park(0, -160);
  const distances = Array.from({ length: 4 }, () => {
    world.cameraReady = false;
    world.render(renderer, camera, 0);
    expect(camera.position.z).toBeLessThan(player.pos.z - 8);
    world.cycleCamera();
    return camera.position.distanceTo(player.pos);
  });
  const [usual, near, far] = distances;
  expect([near! < usual! - 3, far! > usual! + 3, distances[3]]).toEqual([true, true, usual]);
});

describe('the foundry', () => {
  test('the sluice raises a causeway in seven seconds, under a tank too, and says so once', () => {
    const { world, layout, height, cooling, player, messages, run, setOff, park } = freshWorld();
    const middle = layout.channel + layout.channelWidth / 2;
    const isWaterSeen = () => {
      world.render(game.stage.renderer, game.stage.camera, 0);
      const film = new Vector3(0, 0, (cooling.z0 + cooling.z1) / 2);
      return drawnSpheres(world.scene).some(({ center, radius }) => center.distanceTo(film) < 0.5 && radius > 15);
    };
    park(0, middle);
    expect(isWaterSeen()).toBe(false);
    setOff(0);
    run(1);
    expect([height(0, middle), cooling.ready, isWaterSeen()]).toEqual([-10, false, true]);
    run(8);
    expect([height(0, middle), height(12, middle), height(20, middle)].map(Math.abs)).toEqual([0, 0, 10]);
    expect([world.soil.name, player.pos.y > -0.5]).toEqual(['БАЗАЛЬТ', true]);
    expect(messages.map((text) => text.split('.')[0])).toEqual(['ЗАТВОР СБИТ', 'ЛАВА ЗАСТЫЛА']);
    run(3);
    expect(isWaterSeen()).toBe(false);
  });

  test('the scrap puts the middle furnace out through roof and cap, and its bats come out once', () => {
    let booms = 0;
    const { world, life, messages, run, setOff } = freshWorld({ boom: () => void booms++ });
    life.breed = standIn;
    const { m: core } = world.furnaces[1]!.parts.get(world.furnaces[1]!.core)!;
    const fire = core.material;
    setOff(2);
    run(2);
    expect(core.material).not.toBe(fire);
    expect([world.furnaces.map(({ isLit }) => isLit), world.remaining()]).toEqual([[true, false, true], 2]);
    run(1);
    expect(life.creatures.map(({ type, index }) => [type, index])).toEqual([
      ['bat', 32],
      ['bat', 33],
    ]);
    expect([booms, messages.map((text) => text.split('.')[0])]).toEqual([1, ['МАГНИТ ОТКЛЮЧЁН', 'ПЕЧЬ ПОГАШЕНА']]);
  });

  test('the steam blast hurts the nearest furnace, creatures and the player; a fuel store blows up once', () => {
    const { world, foundry, fires, player, explode, wounds, run, put, setOff, park } = freshWorld();
    const { x, z } = world.mechanisms[1]!.structure.pos;
    const [near, far] = [put({ type: 'spider', x: x - 50, z }), put({ type: 'spider', x: x - 70, z })];
    park(x - 20, z - 3);
    setOff(1);
    run(STEP);
    expect([near.taken.at(-1), near.pos.x, far.taken]).toEqual([200, x - 60, []]);
    expect(wounds.ВЗРЫВ).toBeGreaterThan(5);
    expect(world.state().furnaces[1]!.hp).toBeLessThan(110);

    const hurtFrom = (away: number) => {
      const before = wounds.ВЗРЫВ!;
      explode(new Vector3(player.pos.x, 2, player.pos.z - away), 12, 100);
      return wounds.ВЗРЫВ! - before;
    };
    const [close, edge, beyond] = [3, 11, 16].map(hurtFrom);
    expect([close! > 2 * edge!, edge! > 0, beyond]).toEqual([true, true, 0]);

    const { structure, cores } = foundry.architecture.volatile[0]!;
    const burning = fires.list.length;
    for (const core of cores) {
      breakOff(structure, core);
      run(1);
    }
    expect([fires.list.length - burning, world.height(-20, -19) < -2]).toEqual([1, true]);
    wounds.ОГОНЬ = 0;
    for (const away of [10, 5]) {
      park(structure.pos.x + away, structure.pos.z);
      run(1);
      expect(wounds.ОГОНЬ, `${away} m from the fire`).toBe(away > 7 ? 0 : 8);
    }
    run(16);
    expect(fires.list).toEqual([]);
  });

  test('a roof beam needs three of its four columns', () => {
    const blows: number[] = [];
    const { foundry, run, park } = freshWorld({ damage: (points) => void blows.push(points) });
    const hall = foundry.architecture.halls[0]!;
    park(hall.pos.x + 10, hall.pos.z + 6);
    const columns = [...hall.parts.values()].filter(({ tag, m }) => tag === 'support' && m.position.z > 1);
    const roofs = columns.map(({ id }) => {
      breakOff(hall, id);
      return hall.snapshot().tagCounts.roof;
    });
    expect(roofs).toEqual([8, 4]);
    run(4);
    expect(blows.length).toBeGreaterThan(0);
    expect(Math.max(...blows)).toBeLessThanOrEqual(45);
  });
});

describe('creatures', () => {
  test('take a direct hit in full however far from their middle, a needle three times, and the tracks', () => {
    const { world, explode, rounds, crusher, hands, run, put } = freshWorld();
    const brute = put({ type: 'brute', x: 40, z: -120 });
    explode(new Vector3(49, 3, -120), 1.5, 20, brute);
    explode(new Vector3(49, 3, -120), 1.5, 20);
    expect(brute.taken).toEqual([20]);
    for (const away of [6, 12]) explode(new Vector3(40 + away, 3, -120), 12, 100);
    const [, close, far] = brute.taken;
    expect([close! < 90, far! > 0, far! < 0.7 * close!]).toEqual([true, true, true]);

    const row = [-130, -145, -160].map((z) => put({ type: 'spider', x: -30, z }));
    const needle = { ...roundSpec('needle'), damage: 100 };
    rounds.shot({ x: -30, y: 4, z: -120 }, { x: 0, y: 0, z: -120 }, needle);
    run(1);
    expect(row.map(({ taken }) => taken.map(Math.round))).toEqual([[100], [62], [38, 38]]);

    const [spider, bat] = [put({ type: 'spider', x: 0, z: -92 }), put({ type: 'bat', x: 0, z: -92 })];
    hands.throttle = 1;
    run(3);
    expect([spider.taken.length, spider.pos.z > -90, bat.taken]).toEqual([crusher.crushHits, true, []]);
    expect(world.state().groundMarks.tracks).toBeGreaterThan(5);
  });

  test('far ones think on every sixth step, for as long as near ones', () => {
    const { run, put } = freshWorld();
    const [near, far] = [put({ type: 'bat', x: 0, z: -200 }), put({ type: 'bat', x: 0, z: -310 })];
    run(1);
    expect([near.updates.length, far.updates.length, far.updates[0]]).toEqual([60, 10, 6 * STEP]);
  });

  test.each([
    { status: 'penetration', contacts: ['tank'] },
    { status: 'ricochet', contacts: ['tank', 'g'] },
  ] as const)('spit passes creatures and meets a tank whose sight is held: $status', ({ status, contacts }) => {
    const reasons: string[] = [];
    const { world, player, shotEvents, run, put } = freshWorld({
      zoom: () => true,
      followEnabled: () => true,
      damage(damage, reason) {
        reasons.push(reason);
        return {
          status,
          damage,
          reflection: [0.8, 0.6, 0],
          duplicate: false,
          hitId: '',
          modules: [],
          source: 'direct',
        };
      },
    });
    put({ type: 'spider', x: 0, z: -100 });
    run(1);
    world.enemyShot({ x: 0, y: 4, z: -93 }, player.pos);
    run(4, () => {
      world.render(game.stage.renderer, game.stage.camera, STEP / 2);
      expect(world.shotCamera.following).toBe(false);
    });
    const met = shotEvents.events.filter(({ type }) => type === 'contact').map(({ target }) => target);
    expect([met, reasons]).toEqual([contacts, ['ОГНЕННЫЙ ПЛЕВОК']]);
  });
});

describe('what is painted', () => {
  const makeCanvas = (width: number, height: number) =>
    // The fungi's square pictures are drawn along paths, which Node has not.
    width === height ? undefined : (new NotedCanvas(width, height) as unknown as HTMLCanvasElement);
  const { world, layout, grid, player, cooling, run, put, setOff, park } = freshWorld({
    supplies: { ...first.ctx.supplies, makeCanvas },
  });

  test('signs hang at what they name, and go with it', () => {
    const signs: { words: string; sign: Mesh; at: Vector3 }[] = [];
    world.scene.updateMatrixWorld(true);
    world.scene.traverse((sign) => {
      if (!(sign instanceof Mesh) || sign.name !== 'cave-sign') return;
      const { image } = (sign.material as MeshBasicMaterial).map as CanvasTexture<NotedCanvas>;
      signs.push({ words: image.words.join(), sign, at: sign.getWorldPosition(new Vector3()) });
    });
    const signOf = (word: string) => signs.find(({ words }) => words.includes(word))!;
    for (const [index, word] of ['ШЛЮЗ', 'ВЕНТИЛЬ', 'МАГНИТ'].entries()) {
      const { structure } = world.mechanisms[index]!;
      expect(signOf(word).at.distanceTo(structure.pos), word).toBeLessThan(9);
    }
    expect(signOf('РЕМОНТНЫЙ ШТРЕК').at.distanceTo(world.working.depot)).toBeLessThan(16);
    const levels = signs.flatMap(({ words, at }) => {
      const level = /ГОРИЗОНТ \+(\d+)/.exec(words)?.[1];
      return level ? [at.y - Number(level)] : [];
    });
    expect(levels.length).toBeGreaterThan(3);
    for (const above of levels) expect(Math.abs(above - 5)).toBeLessThan(2);

    // Close before the camera, beside their middle too, they would fill the picture.
    const { sign: board } = signOf('ШЛЮЗ');
    const eye = game.stage.camera;
    const opacities = [4, 40].map((away) => {
      eye.position.copy(board.localToWorld(new Vector3(5, 0, away)));
      eye.updateMatrixWorld();
      Reflect.apply(board.onBeforeRender, board, [game.stage.renderer, world.scene, eye]);
      return (board.material as MeshBasicMaterial).opacity;
    });
    expect(opacities).toEqual([0, 1]);

    const { structure, trigger } = world.mechanisms[2]!;
    for (const part of [...structure.parts.keys()]) if (part !== trigger) breakOff(structure, part);
    run(STEP);
    expect([signOf('МАГНИТ'), signOf('ШЛЮЗ')].map(({ sign }) => sign.visible)).toEqual([false, true]);
  });

  test('the minimap shows the tank, its foes, what burns and where to go', () => {
    park(40, -60);
    const [asleep, awake] = [put({ type: 'spider', x: -50, z: -100 }), put({ type: 'brute', x: 60, z: 20 })];
    put({ type: 'spider', x: 0, y: 60, z: -200 });
    Object.assign(awake, { alerted: true });
    breakOff(world.furnaces[1]!, world.furnaces[1]!.core);
    setOff(0);
    run(STEP);
    const words: string[] = [];
    let land: NotedCanvas | undefined;
    const draw = () =>
      readMinimap((pen) => {
        Object.assign(pen, {
          fillText: (text: string) => words.push(text),
          drawImage: (image: NotedCanvas) => (land = image),
        });
        world.drawMini(pen, 186);
      });
    const marks = draw();
    const expectAt = (colour: string, ...things: { x: number; z: number }[]) => {
      const places = marks.filter((mark) => mark.colour === colour);
      const wanted = things.map(({ x, z }) => ({
        ...{ colour, x: expect.closeTo((186 * x) / grid.width, 1), y: expect.closeTo((-186 * z) / grid.depth, 1) },
      }));
      expect(places).toEqual(wanted);
    };
    const machines = (isActive: boolean) =>
      world.mechanisms.filter(({ active }) => active === isActive).map(({ structure }) => structure.pos);
    const [left, out, right] = world.furnaces.map(({ pos }) => pos);
    expectAt('rgba(72,200,232,.22)', player.pos);
    expectAt('#ff7775', awake.pos);
    expectAt('#8c807d', asleep.pos);
    expectAt('#ffc066', left!, right!);
    expectAt('#343a3a', out!);
    expectAt('#61c7c9', ...machines(true));
    expectAt('#c9edee', ...machines(false));
    expectAt('#e2b86c', world.working.origin);
    expectAt('#ebce84', layout.dock);
    expect(words).toEqual([`ШТРЕК ↑${Math.round(world.working.depot.y)}м`, '0 м / ВЫРАБОТКА']);

    const isRedAt = (x: number, z: number) => {
      const [red, , blue] = land!.colourAt((x + grid.half) / grid.cell, Math.round((z + grid.halfZ) / grid.cell));
      return red! > 2 * blue!;
    };
    const middle = layout.channel + layout.channelWidth / 2;
    expect([isRedAt(0, middle), isRedAt(60, middle), isRedAt(40, -60)]).toEqual([true, true, false]);
    run(8);
    draw();
    expect([cooling.ready, isRedAt(0, middle), isRedAt(60, middle)]).toEqual([true, false, true]);
  });
});

test('the hook needs furnaces, causeway, place and rest; a frame between two steps changes nothing', () => {
  const { world, layout, player, extraction, run, setOff, park } = freshWorld();
  const { x, z } = layout.dock;
  for (const furnace of world.furnaces) breakOff(furnace, furnace.core);
  park(x, z);
  setOff(0);
  run(6);
  expect(world.extract()).toBe(false);
  run(2);
  const tries = [
    [16.1, 0],
    [15.9, 1.6],
    [15.9, 1.4],
  ].map(([away, speed]) => {
    player.pos.set(x + away!, 0, z);
    player.sp = speed!;
    return world.extract();
  });
  expect(tries).toEqual([false, false, true]);
  run(25);
  const places = () => [extraction.carrier.heli.position.y, player.t.g.position.y];
  const stepped = places();
  world.cave.drawer.whilePosed(STEP, () => {
    for (const [index, height] of places().entries()) expect(stepped[index]! - height).toBeCloseTo(0.7, 1);
  });
  expect(places()).toEqual(stepped);

  const { renderer, camera } = game.stage;
  run(2, () => world.render(renderer, camera, 0));
  for (const { position } of [player.t.g, extraction.carrier.heli]) {
    const { x, y } = position.clone().project(camera);
    expect(Math.max(Math.abs(x), Math.abs(y))).toBeLessThan(0.8);
  }
});

test.each([
  { t: 0, y: 9.65, share: 0, phase: 'lift' },
  { t: 3, y: 20.07, share: 0, phase: 'lift' },
  { t: 11, y: 22, share: 0.5, phase: 'traverse' },
  { t: 18, y: 22, share: 1, phase: 'align' },
  { t: 25, y: 162, share: 1, phase: 'shaft' },
  { t: 30, y: 302, share: 1, phase: 'shaft' },
])('the flight at $t s', ({ t, y, share, phase }) => {
  const pose = helicopterFlightPose(t, { x: 75, z: 87 }, { x: 0, z: -103, exitY: 302 }, 3);
  expect(pose).toMatchObject({ x: 75 - 75 * share, z: 87 - 190 * share, phase, done: t === 30 });
  expect(pose.y).toBeCloseTo(y, 2);
  // The short way round, past half a turn.
  expect(pose.yaw).toBeCloseTo(t === 0 ? 3 : 3.518, 2);
});

test.each([
  { status: { remaining: 1 }, title: 'НИЖНИЙ ПЕРЕДЕЛ · ПЕЧИ 2/3', detail: 'Три печи' },
  { status: { remaining: 3, height: 37 }, title: 'НИЖНИЙ ПЕРЕДЕЛ · ПЕЧИ 0/3', detail: 'Горизонт +35 м' },
  { status: { height: 37 }, title: 'ДОК ЖДЁТ · ОСТУДИ ЛАВУ', detail: 'Сбей голубой затвор' },
  { status: { isCooled: true }, title: 'ДОК ОТКРЫТ · ВЕРТОЛЁТ-ПОГРУЗЧИК', detail: 'Пересекай лаву' },
  { status: { isCooled: true, isAtDock: true }, title: 'ДОК ОТКРЫТ · ВЕРТОЛЁТ-ПОГРУЗЧИК', detail: 'Остановись' },
  { status: { isFlying: true, height: 90 }, title: 'ВЕРТОЛЁТ-ПОГРУЗЧИК / ПОДЪЁМ', detail: 'Танк на четырёх' },
])('the status says "$detail"', ({ status, title, detail }) => {
  const whole = { isFlying: false, remaining: 0, isCooled: false, isAtDock: false, height: 0, ...status };
  expect([statusTitle(whole), statusDetail(whole).slice(0, detail.length)]).toEqual([title, detail]);
});
