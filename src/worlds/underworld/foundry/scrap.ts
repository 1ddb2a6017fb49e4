import type { Body } from 'cannon-es';
import { IcosahedronGeometry, type Mesh, Vector3 } from 'three';
import type { ExposureMap } from '../../../engine/contracts/game-entity';
import { lcgRandom } from '../../../math/random-streams';
import type { Triple } from '../../../math/vectors';
import { addDetailBox, bakeDetails } from '../../../models/details/detail-boxes';
import type { ArmedCave } from '../blasts/cave-battle';
import { addCaveMesh } from '../view/cave-material';
import type { Furnace } from './furnace';
import { Paints } from './paints';

const HANGING_HEIGHT = 29; // m
/** It bursts when it has fallen to here, right over the furnace's cap, m. */
const BURST_HEIGHT = 13;
const DENSITY = 350; // kg/m³
const BLAST = { radius: 22, damage: 450 };
const DROP = { x: 0, y: -2, z: 0 };
const SPIN = { x: 0.1, y: 0.2, z: 0 };
const UNSHIELDED: ExposureMap = new Map();
const JUNK = [Paints.rust, Paints.cream, Paints.ochre, Paints.steel, Paints.ochre];

/** The block of scrap that the magnet holds over the middle furnace. */
export class Scrap {
  readonly mesh: Mesh;
  /** While it falls. */
  body?: Body;

  constructor(
    private readonly cave: ArmedCave,
    private readonly furnace: Furnace,
  ) {
    const { x, z } = furnace.pos;
    this.mesh = addCaveMesh(cave.scene, new IcosahedronGeometry(0.5), Paints.steel, [9, 5, 8], [x, HANGING_HEIGHT, z]);
    addJunk(this.mesh);
  }

  drop(): void {
    const { mesh } = this;
    this.body = this.cave.physics.body(mesh, mesh.scale, DROP, SPIN, DENSITY);
    // It starts round the chimney and over the hall's roof, and would stay lying up there.
    this.body.collisionResponse = false;
  }

  update(): void {
    const { mesh, body } = this;
    if (!body) return;
    const { physics, fragments, explode } = this.cave;
    physics.sync(mesh, body);
    if (body.position.y >= BURST_HEIGHT) return;
    const point = new Vector3().copy(body.position);
    physics.remove(body);
    this.body = undefined;
    // A cap is no shield against 126 tonnes.
    this.furnace.blast(point, BLAST.radius, BLAST.damage, UNSHIELDED);
    explode(point, BLAST.radius, BLAST.damage);
    fragments.add(mesh, mesh.scale, body.velocity, SPIN);
  }
}

/** Plates and girders stick out of it on all sides. */
function addJunk(block: Mesh): void {
  const random = lcgRandom(5);
  const within = (reach: number) => (2 * random() - 1) * reach;
  for (let piece = 0; piece < 34; piece++) {
    const size: Triple = piece % 2 ? [0.4, 0.4, 4 + within(1.5)] : [2.2 + within(0.8), 0.25, 1.8 + within(0.6)];
    const place: Triple = [3.2 * Math.sin(2.4 * piece), within(1.5), 2.8 * Math.cos(2.4 * piece)];
    addDetailBox(block, JUNK[piece % JUNK.length]!, size, place, [within(1.2), within(3), within(1.2)]);
  }
  bakeDetails(block);
}
