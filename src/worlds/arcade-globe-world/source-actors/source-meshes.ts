import { Group, type Material, Mesh, type Object3D } from 'three';
import type {
  CapturedActor,
  CapturedMaterials,
  CapturedRender,
  OriginalWorldSnapshot,
} from '../../../engine/contracts/original-world';
import type { CapturedPose } from '../../../engine/contracts/structure-blueprint';
import type { Pose } from '../../../engine/contracts/structure-context';
import { restoreDetails } from '../../../models/details/detail-boxes';

/** Lends the flat map's own geometries and materials: they are drawn with, and never changed or disposed. */
export type Catalogue = Pick<OriginalWorldSnapshot, 'geometry' | 'material'>;

export type PosedActor = CapturedActor & { readonly sourcePose: CapturedPose };

type CapturedMesh = Omit<CapturedRender, 'userData' | 'castShadow' | 'receiveShadow'> &
  Partial<Pick<CapturedRender, 'castShadow' | 'receiveShadow'>>;

export function sourceMaterial(catalogue: Catalogue, captured: CapturedMaterials): Material | Material[] {
  return 'ref' in captured ? catalogue.material(captured.ref) : captured.map(({ ref }) => catalogue.material(ref));
}

export function placeAsCaptured<Node extends Object3D>(node: Node, captured: CapturedPose & { name: string }): Node {
  node.name = captured.name;
  node.position.fromArray(captured.position);
  node.quaternion.fromArray(captured.quaternion);
  node.scale.fromArray(captured.scale);
  return node;
}

export function sourceMesh(catalogue: Catalogue, captured: CapturedMesh): Mesh {
  const mesh = new Mesh(catalogue.geometry(captured.geometryRef), sourceMaterial(catalogue, captured.material));
  mesh.castShadow = captured.castShadow ?? false;
  mesh.receiveShadow = captured.receiveShadow ?? false;
  return restoreDetails(placeAsCaptured(mesh, captured), captured.details);
}

/** An actor's empty root, where it stands on the globe. */
export function sourceRoot({ sourceId, sourcePose }: PosedActor, { position, quaternion }: Pose): Group {
  const root = new Group();
  root.name = `source-${sourceId}`;
  root.position.copy(position);
  root.quaternion.copy(quaternion);
  root.scale.fromArray(sourcePose.scale);
  return root;
}

/** The actor's meshes, arranged as on the flat map. The group is in no scene yet. */
export function buildSourceGroup(catalogue: Catalogue, record: PosedActor, pose: Pose): Group {
  const group = sourceRoot(record, pose);
  for (const captured of record.render) {
    if (captured.count !== undefined) throw new Error('Instanced actor models require a dedicated native adapter');
    const mesh = sourceMesh(catalogue, captured);
    mesh.userData = structuredClone(captured.userData);
    group.add(mesh);
  }
  group.updateMatrixWorld(true);
  return group;
}
