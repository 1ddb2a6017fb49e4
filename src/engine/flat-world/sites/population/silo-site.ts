import type { Body } from 'cannon-es';
import { Quaternion } from 'three';
import { DetailColours } from '../../../../models/details/detail-colours';
import { BoxBatch } from '../../../../models/kit/box-batch';
import type { WorldSite } from '../../../contracts/flat-terrain';
import type { LandmarkContext } from '../../../contracts/structure-context';
import { buildSilo } from '../missile-silo';
import { placeLandmark } from './landmark-placer';
import type { PopulationContext } from './population-context';

const PIT_DEPTH = 14; // m
/** From the silo's middle to its walls' outside, and to the apron's edge; m. */
const SHAFT = 6.3;
const APRON = 11;
const APRON_THICKNESS = 0.5;
/** Of one piece of the wall under the apron's edge, and how far it keeps from the rails; m. */
const WALL_PIECE = 2;
const RAIL_ROOM = 6;
const CONCRETE = 0x8f938a;

/** The shaft stands on a point of the height grid, in a pit of two cells by two. */
export function buildSiloSite(context: PopulationContext, ctx: LandmarkContext): void {
  const { profile, terrain, places, recording } = context;
  const label = {
    id: 'silo',
    name: 'РАКЕТА ПОД НОГАМИ',
    hint: 'Сорви две половины люка. Уничтожь ядерную ракету внутри.',
  };
  const site = placeLandmark(context, label, profile.id === 'classic' ? { x: 115, z: 0 } : { x: 130, z: -100 }, 14);
  if (!site) return;
  const { cell, half, halfZ } = terrain;
  site.x = Math.round((site.x + half) / cell) * cell - half;
  site.z = Math.round((site.z + halfZ) / cell) * cell - halfZ;
  const floor = site.y - PIT_DEPTH;
  const range = terrain.reshape(site.x, site.z, cell, (x, z) =>
    Math.abs(x - site.x) <= cell && Math.abs(z - site.z) <= cell ? floor : undefined,
  );
  terrain.refresh(...range);
  places.silo = recording.recordFactory('buildSilo', { site: { ...site } }, buildSilo(ctx, site));
  places.landmarks.push(...places.silo.entities);
  layApron(context, site);
}

/** The pit's sides slope out to the next points of the grid: concrete closes the gap round the shaft. */
function layApron({ scene, physics, recording }: PopulationContext, { x, y, z }: WorldSite): void {
  const boxes = new BoxBatch(recording, 'apron');
  const body = physics.compound({ x, y, z }, new Quaternion());
  const width = APRON - SHAFT;
  const middle = (APRON + SHAFT) / 2;
  const lay = (dx: number, dz: number, sx: number, sz: number): void => {
    boxes.solidBox(x + dx, y - APRON_THICKNESS / 2, z + dz, sx, APRON_THICKNESS, sz, 0, 0x6c7269);
    physics.block(body, { x: sx, y: APRON_THICKNESS, z: sz }, { x: dx, y: -APRON_THICKNESS / 2, z: dz });
  };
  for (const side of [-middle, middle]) {
    lay(0, side, 2 * APRON, width);
    lay(side, 0, width, 2 * SHAFT);
  }
  paintApron(boxes, x, y, z);
  scene.add(boxes.mesh());
}

/** A warning round the hatch, and a kerb round it all. */
function paintApron(boxes: BoxBatch, x: number, y: number, z: number): void {
  const { amber, slate, pale } = DetailColours;
  for (let quarter = 0; quarter < 4; quarter++) {
    const yaw = (quarter * Math.PI) / 2;
    const [cos, sin] = [Math.cos(yaw), Math.sin(yaw)];
    const lay = (along: number, out: number, length: number, width: number, colour: number): void =>
      boxes.box(x + along * cos + out * sin, y, z - along * sin + out * cos, length, 0.12, width, yaw, colour);
    for (let field = -6; field < 6; field++) lay(1.25 * field, 7.5, 1.25, 1.25, field % 2 ? slate : amber);
    lay(-0.25, APRON, 2 * APRON, 0.5, pale);
  }
}

/** Where the land falls away under the apron's edge, a wall carries it. For when the land has its final shape. */
export function wallApron({ scene, physics, recording, terrain, places }: PopulationContext): void {
  if (!places.silo) return;
  const { x, y, z } = places.silo.hatch.g.position;
  const boxes = new BoxBatch(recording, 'apron');
  const edge = APRON - WALL_PIECE / 2;
  let body: Body | undefined;
  for (let dx = -edge; dx <= edge; dx += WALL_PIECE) {
    for (let dz = -edge; dz <= edge; dz += Math.abs(dx) === edge ? WALL_PIECE : 2 * edge) {
      const gap = y - APRON_THICKNESS - terrain.terrainHeight(x + (dx * APRON) / edge, z + (dz * APRON) / edge);
      if (gap <= 0 || terrain.railDistance(x + dx, z + dz) < RAIL_ROOM) continue;
      const height = gap + WALL_PIECE;
      const middle = -APRON_THICKNESS - height / 2;
      boxes.solidBox(x + dx, y + middle, z + dz, WALL_PIECE, height, WALL_PIECE, 0, CONCRETE);
      body ??= physics.compound({ x, y, z }, new Quaternion());
      physics.block(body, { x: WALL_PIECE, y: height, z: WALL_PIECE }, { x: dx, y: middle, z: dz });
    }
  }
  if (body) scene.add(boxes.mesh());
}
