/*
 * Binds a geometry to an armature's bones and hands the scene and clips to modelFile.
 */
import { type AnimationClip, type BufferGeometry, MeshStandardMaterial, Scene, Skeleton, SkinnedMesh } from 'three';
import { modelFile } from '../../model-file.ts';
import type { Armature } from './armature.ts';

/** One skinned mesh without images, so that Node loads the file too. */
export function creatureFile(
  armature: Armature,
  geometry: BufferGeometry,
  clips: AnimationClip[],
): Promise<Uint8Array> {
  const mesh = new SkinnedMesh(geometry, new MeshStandardMaterial({ vertexColors: true }));
  mesh.name = 'skin';
  // The first bone must be the root of all others, which enter the scene as its descendants.
  const scene = new Scene().add(mesh, armature.bones[0]!);
  // Must come before the Skeleton, which takes its inverse bind matrices from the bones' world
  // matrices.
  scene.updateMatrixWorld(true);
  mesh.bind(new Skeleton(armature.bones));
  return modelFile(scene, clips);
}
