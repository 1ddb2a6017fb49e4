import { Vector3 } from 'three';
import type { SphericalSurface } from '../../src/engine/contracts/spherical-surface';
import type { FlatGame } from '../../src/engine/runtime/start/flat-game';
import { drawnSpheres } from './drawn-things';
import type { WholeGame } from './games/whole-game';
import { expectPicture, INK } from './picture';

/** The ground's height under a place, m; nothing where water covers it. */
export type LandHeight = (place: Vector3) => number | undefined;

export function flatHeight({ terrain }: FlatGame): LandHeight {
  return ({ x, z }) => {
    const height = terrain.terrainHeight(x, z);
    return height > 0 ? height : undefined;
  };
}

const [COLUMNS, ROWS] = [64, 32];
/** From letter to letter, m. */
const STEP_UP = 3;
/** Ground, sky and sea reach over many letters, m. */
const WIDEST = 40;
/** Whatever moves may have come to the next letter but one. */
const MOVERS = 16;

const letterFor = (level: number): string => INK[Math.max(0, Math.min(INK.length - 1, Math.round(level)))]!;

function draw(letterAt: (column: number, row: number) => string): string {
  const rows = Array.from({ length: ROWS }, (_, row) =>
    Array.from({ length: COLUMNS }, (_, column) => letterAt(column, row)).join(''),
  );
  return rows.join('\n');
}

/**
 * Compares how the land lies round the tank, and how much stands where, with the map that this code has always given:
 * players tell each other codes. A letter is so many metres wide, and twice as high.
 */
export async function expectLand(
  name: string,
  { game, play }: WholeGame,
  { letter, heightAt }: { letter: number; heightAt?: LandHeight },
): Promise<void> {
  const { player, layers, stage } = game;
  const home = player.pos.clone();
  const up = layers.spherical ? home.clone().normalize() : new Vector3(0, 1, 0);
  const east = new Vector3(1, 0, 0).addScaledVector(up, -up.x).normalize();
  const south = east.clone().cross(up);
  const level = heightAt?.(home) ?? 0;
  const heights = draw((column, row) => {
    const place = home
      .clone()
      .addScaledVector(east, letter * (column - COLUMNS / 2))
      .addScaledVector(south, 2 * letter * (row - ROWS / 2));
    const height = heightAt?.(place);
    return height === undefined ? '≈' : letterFor(INK.length / 2 + (height - level) / STEP_UP);
  });

  const counts = new Map<string, number>();
  const { render } = stage.renderer;
  stage.renderer.render = (scene) => {
    counts.clear();
    for (const { center, radius } of drawnSpheres(scene)) {
      if (radius > WIDEST) continue;
      center.sub(home);
      const column = Math.round(center.dot(east) / letter + COLUMNS / 2);
      const row = Math.round(center.dot(south) / (2 * letter) + ROWS / 2);
      counts.set(`${column} ${row}`, (counts.get(`${column} ${row}`) ?? 0) + 1);
    }
  };
  await play(0.05);
  stage.renderer.render = render;
  const things = draw((column, row) => {
    const count = counts.get(`${column} ${row}`);
    return count ? letterFor(2 * Math.log2(count)) : ' ';
  });
  await expectPicture(name, heightAt ? `${heights}\n\n${things}` : things, MOVERS);
}

/** A whole planet, from pole to pole and once round, by a letter for each place of its ground. */
export function drawPlanet(
  ground: Pick<SphericalSurface, 'surfacePoint'>,
  letterAt: (place: Vector3) => string,
): string {
  const [columns, rows] = [64, 24];
  const line = (row: number) =>
    Array.from({ length: columns }, (_, column) => {
      const [down, round] = [(Math.PI * (row + 0.5)) / rows, (2 * Math.PI * column) / columns];
      return letterAt(ground.surfacePoint(new Vector3().setFromSphericalCoords(1, down, round)));
    }).join('');
  return Array.from({ length: rows }, (_, row) => line(row)).join('\n');
}
