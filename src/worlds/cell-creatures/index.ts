/** The art and the puppets that both cell worlds share. It holds no rule of the game. */
export { CellBodyRig, createCellBody } from './bodies/cell-body';
export { MITOCHONDRIA } from './bodies/cell-breathing';
export { createDnaHelix, type DnaHelix } from './bodies/dna-helix';
export { type CellLightRig, createCellLighting } from './bodies/lighting';
export { cellShellMaterial, GLASS_ORDER } from './bodies/shell-material';
export { FarLife, FINISH, onSphere } from './distance/far-life';
export { createFarView, type FarView } from './distance/far-view';
export { createMembraneArt, MembraneArt } from './flora/membrane-art';
export { membraneArtId } from './flora/placement';
export type { NativeColliderPart } from './flora/prototypes';
export {
  addMesh,
  curveThrough,
  listOf,
  type MeshOf,
  transformSnapshot,
} from './meshes';
export { CELL_PALETTE, hexColour } from './palette';
export { type AttackPose, attackTimeline } from './rigs/attack-pose';
export { createCellCreature, type RigsByKind } from './rigs/create-creature';
export { type CellCreatureKind, CellCreatureRig } from './rigs/creature-rig';
export { letRoundsPass } from './rigs/rig-meshes';
export { cellRandom, cellSeedHash } from './seeds';
export { TissueMaterial } from './tissue-material';
