import { AmbientLight, Group, type MeshBasicMaterial, type PerspectiveCamera, Vector3 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { SightGap } from '../../../engine/library';
import { groundNormal } from '../../../math/ground-normal';
import { pushBounded } from '../../../math/lists';
import { toTriple } from '../../../math/vectors';
import type { CellBodyOptions, CellBodyRig } from '../../cell-creatures/bodies/cell-body';
import { createGroundRibbon } from '../../cell-creatures/bodies/ground-ribbon';
import type { OwnDnaWell } from '../../cell-creatures/bodies/own-dna-well';
import { createTextLabel } from '../../cell-creatures/bodies/text-label';
import type { FarView } from '../../cell-creatures/distance/far-view';
import { DrawnFlora, type DrawnGrowth } from '../../cell-creatures/flora/drawn-flora';
import { createMembraneArt, type MembraneArt } from '../../cell-creatures/flora/membrane-art';
import { addFlatRing, type MeshOf } from '../../cell-creatures/meshes';
import type { OwnDnaHit } from '../own-dna';
import type { CellProgress } from '../progress';
import type { ViewedSite } from '../site';
import { addBackdrop } from './backdrop';
import { createDistantCell } from './distant-cell';
import { drivewayTest } from './driveways';
import { ForeignCellLook } from './foreign-cell-look';
import { WAVES } from './ground-shader';
import { drape, MembraneGround } from './membrane-ground';
import { OwnDnaLook } from './own-dna-look';
import { PoreLook } from './pore-look';

const NEIGHBOURS: readonly CellBodyOptions[] = [
  {
    name: 'Дальняя сиреневая',
    position: [-95, 42, -125],
    radius: 22,
    color: 0xbca0e4,
    nucleusColor: 0x80649a,
    phase: 1.6,
  },
  {
    name: 'Дальняя коралловая',
    position: [102, 50, -135],
    radius: 24,
    color: 0xe99dac,
    nucleusColor: 0xac697f,
    phase: 3,
  },
];

// biome-ignore format: one ribbon to a line
const RIBBONS: readonly [points: [number, number][], halfWidth: number, colour: number, opacity: number][] = [
  [[[-8, 70], [-40, 45], [-75, 19], [-100, -12]], 0.4, 0xc0d4ad, 0.26],
  [[[8, 70], [40, 45], [75, 19], [100, -12]], 0.4, 0xc0d4ad, 0.26],
  [[[-35, -28], [-22, -29], [-4, -25], [14, -22], [30, -23], [38, -27]], 0.32, 0xbbd1ac, 0.3],
  [[[-73, -9], [-43, -4], [-17, -9], [13, -6], [43, -11], [72, -8]], 0.2, 0xa9c5ac, 0.2],
];

/** m from the centre. */
const FLORA_REACH = 114;
const FOLD = { waiting: 0xd6d99c, open: 0xc5ef95 };

function plantFlora(root: Group, { ctx, layout, height }: ViewedSite): MembraneArt {
  return createMembraneArt({
    scene: root,
    seed: layout.seed + 21973,
    quality: ctx.quality(),
    bounds: { minU: -FLORA_REACH, maxU: FLORA_REACH, minV: -FLORA_REACH, maxV: FLORA_REACH },
    sample(u, v) {
      const position = new Vector3(u, height(u, v), v);
      return { position, normal: groundNormal(height, position, 0.5, new Vector3()) };
    },
    isDriveway: drivewayTest(layout),
  });
}

/** Everything of the flat cell world that is no creature, round or fragment. */
export class CellWorldView {
  readonly root = new Group();
  readonly ground: MembraneGround;
  readonly ownLook: OwnDnaLook;
  readonly own: OwnDnaWell;
  readonly art: MembraneArt;
  private readonly backdrop: FarView;
  private readonly flora: DrawnFlora;
  private readonly sightGap: SightGap<DrawnGrowth>;
  readonly pores: readonly PoreLook[];
  readonly foldRing: MeshOf<MeshBasicMaterial>;
  readonly enemyLook: ForeignCellLook;
  readonly enemy: CellBodyRig;
  readonly neighbours: readonly CellBodyRig[];
  /** The last hits on the own DNA, oldest first. */
  readonly injuries: OwnDnaHit[] = [];

  /** `progress` is first read by `update`; `grown` is called now and then, when there is more to be seen. */
  constructor(
    site: ViewedSite,
    private readonly progress: CellProgress,
    grown: () => void,
  ) {
    const { root } = this;
    const { ctx, scene, layout, height } = site;
    scene.add(root);
    // Light that the water scatters. It stands in for the environment map, without which the tank's paint goes black.
    root.add(new AmbientLight(0xd8f2ec, 0.75));
    this.ground = new MembraneGround(root, site);
    this.backdrop = addBackdrop(root, this.ground.uniforms.cellTime);
    grown();
    this.ownLook = new OwnDnaLook(root, site);
    this.own = this.ownLook.well;
    this.art = plantFlora(root, site);
    this.flora = new DrawnFlora(this.art);
    this.sightGap = new SightGap(this.flora.growths, this.flora);
    grown();
    this.pores = layout.pores.map((pore) => new PoreLook(root, pore, layout.own, height));
    for (const ribbon of RIBBONS) createGroundRibbon(root, height, ...ribbon);

    const { x, z, radius } = layout.fold;
    this.foldRing = drape(addFlatRing(root, [x, height(x, z) + 0.15, z], radius, FOLD.waiting), height);
    const foldLabel = createTextLabel(root, ctx.supplies.makeCanvas, 'СКЛАДКА · ВОЗВРАТ', 0xe7e2b4, 18);
    foldLabel.position.set(x, height(x, z) + 4, z + radius + 4);

    this.enemyLook = new ForeignCellLook(root, site);
    this.enemy = this.enemyLook.cell;
    grown();
    this.neighbours = NEIGHBOURS.map((options) => createDistantCell(root, options));
  }

  /** Once in every step. Rounds meet the foreign cell where this leaves it. */
  update(): void {
    const { progress } = this;
    this.enemyLook.update(progress);
    for (const cell of this.neighbours) cell.pose(progress.clock);
    this.updateOwn();
    this.art.update(progress.clock);
    this.foldRing.material.color.setHex(progress.objectivesDone() ? FOLD.open : FOLD.waiting);
    this.root.updateMatrixWorld();
  }

  /** Once a frame, when the camera has its place. No growth hides the subject. */
  prepare(camera: PerspectiveCamera, quality: QualityLevel, dt: number, subject?: Vector3): void {
    this.sightGap.open(dt, camera.position, subject);
    this.flora.update(camera, quality);
    this.backdrop.show(camera);
  }

  onOwnDnaHit(hit: OwnDnaHit): void {
    pushBounded(this.injuries, hit, WAVES);
    for (const look of this.pores) if (look.pore.id === hit.poreId) look.lastHit = hit;
    this.updateOwn();
  }

  updateOwn(): void {
    const { progress, injuries } = this;
    const { clock, ownDnaShare } = progress;
    this.ground.update(clock, ownDnaShare, injuries);
    this.ownLook.update(clock, ownDnaShare, injuries);
    for (const look of this.pores) look.update(clock, progress.warningAt(look.pore));
  }

  get ownVisual() {
    const { ownDnaLastHit, ownDnaDestroyed } = this.progress;
    return {
      ...this.ownLook.state(),
      lastHit: structuredClone(ownDnaLastHit),
      destroyed: ownDnaDestroyed,
      pores: this.pores.map((look) => look.state()),
    };
  }

  state() {
    const { x, z, radius, centre } = this.own;
    return {
      art: this.art.state(),
      cells: [this.enemy, ...this.neighbours].map((cell) => cell.state()),
      own: this.ownVisual,
      ownDnaPosition: toTriple(centre),
      groundWindow: { x, z, radius },
    };
  }
}
