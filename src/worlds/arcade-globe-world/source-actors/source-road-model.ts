import { Group, type Mesh, type Object3D } from 'three';
import type { GraphNode } from '../../../engine/contracts/original-world';
import type { PlainData } from '../../../engine/contracts/structure-blueprint';
import type { Pose } from '../../../engine/contracts/structure-context';
import { assembleVehicleModel, type VehicleRecord } from '../../../engine/library';
import { type Catalogue, type PosedActor, placeAsCaptured, sourceMesh, sourceRoot } from './source-meshes';

/** Puts a vehicle together from its captured pieces; what only drew them in one go is made anew. */
export function buildSourceRoadModel(catalogue: Catalogue, record: PosedActor, pose: Pose): VehicleRecord['model'] {
  const { model } = record;
  if (!model?.graph.nodes.length || !model.graph.parts.length || !model.graph.wheels.length) {
    throw new Error('Missing actual source road model hierarchy');
  }
  const { roots, parts: partIds, wheels: wheelIds } = model.graph;
  const nodes = new Map(model.graph.nodes.map((node) => [node.id, node]));
  const g = sourceRoot(record, pose);
  const meshes = new Map(partIds.map((id) => [id, partMesh(catalogue, nodes.get(id))]));
  const built = new Map<string, Object3D>([[roots.g, g], ...meshes]);

  const holder = (id: string | null): Object3D => {
    if (id === null || id === roots.detailRoot) return g;
    const known = built.get(id);
    if (known) return known;
    const node = nodes.get(id);
    if (!node || node.geometryRef) throw new Error('Unknown source model parent');
    const group = placeAsCaptured(new Group(), node);
    built.set(id, group);
    holder(node.parent).add(group);
    return group;
  };
  const referent = (id: string): Object3D | undefined =>
    id === roots.detailRoot || nodes.get(id)?.geometryRef ? built.get(id) : holder(id);

  for (const [id, mesh] of meshes) holder(nodes.get(id)!.parent).add(mesh);
  for (const [id, object] of built) Object.assign(object.userData, resolve(nodes.get(id)?.userData ?? {}, referent));

  const wheels = wheelIds.map((id) => meshes.get(id));
  if (!wheels.every((wheel) => wheel !== undefined)) throw new Error('Missing source wheels');
  const parts = [...meshes.values()];
  const { spec, type } = model as unknown as Pick<VehicleRecord, 'spec' | 'type'>;
  const details = parts.filter(({ userData }) => userData.roadBatch);
  return assembleVehicleModel({ g, parts, details, wheels, spec: structuredClone(spec), type });
}

function partMesh(catalogue: Catalogue, node: GraphNode | undefined): Mesh {
  if (!node?.geometryRef || !node.material || node.count !== undefined) throw new Error('Unknown source road part');
  return sourceMesh(catalogue, { ...node, geometryRef: node.geometryRef, material: node.material });
}

/** A copy in which `{ nodeId }` is the node itself; a reference to what was not built is left out. */
function resolve(data: PlainData, referent: (id: string) => Object3D | undefined): unknown {
  if (typeof data !== 'object' || data === null) return data;
  if (Array.isArray(data)) return data.map((entry) => resolve(entry, referent)).filter((entry) => entry !== undefined);
  if ('nodeId' in data) return referent(String(data.nodeId));
  const entries = Object.entries(data).map(([name, entry]) => [name, resolve(entry, referent)]);
  return Object.fromEntries(entries.filter(([, entry]) => entry !== undefined));
}
