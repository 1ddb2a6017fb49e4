import { CircleGeometry, Float32BufferAttribute, InstancedMesh, MeshBasicMaterial, Object3D } from 'three';
import type { CaveCreature } from '../cave-life';
import { Spider } from './spider';

const MOST = 24;
const DARKEST = 0.8;
/** Its radius for each metre of the spider's own. */
const SPREAD = 1.5;
const LIFT = 0.1; // m

const placed = new Object3D();
placed.rotation.order = 'YXZ';

/** A dark patch under every spider. The cave's one shadow hardly shows, and without it they would seem to float. */
export class SpiderShadows extends InstancedMesh {
  constructor(private readonly creatures: readonly CaveCreature[]) {
    const disc = new CircleGeometry(1, 16).rotateX(-Math.PI / 2);
    const colours = new Float32BufferAttribute(4 * disc.getAttribute('position').count, 4).setW(0, DARKEST);
    const paint = new MeshBasicMaterial({ vertexColors: true, transparent: true, depthWrite: false });
    super(disc.setAttribute('color', colours), paint, MOST);
    this.name = 'spider-shadows';
    this.frustumCulled = false;
    // Before the landing rings, which it would darken.
    this.renderOrder = -1;
  }

  /** For every frame, while the spiders are posed and those out of sight are hidden. */
  update(): void {
    this.count = 0;
    for (const spider of this.creatures) {
      if (!(spider instanceof Spider && spider.g.visible) || this.count === MOST) continue;
      const { x, z } = spider.pos;
      placed.position.set(x, spider.groundHeight(x, z) + LIFT, z);
      placed.rotation.set(spider.rig.g.rotation.x, spider.yaw, spider.rig.g.rotation.z);
      placed.scale.setScalar(SPREAD * spider.radius);
      placed.updateMatrix();
      this.setMatrixAt(this.count++, placed.matrix);
    }
    this.instanceMatrix.needsUpdate = true;
  }
}
