import type { BufferGeometry, Object3D } from 'three';

export interface FleetAssetState {
  version: string;
  /** Classes whose model is loaded, in the order in which they arrived. */
  tanks: string[];
  /** Number of forms held. */
  geometry: number;
  /** How often each form was handed out. */
  usage: Record<string, number>;
}

/** The shaped parts and tank models of the model files, as far as they are loaded. */
export interface FleetForms {
  /** The shared geometry of that name, or the fallback while it is not loaded. Callers never dispose it. */
  fleetForm(name: string, fallback: BufferGeometry): BufferGeometry;
  /** The form that a structure's part is built with; the given geometry for kinds and parts without one. */
  fleetFormFor(kind: string, tag: string, geometry: BufferGeometry): BufferGeometry;
  /** The template that tank rigs clone; undefined while it is not loaded. */
  fleetTankRoot(id: string): Object3D | undefined;
  fleetAssetState(): FleetAssetState;
}
