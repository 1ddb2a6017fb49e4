import { Box3, InstancedMesh, Mesh, type Object3D, Quaternion, Sphere, Vector3 } from 'three';
import { emptyList } from '../../../../math/lists';
import type { InteractableBinding, InteractableEntry } from './interactable-entry';

export interface AdoptOptions
  extends Pick<InteractableEntry, 'id' | 'kind' | 'hp' | 'onBroken' | 'moving' | 'collidable' | 'rammedByTankOnly'> {
  readonly excludeMeshes?: ReadonlySet<Mesh> | ((mesh: Mesh) => boolean);
  /** Its collider takes the root's own axes: upright boxes round a tilted thing are mostly air. */
  readonly tilted?: boolean;
  /** The call is not remembered for later scans. */
  readonly refresh?: boolean;
}

const bounds = new Box3();
const sphere = new Sphere();

const piecesOf = (mesh: Mesh): number => (mesh instanceof InstancedMesh ? mesh.count : 1);

/** A scene object as one prop. Its entry is kept, and built anew only when the meshes under the root have changed. */
export class AdoptedRoot {
  private entry?: InteractableEntry;
  private readonly meshes: Mesh[] = [];

  constructor(
    readonly root: Object3D,
    readonly options: AdoptOptions,
  ) {}

  /** As the root stands now; nothing for one without meshes. */
  read(): InteractableEntry | undefined {
    const { root, meshes } = this;
    emptyList(meshes);
    root.traverse(this.gather);
    if (meshes.length === 0) return undefined;
    const entry = this.entry && this.bindsAllMeshes(this.entry) ? this.entry : this.newEntry();
    this.entry = entry;
    root.updateWorldMatrix(true, false);
    bounds.setFromObject(root).getBoundingSphere(sphere);
    entry.position.copy(sphere.center);
    entry.radius = sphere.radius;
    if (entry.quaternion) root.getWorldQuaternion(entry.quaternion);
    return entry;
  }

  private bindsAllMeshes({ bindings }: InteractableEntry): boolean {
    let at = 0;
    for (const mesh of this.meshes) {
      for (let left = piecesOf(mesh); left > 0; left--) if (bindings[at++]?.mesh !== mesh) return false;
    }
    return at === bindings.length;
  }

  private newEntry(): InteractableEntry {
    const {
      id,
      kind = 'cell-organic-prop',
      hp,
      onBroken,
      moving = false,
      collidable = true,
      rammedByTankOnly,
    } = this.options;
    const bindings = this.meshes.flatMap((mesh): InteractableBinding[] =>
      mesh instanceof InstancedMesh ? Array.from({ length: mesh.count }, (_, index) => ({ mesh, index })) : [{ mesh }],
    );
    const frame = {
      position: new Vector3(),
      quaternion: moving || this.options.tilted ? new Quaternion() : undefined,
      height: 0,
    };
    return {
      id,
      kind,
      hp,
      onBroken,
      moving,
      collidable,
      rammedByTankOnly,
      bindings,
      ...frame,
      visibilityRoot: this.root,
    };
  }

  private readonly gather = (node: Object3D): void => {
    if (!(node instanceof Mesh)) return;
    const { excludeMeshes } = this.options;
    const isExcluded = typeof excludeMeshes === 'function' ? excludeMeshes(node) : excludeMeshes?.has(node);
    if (!isExcluded) this.meshes.push(node);
  };
}
