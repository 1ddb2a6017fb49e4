import { Quaternion } from 'three';
import { BoxBatch } from '../../../../models/box-batch';
import { DetailColours } from '../../../../models/detail-colours';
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
  const boxes = new BoxBatch(recording);
  const body = physics.compound({ x, y, z }, new Quaternion());
  const width = APRON - SHAFT;
  const middle = (APRON + SHAFT) / 2;
  const lay = (dx: number, dz: number, sx: number, sz: number): void => {
    boxes.box(x + dx, y - APRON_THICKNESS / 2, z + dz, sx, APRON_THICKNESS, sz, 0, 0x6c7269);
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
