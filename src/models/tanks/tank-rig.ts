import type { Group, InstancedMesh, Mesh, Object3D } from 'three';
import type { PlacedGeometry } from '../kit/mesh-vertices';

/** Draws the links of one track in one go; the links themselves stay in the scene graph, undrawn. */
export interface TrackLinkBatch {
  readonly mesh: InstancedMesh;
  /** Takes over where the links are and which of them are visible; uploads nothing when nothing changed. */
  sync(): void;
  /** Hands every link back to individual drawing, for good. */
  materialize(): void;
  dispose(): void;
}

export interface TrackBelt {
  belt: Mesh;
  links: Mesh[];
  batch: TrackLinkBatch;
  /** Belt and links as they were built, in the tank's own frame, however they have run, torn or been hidden since. */
  atRest: readonly PlacedGeometry[];
  /** The whole belt's scale along y; a torn belt is drawn flatter. Only rigs from model files have it. */
  baseHeight?: number;
}

/**
 * A tank as it is drawn, in metres: it faces +z and stands on y = 0. Player, enemies, guards and the garage all use
 * this one record, so that every tank is aimed, driven and blown up the same way.
 */
export interface TankRig {
  /** Placed and turned by its owner. */
  g: Group;
  /** Turns about y. */
  turret: Object3D;
  /** Tilts about x; a negative angle raises the gun. */
  pivot: Object3D;
  /** Slides along -z when the gun fires. */
  recoil: Object3D;
  /** Rounds start here. */
  muzzleTip: Object3D;
  barrel: Mesh;
  muzzle: Mesh;
  /** Ten road wheels, one side after the other; `userData.restY` is the height of a wheel at rest, where known. */
  wheels: Mesh[];
  /** The dark disc under the tank. */
  contact: Mesh;
  trackBelts: TrackBelt[];
  /** The ids that were asked for, known or not. */
  model: string;
  skin: string;
  /** Absent on a procedural tank. */
  source?: 'blender-glb';
  detailBoxes: number;
  /** The meshes under a node that can be hit and break off; without a node, those of the whole tank as it is now. */
  fragmentMeshes(root?: Object3D): Mesh[];
  /** To be called after links moved or changed visibility. */
  syncTracks(): void;
  /** To be called before the rig's meshes leave it as debris. */
  materializeTracks(): void;
  dispose(): void;
}
