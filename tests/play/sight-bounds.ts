import { type BufferGeometry, type InstancedMesh, Matrix4, type Mesh, type Object3D, Sphere, Vector3 } from 'three';

/** The corners of rocks stand out of the ball that they roll on: nobody sees that. */
const SLACK = 1.25;

const corner = new Vector3();
const place = new Matrix4();
const around = new Sphere();

/**
 * The renderer leaves out what lies beside the view, by a sphere that it measures when it first meets a thing: whatever
 * has moved or grown since vanishes while the player looks at it.
 */
export class SightBounds {
  /** What reaches out of its sphere. */
  readonly lost = new Set<string>();
  private readonly measured = new WeakMap<BufferGeometry, number>();
  private frames = 0;

  /** A look at all that is drawn is dear, and comes in every so many frames. */
  constructor(private readonly stride = 40) {}

  draw(scene: Object3D): void {
    const isLooking = ++this.frames % this.stride === 0;
    scene.traverseVisible((node) => {
      const mesh = node as Mesh & Partial<InstancedMesh>;
      const { geometry, frustumCulled } = mesh;
      if (!frustumCulled || !geometry?.getAttribute('position')) return;
      const measured = mesh.isInstancedMesh ? (mesh as InstancedMesh) : geometry;
      if (!measured.boundingSphere) measured.computeBoundingSphere();
      if (!isLooking) return;
      if (mesh.isInstancedMesh) this.checkInstances(mesh as InstancedMesh);
      else if (!('isSkinnedMesh' in mesh)) this.checkCorners(mesh);
    });
  }

  private checkInstances(mesh: InstancedMesh): void {
    const { center, radius } = mesh.boundingSphere!;
    const { geometry } = mesh;
    if (!geometry.boundingSphere) geometry.computeBoundingSphere();
    for (let instance = 0; instance < mesh.count; instance++) {
      mesh.getMatrixAt(instance, place);
      around.copy(geometry.boundingSphere!).applyMatrix4(place);
      if (around.radius > 0 && around.center.distanceTo(center) > SLACK * radius) this.lose(mesh);
    }
  }

  private checkCorners(mesh: Mesh): void {
    const { geometry } = mesh;
    const { index, drawRange } = geometry;
    const positions = geometry.getAttribute('position');
    const version = 'version' in positions ? positions.version : positions.data.version;
    if (this.measured.get(geometry) === version) return;
    this.measured.set(geometry, version);
    const { center, radius } = geometry.boundingSphere!;
    const end = Math.min((index ?? positions).count, drawRange.start + drawRange.count);
    for (let at = drawRange.start; at < end; at++) {
      corner.fromBufferAttribute(positions, index?.getX(at) ?? at);
      if (corner.distanceTo(center) <= SLACK * radius) continue;
      this.lose(mesh);
      return;
    }
  }

  private lose(mesh: Mesh): void {
    this.lost.add(mesh.name || `${mesh.parent?.name} ${mesh.geometry.type}`);
  }
}
