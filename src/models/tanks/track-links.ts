import { InstancedMesh, type Mesh, type Object3D } from 'three';
import type { PlacedGeometry } from '../kit/mesh-vertices';
import { placeInstance } from '../kit/place-instance';
import type { TrackLinkBatch } from './tank-rig';

/** Links that run round their belt and ride on its springs stay so near to where the track was measured, m. */
const PLAY = 1;

/** Draws links of one geometry and material, children of the parent, at most 32 of them. */
export function instanceTrackLinks(parent: Object3D, links: readonly Mesh[]): TrackLinkBatch {
  return new TrackLinkInstances(parent, links);
}

/** Where a track's meshes, children of the tank's root, stand now. */
export function placesOf(belt: Mesh, links: readonly Mesh[]): PlacedGeometry[] {
  return [belt, ...links].map((mesh) => {
    mesh.updateMatrix();
    return { geometry: mesh.geometry, matrix: mesh.matrix.clone() };
  });
}

class TrackLinkInstances implements TrackLinkBatch {
  readonly mesh: InstancedMesh;
  private readonly layers: readonly number[];
  /** Local matrices as last drawn, and the visible links as a bit mask. */
  private readonly drawn: Float32Array;
  private shown = -1;
  private released = false;

  constructor(
    parent: Object3D,
    private readonly links: readonly Mesh[],
  ) {
    const [first] = links;
    if (!first) throw new Error('Track links: a track needs links');
    this.mesh = new InstancedMesh(first.geometry, first.material, links.length);
    this.mesh.name = 'tank-track-links';
    this.mesh.userData.visualOnly = true;
    this.mesh.castShadow = true;
    this.mesh.receiveShadow = true;
    parent.add(this.mesh);
    this.drawn = new Float32Array(links.length * 16);
    // On no layer a link is not drawn by itself, but it still has a place, a visibility and a life as debris.
    this.layers = links.map((link) => link.layers.mask);
    for (const link of links) link.layers.mask = 0;
    this.sync();
  }

  sync(): void {
    const shownBefore = this.shown;
    if (this.released || !this.noteChanges()) return;
    let instance = 0;
    for (const link of this.links) {
      if (link.visible) placeInstance(this.mesh, instance++, link.matrix);
    }
    this.mesh.count = instance;
    this.mesh.visible = instance > 0;
    if (this.shown === shownBefore) return;
    this.mesh.computeBoundingSphere();
    this.mesh.boundingSphere!.radius += PLAY;
  }

  materialize(): void {
    if (this.released) return;
    this.released = true;
    this.mesh.removeFromParent();
    this.links.forEach((link, index) => {
      link.layers.mask = this.layers[index]!;
    });
    this.mesh.dispose();
  }

  dispose(): void {
    this.materialize();
  }

  private noteChanges(): boolean {
    const { links, drawn } = this;
    let shown = 0;
    let moved = false;
    for (let index = 0; index < links.length; index++) {
      const link = links[index]!;
      if (!link.visible) continue;
      shown |= 1 << index;
      link.updateMatrix();
      const { elements } = link.matrix;
      for (let i = 0, at = index * 16; i < 16; i++, at++) {
        const value = Math.fround(elements[i]!);
        if (drawn[at] === value) continue;
        drawn[at] = value;
        moved = true;
      }
    }
    if (shown === this.shown && !moved) return false;
    this.shown = shown;
    return true;
  }
}
