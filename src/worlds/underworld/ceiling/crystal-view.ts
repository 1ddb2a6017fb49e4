import { InstancedMesh, Matrix4, type Object3D, type PointLight } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import { emptyList } from '../../../math/lists';
import { areCloserThan, type Point3 } from '../../../math/vectors';
import { NearestLights } from '../view/nearest-lights';
import type { CeilingCrystalCluster } from './crystal-cluster';
import type { CrystalPiece } from './crystal-piece';
import { CRYSTAL_STYLES } from './crystal-prism';

/** Within which rubies are drawn, by quality; m. */
const RANGES = [110, 170, 230] as const;
const LIGHT = { colour: 0xff3954, range: 78, reach: 115, height: 65, apart: 16 } as const;
const INTENSITY = 1850;

const GONE = new Matrix4().makeScale(0, 0, 0);

/** Draws all stalactites in one go, the rubies near the camera, and their two lights. */
export class CrystalView {
  readonly stoneBatch: InstancedMesh;
  readonly lights: readonly PointLight[];
  draws = 0;
  private readonly rubies: readonly CeilingCrystalCluster[];
  private readonly glowing: CeilingCrystalCluster[] = [];
  private readonly nearest: NearestLights<CeilingCrystalCluster>;

  constructor(scene: Object3D, clusters: readonly CeilingCrystalCluster[]) {
    this.rubies = clusters.filter(({ luminous }) => luminous);
    const stones = clusters.flatMap(({ luminous, pieces }) => (luminous ? [] : pieces));
    this.stoneBatch = new InstancedMesh(CRYSTAL_STYLES.stone.geometry, CRYSTAL_STYLES.stone.material, stones.length);
    this.stoneBatch.name = 'cave-stalactites';
    this.stoneBatch.receiveShadow = true;
    stones.forEach((piece, index) => {
      piece.batch = index;
      this.stoneBatch.setMatrixAt(index, piece.m.matrixWorld);
    });
    scene.add(this.stoneBatch, ...this.rubies.map(({ g }) => g));

    this.nearest = new NearestLights(scene, LIGHT);
    this.lights = this.nearest.lights;
    for (const light of this.lights) light.name = 'ceiling-ruby-light';
  }

  /** The piece is drawn by itself from now on. */
  release({ batch }: CrystalPiece): void {
    if (batch === undefined) return;
    this.stoneBatch.setMatrixAt(batch, GONE);
    this.stoneBatch.instanceMatrix.needsUpdate = true;
  }

  update(eye: Readonly<Point3>, player: Readonly<Point3>, quality: QualityLevel, time: number): void {
    this.draws = 1;
    emptyList(this.glowing);
    for (const cluster of this.rubies) {
      const { g, glow, alive } = cluster;
      if (alive) this.glowing.push(cluster);
      g.visible = alive && areCloserThan(cluster.pos, eye, RANGES[quality]);
      if (!g.visible || !glow) continue;
      this.draws += cluster.living.length + 1;
      cluster.lightPosition(glow.position).sub(cluster.anchor);
      glow.scale.setScalar(4 + 2 * cluster.strength);
    }
    const lit = this.nearest.choose(this.glowing, player, quality);
    for (const [index, light] of this.lights.entries()) {
      const cluster = lit[index];
      light.userData.cluster = cluster?.id;
      if (!cluster) continue;
      cluster.lightPosition(light.position);
      light.intensity = INTENSITY * cluster.strength * (0.98 + 0.02 * Math.sin(0.7 * time + cluster.phase));
    }
  }
}
