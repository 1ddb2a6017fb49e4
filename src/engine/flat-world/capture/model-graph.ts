/*
 * Writes the drawn model of a vehicle down twice: as a flat list of parts, and as a tree of nodes
 * that can be linked up again. captureModel makes the list and calls captureGraph, which first
 * gives every node an id and only then describes the nodes, since one may refer to another that
 * comes later. captureNode and nodeData replace those references by ids, and captureFittings does
 * the same for the owners of batched boxes.
 */
import type { InstancedMesh, Mesh, Object3D } from 'three';
import type { FittingsBatch } from '../../../models/details/fittings-batch';
import type { CapturedFittings, CapturedModel, GraphNode, ModelGraph } from '../../contracts/original-world';
import type { PlainData, PlainRecord } from '../../contracts/structure-blueprint';
import { captureInstances, capturePose } from './captured-render';
import { copyMembers, isPlainRecord, toPlainData } from './plain-data';
import type { SourceCatalogue } from './source-catalogue';

/** The drawn model of a road vehicle. */
export interface PieceModel {
  g: Object3D;
  /** Holds the pieces that others are drawn for; never in the scene itself. */
  detailRoot: Object3D;
  parts: readonly Mesh[];
  /**
   * Meared to be members of `parts`: captureModel stores their indices there, and a wheel that is
   * not among them gives -1.
   */
  wheels: readonly Mesh[];
  type: string;
  spec: object;
  fittings?: FittingsBatch;
}

export function captureModel(model: PieceModel, catalogue: SourceCatalogue): CapturedModel {
  const { parts, wheels, type, spec } = model;
  return {
    parts: parts.map((mesh) => ({
      geometryRef: catalogue.geometryRef(mesh.geometry),
      material: catalogue.material(mesh.material),
      ...capturePose(mesh),
      userData: toPlainData(mesh.userData) as PlainRecord,
      details: catalogue.details(mesh),
    })),
    wheelPartIndices: wheels.map((wheel) => parts.indexOf(wheel)),
    type,
    spec: toPlainData(spec) as PlainRecord,
    graph: captureGraph(model, catalogue),
  };
}

/** The tree of nodes that the model is drawn from, with the references that its nodes hold to one another. */
function captureGraph(model: PieceModel, catalogue: SourceCatalogue): ModelGraph {
  const { g, detailRoot, parts, wheels, fittings } = model;
  const ids = new Map<Object3D, string>();
  // Parts are walked as well as the two roots, so that a part hanging under neither still gets an
  // id.
  for (const root of [g, detailRoot, ...parts]) {
    // Ids count up from node-0 in the order of the walk. A node met again keeps its first id, and
    // as a Map keeps insertion order, the list of nodes runs in the order of their ids.
    root.traverse((node) => void (ids.has(node) || ids.set(node, `node-${ids.size}`)));
  }
  // The cast hides a miss: a node outside the trees walked above would give undefined, so wheels
  // and owners of fittings have to lie within them.
  const idOf = (node: Object3D): string => ids.get(node) as string;
  return {
    roots: { g: idOf(g), detailRoot: idOf(detailRoot) },
    nodes: [...ids.keys()].map((node) => captureNode(node, ids, catalogue)),
    parts: parts.map(idOf),
    wheels: wheels.map(idOf),
    fittings: fittings?.mesh ? captureFittings(fittings, fittings.mesh, idOf, catalogue) : null,
  };
}

function captureNode(node: Object3D, ids: ReadonlyMap<Object3D, string>, catalogue: SourceCatalogue): GraphNode {
  const mesh = node as Mesh;
  const instanced = node as InstancedMesh;
  // The pose is relative to the parent, unlike that of captureRender. A root whose parent lies
  // outside the model gets null as its parent. Instance colours take three numbers each, so a
  // count of 2 keeps six.
  return {
    id: ids.get(node) as string,
    parent: (node.parent && ids.get(node.parent)) ?? null,
    name: node.name,
    type: node.type,
    ...capturePose(node),
    userData: (nodeData(node.userData, ids) ?? {}) as PlainRecord,
    details: mesh.isMesh ? catalogue.details(mesh) : [],
    ...(mesh.isMesh && {
      geometryRef: catalogue.geometryRef(mesh.geometry),
      material: catalogue.material(mesh.material),
      castShadow: mesh.castShadow,
      receiveShadow: mesh.receiveShadow,
    }),
    ...(instanced.isInstancedMesh && {
      ...captureInstances(instanced),
      instanceColors: instanced.instanceColor
        ? Array.from(instanced.instanceColor.array.subarray(0, instanced.count * 3))
        : null,
    }),
  };
}

/** User data with its references to other nodes: `{ nodeId }` within the model, null to anything beyond it. */
function nodeData(value: unknown, ids: ReadonlyMap<Object3D, string>): PlainData | undefined {
  if (typeof value !== 'object' || value === null) return toPlainData(value);
  // Tested before arrays and records, so that a node is noted by its id and never walked into; its
  // links to parent and children would lead round in circles.
  if ((value as Object3D).isObject3D) {
    const nodeId = ids.get(value as Object3D);
    return nodeId === undefined ? null : { nodeId };
  }
  // A member that yields undefined becomes null, which keeps the others at their indices.
  if (Array.isArray(value)) return value.map((member) => nodeData(member, ids) ?? null);
  return isPlainRecord(value) ? copyMembers(value, (member) => nodeData(member, ids)) : toPlainData(value);
}

function captureFittings(
  { world, compact, records }: FittingsBatch,
  mesh: InstancedMesh,
  idOf: (node: Object3D) => string,
  catalogue: SourceCatalogue,
): CapturedFittings {
  return {
    mesh: idOf(mesh),
    world,
    compact,
    records: [...records].map(([owner, { boxes, frame, slots }]) => {
      // Boxes, slots and details run in parallel: the same position in each speaks of the same
      // box.
      const details = catalogue.details(owner);
      return {
        owner: idOf(owner),
        slots: boxes.map(({ matrix }, slot) => ({
          index: slots[slot]!,
          matrix: frame.clone().multiply(matrix).elements,
          entry: details[slot] as (typeof details)[number],
        })),
      };
    }),
  };
}
