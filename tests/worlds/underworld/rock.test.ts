import { Body, Sphere } from 'cannon-es';
import { BoxGeometry, Group, IcosahedronGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { hullClear } from '../../../src/engine/combat/tank/hull-clearance';
import { MarkedBody } from '../../../src/engine/physics/bodies/marked-body';
import { copyPoint } from '../../../src/math/vectors';
import { CaveRockView } from '../../../src/worlds/underworld/rock/cave-rock-view';
import type { CaveSurface } from '../../../src/worlds/underworld/rock/cave-surface';
import { routeHeading } from '../../../src/worlds/underworld/rock/cavern-plan';
import { addCoarseTriangles } from '../../../src/worlds/underworld/rock/coarse-sheet';
import { roomSpot } from '../../../src/worlds/underworld/rock/room-plan';
import { addCaveMesh, mergeStaticMeshes } from '../../../src/worlds/underworld/view/cave-material';
import { bareCave } from './bare-cave';

const cave = bareCave();
const { expanse, physics, tank, player } = cave;
const { route, rooms, bridges, surfaces } = expanse;
const steps = (count: number, throttle = 0) => Array.from({ length: count }, () => cave.step(throttle));

test('the plan has all its sheets, and one opening in the roof', () => {
  expect(surfaces.length).toBe(540 + 2 * (bridges[0]!.surfaces.length - 12));
  expect(rooms.map(({ level }) => level)).toEqual([1, 2, 3, 4, 5, 6, 7, 8]);
  expect(new Vector3(...bridges[1]!.from).distanceTo(route[56]!)).toBeCloseTo(0);
  expect(expanse.roofAbove(30, -73, 0)?.y).toBeUndefined();
  expect(expanse.roofAbove(33, -72, 0)?.y).toBeCloseTo(expanse.ceilingY(33, -72), 1);
  const { x, z } = route[16]!;
  const floor = cave.height(x, z);
  expect([undefined, 119, 39, -50].map((maxY) => Math.round(expanse.support(x, z, maxY)))).toEqual(
    [120, 40, floor, floor].map(Math.round),
  );
});

test('the tank drives the spiral to the landing, into every room on the way, and its hull is clear', () => {
  cave.setDown(route[0]!, routeHeading(route, 0));
  for (const [index, point] of route.entries()) {
    expect(cave.driveTo(point), `route point ${index}`).toBe(true);
    expect(Math.abs(player.pos.y - point.y), `route point ${index}`).toBeLessThan(1);
    expect(hullClear(physics)).toBe(true);
    const room = rooms.find(({ id }) => id === index);
    if (!room) continue;
    for (const out of [-75, 0, -62]) {
      expect(cave.driveTo(roomSpot(room, 0, out)), `room ${index}`).toBe(true);
      expect(player.pos.y).toBeGreaterThan(room.interior.y - 1);
    }
  }
  tank.position.y -= 1.5;
  expect(hullClear(physics)).toBe(false);
});

test('every room has a floor up to its back wall and a vault, and so has the repair gallery', () => {
  const headroom = ({ x, y, z }: Vector3) => (expanse.roofAbove(x, z, y)?.y ?? Number.POSITIVE_INFINITY) - y;
  for (const side of [-12, 0, 12]) expect(headroom(roomSpot(rooms[0]!, side, 60))).toBeLessThan(26);
  for (const room of rooms) {
    const deepest = [-34, -17, 0, 17, 34].map((side) => {
      const { x, y, z } = roomSpot(room, side, 25);
      return y - expanse.support(x, z, y + 8);
    });
    expect(Math.max(...deepest), `room ${room.id}`).toBeLessThan(6);
    for (const side of [-34, 0, 34]) expect(headroom(roomSpot(room, side, 10)), `room ${room.id}`).toBeLessThan(38);
  }
});

test('where one deck lies in another, the same of them is always seen', () => {
  const decks = surfaces.filter(({ surfaceKind }) => surfaceKind === 'deck');
  const flickering = new Set<string>();
  const [point, near] = [new Vector3(), [] as CaveSurface[]];
  let shared = 0;
  for (const deck of decks) {
    for (let column = 0; column <= deck.nx; column++) {
      const { x, y, z } = deck.place(column, deck.ny / 2, deck.data[column]![Math.floor(deck.ny / 2)]!, point);
      for (const other of expanse.sheetsNear(point, point, 0, near)) {
        if (other === deck || other.surfaceKind !== 'deck' || Math.abs((other.heightAt(x, z) ?? 1e3) - y) > 0.1)
          continue;
        shared++;
        if (other.look.layer === deck.look.layer) flickering.add(`${deck.id} and ${other.id}`);
      }
    }
  }
  expect([shared > 100, ...flickering]).toEqual([true]);
});

test('the walls and the vault of every room face into it', () => {
  for (const { id, interior } of rooms) {
    const around = surfaces.filter(({ pos }) => pos.distanceTo(interior) < 42);
    expect(around.length, `room ${id}`).toBeGreaterThan(3);
    const middle = interior.clone().setY(interior.y + 10);
    const facingOut = around.filter(({ pos, normal }) => middle.clone().sub(pos).dot(normal) < 0);
    expect(
      facingOut.map((sheet) => sheet.state().kind),
      `room ${id}`,
    ).toEqual([]);
  }
});

test('a tank that leaves the lowest decks over their outer edge drives on', () => {
  for (let deck = 1; deck < 8; deck++) {
    const [from, to] = [route[deck]!, route[deck + 1]!];
    const middle = new Vector3().lerpVectors(from, to, 0.5);
    cave.setDown(middle, Math.atan2(to.x - from.x, to.z - from.z) + Math.PI / 2);
    steps(210, 1);
    steps(60);
    const stand = player.pos.clone();
    expect(stand.distanceTo(middle), `deck ${deck}`).toBeGreaterThan(12);
    const isFree = [1, -1].some((throttle) => steps(240, throttle) && player.pos.distanceTo(stand) > 5);
    expect(isFree, `deck ${deck}`).toBe(true);
  }
});

test('where the floor lies low, the tank drives out and back below the ramp', () => {
  const lowCave = bareCave(11);
  const [from, to] = lowCave.expanse.route.slice(4);
  const deck = new Vector3().lerpVectors(from!, to!, 0.5);
  const [inside, outside] = [0.85, 1.35].map((share) => deck.clone().multiplyScalar(share).setY(0));
  lowCave.setDown(inside!, Math.atan2(deck.x, deck.z));
  for (const end of [outside!, inside!]) {
    expect(lowCave.driveTo(end, 40)).toBe(true);
    expect(lowCave.player.pos.y).toBeLessThan(1);
  }
});

test('where the floor rises to the ramp, no tank gets below the deck and up through it', () => {
  for (let deck = 1; deck < 5; deck += 0.5) {
    const middle = new Vector3().lerpVectors(route[Math.floor(deck)]!, route[Math.ceil(deck + 0.5)]!, 0.5);
    const inside = middle.clone().multiplyScalar(0.85);
    cave.setDown(inside.setY(cave.height(inside.x, inside.z)), Math.atan2(middle.x, middle.z));
    const below = Array.from({ length: 600 }, () => {
      cave.step(1);
      return expanse.support(player.pos.x, player.pos.z, 20) - player.pos.y;
    });
    expect(Math.max(...below), `deck ${deck}`).toBeLessThan(1.5);
  }
});

test.each([0, 1])('the tank crosses bridge %i', (index) => {
  const [from, to] = [bridges[index]!.from, bridges[index]!.to].map((end) => new Vector3(...end));
  cave.setDown(from!, Math.PI / 2);
  expect(cave.driveTo(to!, 60)).toBe(true);
  expect(Math.abs(player.pos.y - to!.y)).toBeLessThan(1);
});

test('a sheet stops what meets its face, and nothing behind it', () => {
  const room = rooms[2]!;
  cave.setDown(roomSpot(room, -20, 0, 1), room.yaw + Math.PI / 2);
  steps(400, 1);
  expect(player.pos.distanceTo(roomSpot(room, 37, 0))).toBeLessThan(5);

  const corner = roomSpot(rooms[0]!, 28, 22.5);
  cave.setDown(corner.setY(expanse.support(corner.x, corner.z, 20)), rooms[0]!.yaw);
  steps(60);
  expect(player.pos.distanceTo(corner)).toBeLessThan(0.6);

  const ramp = Array.from({ length: 60 }, (_, at) => new Vector3().lerpVectors(route[2]!, route[6]!, at / 60));
  const under = ramp.find(({ x, z }) => expanse.support(x, z, 20) - cave.height(x, z) > 6.5)!;
  cave.setDown(under.setY(cave.height(under.x, under.z)));
  steps(60);
  expect(player.pos.y).toBeLessThan(under.y + 0.5);

  cave.setDown(room.interior);
  const ball = new MarkedBody({ mass: 50, shape: new Sphere(1), type: Body.DYNAMIC });
  copyPoint(roomSpot(room, 0, 34, 15), ball.position);
  physics.world.addBody(ball);
  steps(10);
  expect(Math.hypot(ball.velocity.x, ball.velocity.z)).toBe(0);
});

test.each([
  { kind: 'deck', sheet: surfaces.find(({ id }) => id === route[10]!.surface)! },
  { kind: 'ceiling', sheet: surfaces[50]! },
  { kind: 'wall', sheet: surfaces[230]! },
])('after a dent in a $kind, data, picture, physics and rounds agree', ({ sheet }) => {
  if (!sheet.drawnContact) new CaveRockView(cave.scene, surfaces, cave.layout);
  const before = new Vector3(...sheet.probe().point);
  const blow = { shape: sheet.shape, position: before, direction: before, damage: 0, depth: 0 };
  expect(sheet.impact({ ...blow, energy: 15999, speed: 9 })).toBe(0);
  expect(expanse.deform(before, 20, 1)).toBeGreaterThan(20);
  expect(expanse.lastNormal).toEqual(sheet.normal);

  const { point, visible, physical } = sheet.probe();
  const after = before.clone().addScaledVector(sheet.normal, -2.8);
  const round = sheet.segmentContact(after.clone().sub(sheet.normal), before)?.point.toArray();
  for (const found of [point, visible, physical, round])
    expect(after.distanceTo(new Vector3(...found!))).toBeLessThan(0.01);
  expect(sheet.support(after.x, after.z)?.toFixed(2)).toBe(sheet.normal.y > 0 ? after.y.toFixed(2) : undefined);
  expect(sheet.segmentContact(after, after)).toBeUndefined();
});

test.each([2, 4])('cut in steps of %i cells, a sheet keeps its border and has no holes', (step) => {
  const sheet = surfaces.find(({ nx, ny, look }) => !look.slab && nx % 4 > 0 && ny > 8)!;
  const corners: number[] = [];
  addCoarseTriangles(sheet, step, corners);
  const at = (corner: number) => [corner % (sheet.nx + 1), Math.floor(corner / (sheet.nx + 1))] as const;
  const edges = new Set<string>();
  let area = 0;
  for (let first = 0; first < corners.length; first += 3) {
    const [a, b, c] = corners.slice(first, first + 3) as [number, number, number];
    const [[ax, ay], [bx, by], [cx, cy]] = [at(a), at(b), at(c)];
    const doubled = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax);
    expect(doubled).toBeGreaterThan(0);
    area += doubled / 2;
    for (const edge of [`${a},${b}`, `${b},${c}`, `${c},${a}`]) edges.add(edge);
  }
  expect(area).toBe(sheet.nx * sheet.ny);
  const open = [...edges].filter((edge) => !edges.has(edge.split(',').reverse().join()));
  expect(open.length).toBe(2 * (sheet.nx + sheet.ny));
  // A deck is closed all round, so it can be seen from below as well.
  const closed: number[] = [];
  const deck = surfaces.find(({ look }) => look.slab)!;
  addCoarseTriangles(deck, step, closed);
  const ways = new Set<string>();
  for (let corner = 0; corner < closed.length; corner++)
    ways.add(`${closed[corner]},${closed[corner % 3 === 2 ? corner - 2 : corner + 1]}`);
  expect([...ways].filter((way) => !ways.has(way.split(',').reverse().join()))).toEqual([]);
});

test('baking leaves one mesh a material, and what glows casts no shadow', () => {
  const group = new Group();
  addCaveMesh(group, new BoxGeometry(), 0x112233, [1, 1, 1], [5, 0, 0]);
  addCaveMesh(group, new IcosahedronGeometry(), 0x112233, [1, 1, 1], [0, 0, 0]);
  addCaveMesh(group, new BoxGeometry(), 0x112233, [1, 1, 1], [0, 0, 0], { glows: true });
  expect(mergeStaticMeshes(group).children.map(({ castShadow }) => castShadow)).toEqual([true, false]);
});
