import { type BufferAttribute, Raycaster, Scene, Triangle, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { worldProfile } from '../../../../src/catalogues/maps';
import { type TerrainTile, TerrainTiles } from '../../../../src/engine/flat-world/ground/drawing/terrain-tiles';
import { FlatLand } from '../../../../src/engine/flat-world/ground/flat-land';
import { ValueNoise } from '../../../../src/math/noise';
import { GraphicsCard } from '../../../play/graphics-card';

const ground = new FlatLand({ profile: worldProfile('classic'), seed: 5, noise: new ValueNoise(80), puddles: [] });

function tilesOf(source: FlatLand): TerrainTiles {
  const tiles = new TerrainTiles(new Scene(), source.tileGrid());
  tiles.cut();
  return tiles;
}

const trianglesOf = (tiles: TerrainTiles, tile: TerrainTile, level: number): number =>
  tiles.geometry(tile, level).getAttribute('position').count / 3;

/** The points of a tile on the line x = 0 of its grid, as text. */
function pointsAt(tiles: TerrainTiles, tile: TerrainTile, level: number, x: number): Set<string> {
  const positions = tiles.geometry(tile, level).getAttribute('position');
  const found = new Set<string>();
  for (let index = 0; index < positions.count; index++) {
    if (positions.getX(index) === x) found.add(`${positions.getY(index)} ${positions.getZ(index)}`);
  }
  return found;
}

test('a tile is cut into as many triangles as its level asks for', () => {
  const tiles = tilesOf(ground);
  const [tile] = tiles.tiles as [TerrainTile];
  expect(tiles.tiles).toHaveLength(25);
  expect(tiles.tiles.at(-1)).toMatchObject({ i: 80, i1: 96, j1: 96 });
  expect(trianglesOf(tiles, tile, 1)).toBe(800);
  expect(trianglesOf(tiles, tile, 20)).toBe(80);
});

test('neighbours meet without cracks at any two levels', () => {
  const tiles = tilesOf(ground);
  const [left, right] = tiles.tiles as [TerrainTile, TerrainTile];
  const seam = right.i * 5 - 240;
  const fine = pointsAt(tiles, left, 1, seam);
  expect(fine.size).toBe(21);
  for (const level of [2, 4, 20]) expect(pointsAt(tiles, right, level, seam)).toEqual(fine);
});

test('every triangle faces up and has the colour of the ground under it', () => {
  const tiles = tilesOf(ground);
  for (const level of [1, 2, 4, 20]) {
    const normals = tiles.geometry(tiles.tiles[7]!, level).getAttribute('normal');
    for (let index = 0; index < normals.count; index++) expect(normals.getY(index)).toBeGreaterThan(0);
  }
  const fine = tiles.geometry(tiles.tiles[0]!, 1);
  const corners = fine.getAttribute('position');
  const colours = fine.getAttribute('color');
  for (let vertex = 0; vertex < corners.count; vertex += 3) {
    const [x, z] = [0, 1, 2].reduce(
      ([sumX, sumZ], corner) => [sumX! + corners.getX(vertex + corner) / 3, sumZ! + corners.getZ(vertex + corner) / 3],
      [0, 0],
    );
    const paint = new Vector3().fromArray(ground.faces.colours, 3 * ground.groundFaceAt(x!, z!).face);
    expect(new Vector3().fromBufferAttribute(colours, vertex).distanceTo(paint)).toBeLessThan(1e-4);
  }
});

test('light falls on a triangle as it lies', () => {
  const tiles = tilesOf(ground);
  const cut = tiles.geometry(tiles.tiles[0]!, 1);
  const [corners, normals] = [cut.getAttribute('position'), cut.getAttribute('normal')];
  const face = new Triangle();
  const [lying, lit] = [new Vector3(), new Vector3()];
  for (let corner = 0; corner < corners.count; corner += 3) {
    face.setFromAttributeAndIndices(corners, corner, corner + 1, corner + 2).getNormal(lying);
    expect(lit.fromBufferAttribute(normals, corner).angleTo(lying)).toBeLessThan(0.02);
  }
});

test('tiles are fine near the camera and at the shore, and one block each behind the fog', () => {
  const tiles = tilesOf(ground);
  const dry = tiles.tiles[12]!;
  dry.shore = false;
  const at = (distance: number) => new Vector3(dry.centre.x - dry.extent.x - distance, 9, dry.centre.z);
  const levelAt = (distance: number, far = 2000, direction = new Vector3(1, 0, 0)) => {
    tiles.update(at(distance), 2, { direction, far });
    return dry.level;
  };
  expect([100, 250, 500].map((distance) => levelAt(distance))).toEqual([1, 2, 4]);
  expect(levelAt(250, 240)).toBe(20);
  expect(levelAt(250, 240, new Vector3(-1, 0, 0))).toBe(2);
  dry.shore = true;
  expect(levelAt(250)).toBe(1);
});

test('the tiles through which the water’s edge runs are known', () => {
  const { tiles } = tilesOf(ground);
  const isAtShore = ({ i, i1, j, j1 }: TerrainTile): boolean => {
    const heights: number[] = [];
    for (let column = i; column <= i1; column++)
      for (let row = j; row <= j1; row++) heights.push(ground.terrainHeight(5 * column - 240, 5 * row - 240));
    return Math.min(...heights) < -1 && Math.max(...heights) > 1;
  };
  const shores = tiles.filter(isAtShore);
  expect(shores.length).toBeGreaterThan(2);
  expect(shores.filter(({ shore }) => !shore)).toEqual([]);
});

test('only the tiles that touch a change are cut again', () => {
  const own = new FlatLand({ profile: worldProfile('classic'), seed: 5, noise: new ValueNoise(80), puddles: [] });
  const tiles = tilesOf(own);
  own.followers.tiles = tiles;
  const before = tiles.tiles.map((tile) => tile.mesh.geometry.getAttribute('position').array.slice());
  const sent = () =>
    tiles.tiles.slice(0, 3).map(({ mesh }) => (mesh.geometry.getAttribute('position') as BufferAttribute).version);
  const versions = sent();
  const range = own.reshape(-140, -190, 1, (x, _z, height) => (x === -140 ? height + 3 : undefined));
  own.refresh(...range);
  const cutAgain = tiles.tiles.flatMap((tile, index) =>
    tile.mesh.geometry.getAttribute('position').array.some((value, at) => value !== before[index]?.[at]) ? [index] : [],
  );
  expect(cutAgain).toEqual([0, 1]);
  expect(sent()).toEqual([versions[0]! + 1, versions[1]! + 1, versions[2]]);
});

test('near tiles and the far mesh together cover the map once, and a crater is seen from near and far', () => {
  const own = new FlatLand({ profile: worldProfile('classic'), seed: 5, noise: new ValueNoise(80), puddles: [] });
  const tiles = tilesOf(own);
  own.followers.tiles = tiles;
  const heightsAt = (x: number, z: number, scene = tiles.scene): number[] => {
    const down = new Raycaster(new Vector3(x, 500, z), new Vector3(0, -1, 0));
    return down.intersectObjects(scene.children.filter(({ visible }) => visible)).map(({ point }) => point.y);
  };
  for (const corner of [200, -200]) {
    tiles.coarsen();
    expect(heightsAt(-199.7, -198.1)).toHaveLength(1);
    expect(tiles.tiles.filter(({ levels }) => levels.size > 1)).toEqual([]);
    tiles.update(new Vector3(corner, 20, corner), 0);
    const copied = new Scene().add(...tiles.snapshot());
    for (let along = -231; along < 240; along += 50) {
      expect(heightsAt(along, along + 1.3)).toHaveLength(1);
      // A replay has all of it too.
      expect(heightsAt(along, along + 1.3, copied)).toHaveLength(1);
    }
  }
  const card = new GraphicsCard(1);
  const seenFrom = (corner: number): number => {
    tiles.update(new Vector3(corner, 20, corner), 0);
    card.draw(tiles.scene);
    return heightsAt(200.3, 200.1)[0]!;
  };
  // On the way there and back, with a shot at either end.
  const way = [-200, -20, 40, 100, 200];
  const before = way.map(seenFrom);
  own.deformCrater(200, 200, 25, 2.5);
  const after = way.toReversed().map(seenFrom);
  expect(Math.max(...after)).toBeLessThan(Math.min(...before) - 1);
  own.deformCrater(200, 200, 25, 1.5);
  expect(Math.max(...way.map(seenFrom))).toBeLessThan(Math.min(...after));
  expect([...card.outdated]).toEqual([]);
});
