import { type Object3D, Vector3 } from 'three';
import { type Triple, toTriple } from '../../math/vectors';
import type { FlatGame } from '../runtime/start/flat-game';
import { fixedCamera } from './fixed-camera';

/** Copies of a replay that are listed at most. */
const LISTED_POSES = 20;

/** What the player sees, and where he aims. */
export function viewMembers(game: FlatGame) {
  const { host, stage, layers, frame, view, aimPreview, aimMarks, replay } = game;
  const { camera } = stage;
  return {
    /** The trajectory of the next round, computed anew unless told otherwise. */
    arcState(refresh = true) {
      if (refresh) aimPreview.updateAimPreview();
      // The next trace writes into the same samples.
      return structuredClone(aimPreview.aimPreview) ?? null;
    },

    aimDiagnostics() {
      const cross = host.page.element('cross')?.getBoundingClientRect();
      return {
        layer: layers.active,
        arcScene: sceneOf(aimMarks.aimArc)?.name,
        markerScene: sceneOf(aimMarks.aimRing)?.name,
        projected: toTriple(aimMarks.aimRing.getWorldPosition(new Vector3()).project(camera)),
        cross: cross && [cross.left + cross.width / 2, cross.top + cross.height / 2],
        range: host.page.element('rng')?.textContent,
      };
    },

    camera: () => ({
      position: toTriple(camera.position),
      look: toTriple(layers.spherical?.cameraLook ?? frame.cameraLookTarget),
      direction: toTriple(camera.getWorldDirection(new Vector3())),
      up: toTriple(camera.up),
      quaternion: camera.quaternion.toArray(),
      fov: camera.fov,
      near: camera.near,
      far: camera.far,
      following: view.following,
      projection: camera.projectionMatrix.toArray(),
      view: camera.view && { ...camera.view },
    }),

    /** Fixes the flat map's camera, or lets go of it when either point is missing. */
    inspect(position: Triple | null = null, target: Triple | null = null) {
      frame.cameraOverride = fixedCamera(position, target) ?? undefined;
    },

    replayDebug() {
      const { clip, clones } = replay;
      const shown = clones.filter(({ visible }) => visible);
      const ofRole = (role: string) => shown.filter(({ userData }) => userData.replayRole === role);
      return {
        focus: clip && toTriple(clip.focus),
        camera: toTriple(camera.position),
        actors: clip?.actors.length ?? 0,
        frames: clip?.frames.length ?? 0,
        roofPoses: ofRole('house-roof').map(({ position, quaternion }) => ({
          p: toTriple(position),
          q: quaternion.toArray(),
        })),
        housePanelPositions: ofRole('house-panel').map(({ position }) => toTriple(position)),
        poses: shown
          .slice(0, LISTED_POSES)
          .map(({ position, scale }) => ({ p: toTriple(position), s: toTriple(scale) })),
      };
    },
  };
}

function sceneOf(object: Object3D): Object3D | undefined {
  let root: Object3D | null = object;
  while (root?.parent) root = root.parent;
  return root === object ? undefined : (root ?? undefined);
}
