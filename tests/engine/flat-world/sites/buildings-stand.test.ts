import { type Box3, type Mesh, type Scene, Vector3 } from 'three';
import { describe, expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import type { EntityKind } from '../../../../src/engine/contracts/entity-kinds';
import { climateAt } from '../../../../src/engine/flat-world/ground/climates';
import { NatureProp } from '../../../../src/engine/flat-world/scenery/nature-prop';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import { DestructibleStructure } from '../../../../src/engine/structures/model/destructible-structure';
import type { StructurePart } from '../../../../src/engine/structures/model/structure-part';
import { RoadVehicle } from '../../../../src/engine/structures/vehicles/road-vehicle';
import { lerp } from '../../../../src/math/scalars';
import type { Triple } from '../../../../src/math/vectors';
import { findFaceDown } from '../../../play/drawn-things';
import { fakeHost } from '../../../play/fake-host';
import { litView } from '../../../play/lit-view';
import { expectPicture, INK } from '../../../play/picture';
import { FrameDrawer } from '../../../play/software-gl/frame-drawer';

/** What floats, hangs on a cable, stands on something else or in a pit. */
const OFF_THE_GROUND: ReadonlySet<EntityKind> = new Set(['airship', 'gondola', 'rocket', 'silo', 'silo-hatch']);
/** These go down whole, or piece by piece and each for itself. */
const FALLS_BY_ITSELF: ReadonlySet<EntityKind> = new Set(['airship', 'launchtower', 'silo', 'silo-hatch']);
/** Nothing gives way with them. */
const UNDERCARRIAGE = /^(engine|gear|propeller|skid|wheel)$/;
/** Feet may stand so far over sloping ground, and rungs and lamps so far off what holds them; m. */
const FOOT = 0.6;
const GAP = 1.4;

/** The wide map's land is stored in paler colours. */
const EXPOSURE = { classic: 3, wide: 1.2 };
/** What the feed says of each when it is gone. */
const words: Readonly<Record<string, string>> = {
  ...{
    plane: 'САМОЛЁТ',
    helicopter: 'ВЕРТОЛЁТ',
    ufo: 'КОСМОС',
    hangar: 'АНГАР',
    house: 'ДОМ',
    airport: 'АЭРОПОРТ',
  },
  ...{
    radar: 'РАДАР',
    celltower: 'СВЯЗЬ',
    watchtower: 'ДОЗОР',
    bunker: 'БУНКЕР',
    checkpoint: 'КПП',
    dock: 'ПРИЧАЛ',
  },
  ...{ icebreaker: 'ЛЕДОКОЛ', cruiser: 'КРЕЙСЕР', generator: 'ГЕНЕРАТОР', airdefense: 'ПВО', gondola: 'КАБИНА' },
  ...{
    bush: 'КУСТ',
    reeds: 'КАМЫШ',
    stump: 'ПЕНЬ',
    logs: 'БРЁВНА',
    boulder: 'ОБЛОМОК',
    crate: 'ЯЩИК',
    pot: 'ЦВЕТ',
  },
  ...{ barrel: 'БОЧКА', bench: 'СКАМЕЙКА', wheelbarrow: 'ТАЧКА', sign: 'УКАЗАТЕЛЬ', airship: 'ДИРИЖАБЛЬ' },
};

function boxOf({ geometry, matrix }: Mesh): Box3 {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  return geometry.boundingBox!.clone().applyMatrix4(matrix);
}

const cornersOf = ({ min, max }: Box3): Vector3[] =>
  [min.x, max.x].flatMap((x) => [min.y, max.y].flatMap((y) => [min.z, max.z].map((z) => new Vector3(x, y, z))));

/** Takes it down from below, part by part; answers what was ever left with nothing between it and the ground. */
function findHanging(structure: DestructibleStructure, groundUnder: (part: StructurePart) => number): string[] {
  const boxes = new Map([...structure.parts.values()].map((part) => [part, boxOf(part.m)]));
  const bottom = (part: StructurePart) => boxes.get(part)!.min.y;
  const lowest = Math.min(...[...boxes.keys()].map(bottom));
  const grounded = new Set(
    [...boxes.keys()].filter((part) => bottom(part) < FOOT + Math.max(lowest, groundUnder(part))),
  );
  const hanging = (): StructurePart[] => {
    const left = new Set(structure.parts.values());
    const held = [...left].filter((part) => grounded.has(part));
    for (const part of held) left.delete(part);
    for (const part of held) {
      const reach = boxes.get(part)!.clone().expandByScalar(GAP);
      for (const other of left) if (reach.intersectsBox(boxes.get(other)!) && left.delete(other)) held.push(other);
    }
    return [...left];
  };
  const found = new Set(hanging().map(({ tag }) => `${tag} from the start`));
  for (;;) {
    const [next] = [...structure.parts.values()]
      .filter(({ tag }) => !UNDERCARRIAGE.test(tag))
      .sort((a, b) => bottom(a) - bottom(b));
    if (!next) return [...found];
    structure.release(next.id);
    structure.settle();
    for (const { tag } of hanging()) found.add(`${tag} without ${next.tag}`);
  }
}

const drawer = new FrameDrawer();

type View = readonly [name: string, from: Triple, to: Triple];

const views: Record<'classic' | 'wide', readonly View[]> = {
  classic: [
    ['bridge', [-72, 16, 12], [-92, 8, -7]],
    // Each sleeper is seen.
    ['track', [-89, 18, 52], [-92, 11.4, 55]],
    ['portal', [-84, 22, 208], [-92, 15, 236]],
    ['fence', [227, 6, 27], [233, 1, 20]],
    ['silo', [112, 34, -34], [120, 24, -45]],
    ['mud', [62, 15, -125], [48, 3, -103]],
    // No ground shows between the mud and its dried splashes.
    ['mud-edge', [31, 6.8, -102.7], [32.3, 3.8, -102.7]],
    ['village', [-127, 32, -102], [-157, 10, -138]],
    ['pocket-port', [157, 19, 144], [135, 7, 120]],
  ],
  wide: [
    ['ring-railway', [210, 16, -93], [194, 7, -104]],
    ['runway', [-215, 46, 314], [-235, 24, 284]],
    ['dock', [385, 30, 331], [365, 12, 305]],
    ['boulder-in-desert', [316, 35, -154], [334, 24, -132]],
    ['snow', [-282, 15, -288], [-300, 7, -300]],
    ['lavender', [90, 26, 70], [75, 14, 95]],
    ['ice', [-370, 20, -480], [-330, 0, -440]],
    ['bunker', [126, 34, -140], [160, 12, -185]],
    ['beach', [96, 14, 312], [122, 0, 342]],
  ],
};

/** What is seen from all over a map. */
const LANDMARKS: Record<'classic' | 'wide', string> = {
  classic: 'airship big-radar coop',
  wide: 'airship big-radar celltower coop cruiser icebreaker launchpad radar rocket watchtower',
};

describe.each([
  ['classic', 42],
  ['wide', 42],
] as const)('on %s map %i', (world, seed) => {
  const host = fakeHost(`https://game.test/?mode=sandbox&world=${world}&seed=${seed}`);
  const game = startGame(host);
  const { places, registry, terrain } = game;
  // The first ones belong to the menu.
  for (let count = 0; count < 4; count++) host.frame(50);

  test.each(views[world])('the %s looks as it should', async (name, from, to) => {
    const { stage, culling } = game;
    const { renderer } = stage;
    const { render } = renderer;
    game.frame.cameraOverride = { position: new Vector3(...from), target: new Vector3(...to) };
    // Tracks are seen in the mud, too.
    for (let print = name === 'mud' ? 0 : 120; print < 120; print++)
      game.effects.stampTrack(to[0] + (print % 12), to[2] + Math.floor(print / 12), Math.PI / 2, true);
    // Undergrowth takes some frames to grow.
    for (let count = 0; count < 6; count++) {
      host.frame(50);
      if (count === 0) culling.refresh();
    }
    let view = '';
    let frame: Promise<void> | undefined;
    renderer.render = (scene, camera) => {
      view = litView(scene, camera, { exposure: EXPOSURE[world] });
      frame = drawer.expectFrame(name, scene as Scene, camera);
    };
    host.frame(50);
    renderer.render = render;
    await Promise.all([expectPicture(`places/${name}`, view, 12), frame]);
  });

  test('roads, rails and buildings lie as on the plan of the map, as wide and as tall', async () => {
    // A letter for the height over the ground, so many m wide.
    const letter = terrain.half / 80;
    const plan = Array.from({ length: Math.ceil(terrain.halfZ / letter) }, (_, row) =>
      Array.from({ length: 160 }, (_, column): string => {
        const [x, z] = [(column + 0.5) * letter - terrain.half, (2 * row + 1) * letter - terrain.halfZ];
        if (terrain.railDistance(x, z) < letter) return '|';
        return terrain.groundFaceAt(x, z).kind === 'road' ? '"' : ' ';
      }),
    );
    const corner = new Vector3();
    for (const building of registry.entities) {
      if (!(building instanceof DestructibleStructure) || building instanceof NatureProp) continue;
      building.g.updateMatrixWorld();
      for (const { m } of building.parts.values()) {
        const { min, max } = boxOf(m);
        for (let spot = 0; spot < 36; spot++) {
          corner.set(lerp(min.x, max.x, (spot % 6) / 5), max.y, lerp(min.z, max.z, Math.floor(spot / 6) / 5));
          const { x, y, z } = building.g.localToWorld(corner);
          const row = plan[Math.floor((z + terrain.halfZ) / letter / 2)];
          const column = Math.floor((x + terrain.half) / letter);
          const ink = INK[Math.round(2 * Math.log2(1 + Math.max(0, y - terrain.terrainHeight(x, z))))] ?? '@';
          if (row?.[column] && INK.indexOf(ink) > INK.indexOf(row[column])) row[column] = ink;
        }
      }
    }
    await expectPicture(`places/plan-${world}`, plan.map((row) => row.join('').trimEnd()).join('\n'));
  });

  test('each site has what its name promises, and each vehicle is made for its climate', () => {
    const kinds: Record<string, EntityKind> = {
      ...{
        spaceport: 'launchpad',
        crater: 'fumarole',
        bunker: 'bunker',
        checkpoint: 'checkpoint',
        watch: 'watchtower',
      },
      ...{
        miniport: 'pocketrocket',
        hangar: 'hangar',
        oil: 'pipes',
        grove: 'tree',
        radar: 'radar',
        radio: 'celltower',
      },
      ...{ 'ice-dock': 'dock', 'sea-dock': 'dock', icebreaker: 'icebreaker', cruiser: 'cruiser', airport: 'airport' },
      ...{ bigdish: 'big-radar', cablebase: 'cable-station', silo: 'silo', sawmill: 'log-rack', coop: 'coop' },
      ...{ watergarden: 'water-tower', giantyard: 'pear-gantry', airship: 'airship', underworld: 'iceberg' },
    };
    for (const { id, x, z, r } of places.sites) {
      const there = registry.entities.filter(({ pos }) => Math.hypot(pos.x - x, pos.z - z) < r);
      expect(
        there.map(({ kind }) => kind),
        id,
      ).toContain(kinds[id.replace(/\d$/, '')]);
    }
    const landmarks = new Set(registry.entities.flatMap(({ landmark, kind }) => (landmark ? kind : [])));
    expect([...landmarks].sort().join(' ')).toBe(LANDMARKS[world]);
    // Hens live on level ground.
    const { x, z } = places.site('coop')!;
    const heights = [-1.5, 1.5].flatMap((dx) => [-1.5, 1.5].map((dz) => terrain.terrainHeight(x + dx, z + dz)));
    expect(Math.max(...heights) - Math.min(...heights)).toBeLessThan(0.1);
    for (const thing of registry.entities) {
      if (!(thing instanceof DestructibleStructure)) continue;
      const kind = thing instanceof NatureProp ? thing.propType : thing.kind;
      expect(thing.name, kind).toContain(words[kind] ?? '');
    }
    for (const vehicle of registry.entities) {
      if (!(vehicle instanceof RoadVehicle)) continue;
      expect(vehicle.climate?.id).toBe(climateAt(worldProfile(world), vehicle.pos.x, vehicle.pos.z).id);
    }
  });

  test('no sea shows through the mud, and what lies flat is seen from above', () => {
    expect(findFaceDown(game.stage.scene, new Vector3(0, 500, 0), false)).toEqual([]);
    for (const { x, z, rx } of places.puddles) {
      for (let spot = 0; spot < 200; spot++) {
        const away = (0.8 * rx * spot) / 200;
        expect(terrain.terrainHeight(x + away * Math.sin(spot), z + away * Math.cos(spot))).toBeGreaterThan(0);
      }
    }
  });

  test('nothing stands in a building or on the rails', () => {
    const buildings = registry.entities.filter(
      (thing): thing is DestructibleStructure =>
        thing instanceof DestructibleStructure && !/^(nature-prop|runway)$/.test(thing.kind),
    );
    const faults: string[] = [];
    for (const { kind, pos, radius } of registry.entities) {
      if (!/^(boulder|nature-prop|traffic|tree)$/.test(kind)) continue;
      if (terrain.railDistance(pos.x, pos.z) < 6) faults.push(`${kind} on the rails`);
      const near = pos.clone();
      near.y = terrain.terrainHeight(pos.x, pos.z) + 1;
      for (const building of buildings) {
        if (building.pos.distanceTo(pos) > building.radius + radius) continue;
        const local = building.g.worldToLocal(near.clone());
        const part = [...building.parts.values()].find(({ m }) => boxOf(m).distanceToPoint(local) < 0.3);
        if (part) faults.push(`${kind} in ${building.kind} ${part.tag}`);
      }
    }
    // Nor does the hillside rise into a room.
    for (const { kind, width = 0, depth = 0, g } of buildings) {
      for (let spot = 0; spot < 81; spot++) {
        const [along, across] = [(spot % 9) / 8 - 0.5, Math.floor(spot / 9) / 8 - 0.5];
        const { x, y, z } = g.localToWorld(new Vector3(along * width, 0, across * depth));
        if (terrain.terrainHeight(x, z) > y + 0.2) faults.push(`earth in ${kind} at ${x.toFixed()}, ${z.toFixed()}`);
      }
    }
    // The airship's site moves along over all others.
    const sites = places.sites.filter(({ id }) => id !== 'airship');
    const houses = registry.entities.flatMap(({ kind, pos }) => (kind === 'house' ? [{ id: kind, ...pos, r: 4 }] : []));
    for (const [index, site] of sites.entries()) {
      for (const other of [...sites.slice(index + 1), ...houses]) {
        if (Math.hypot(site.x - other.x, site.z - other.z) < site.r + other.r) faults.push(`${other.id} in ${site.id}`);
      }
    }
    expect(faults).toEqual([]);
  });

  test('every building stands on the ground, and nothing of it hangs in the air, whatever is shot from under it', async () => {
    game.arcade.spawnSubmarine();
    const { contracts } = game;
    contracts.update();
    expect(contracts.done).toBe(0);
    // Trains come and go.
    const orders = contracts.items.flatMap(({ title }) => (title === 'ВАГОН' ? [] : title));
    await expect(orders.sort().join('\n')).toMatchFileSnapshot(`../../../pictures/orders/map-${world}.txt`);
    const seen = new Set<string>();
    const demolished = new Set<DestructibleStructure>();
    const faults: string[] = [];
    for (const structure of registry.entities) {
      if (!(structure instanceof DestructibleStructure)) continue;
      const { kind, name, g } = structure;
      const groundUnder = (part: StructurePart) => {
        const { x, z } = structure.partCentre(part);
        return Math.max(0, terrain.terrainHeight(x, z)) - g.position.y;
      };
      const parts = [...structure.parts.values()];
      const over = Math.min(...parts.map((part) => boxOf(part.m).min.y - groundUnder(part)));
      if (over > FOOT && !OFF_THE_GROUND.has(kind)) faults.push(`${kind}: ${over.toFixed(1)} m over the ground`);
      const corners = parts.flatMap(({ m }) => cornersOf(boxOf(m)).map((corner) => g.localToWorld(corner)));
      const reach = Math.max(...corners.map((corner) => corner.distanceTo(structure.pos)));
      if (reach > structure.radius + 2) faults.push(`${kind}: reaches ${reach - structure.radius} m too far`);
      const forms = parts.map(
        ({ tag, m }) => `${kind}: two times ${tag} at ${m.matrix.elements.map((n) => n.toFixed(2))}`,
      );
      faults.push(...forms.filter((form, index) => forms.indexOf(form) < index));
      const [weakest, strongest] = [Math.min, Math.max].map((pick) => pick(...parts.map(({ hp }) => hp)));
      if (weakest! < 2 || strongest! > 250) faults.push(`${kind}: parts bear ${weakest} to ${strongest}`);
      // The boat is paid for when it sinks.
      if (structure.reward > 0 === /^(nature-prop|submarine)$/.test(kind))
        faults.push(`${kind}: pays ${structure.reward}`);
      if (seen.has(kind + name)) continue;
      seen.add(kind + name);
      demolished.add(structure);
      if (!FALLS_BY_ITSELF.has(kind))
        faults.push(...findHanging(structure, groundUnder).map((part) => `${kind}: ${part}`));
      for (const id of [...structure.parts.keys()]) structure.release(id);
      structure.settle();
    }
    expect(seen.size).toBeGreaterThan(25);
    expect(faults).toEqual([]);
    // The bureau pays for each building, and for nothing else.
    contracts.update();
    const listed = new Set<unknown>(contracts.items.map(({ entity }) => entity));
    const unpaid = [...demolished].filter((structure) => !listed.has(structure)).map(({ kind }) => kind);
    expect([...new Set(unpaid)].sort()).toEqual(['iceberg', 'nature-prop', 'submarine']);
    expect(contracts.done).toBeGreaterThan(20);
    for (const { title, done, entity } of contracts.items) {
      expect(done, title).toBe(demolished.has(entity as DestructibleStructure));
      // Two have other names on the list.
      if (!/^(airport|ufo)$/.test(entity.kind)) expect(title).toContain(words[entity.kind] ?? '');
    }
  });
});
