/*
 * Turns a creature's name into the bytes of its model file, by building an armature from its bone
 * table and having its geometry and clips made on that.
 */
import { batGeometry } from './bat/bat-body.ts';
import { batClips } from './bat/bat-clips.ts';
import { BAT_BONES } from './bat/bat-skeleton.ts';
import { demonGeometry } from './demon/demon-body.ts';
import { demonClips } from './demon/demon-clips.ts';
import { DEMON_BONES } from './demon/demon-skeleton.ts';
import { Armature } from './kit/armature.ts';
import { creatureFile } from './kit/creature-file.ts';
import { spiderGeometry } from './spider/spider-body.ts';
import { spiderClips } from './spider/spider-clips.ts';
import { SPIDER_BONES } from './spider/spider-skeleton.ts';

const creatures = {
  spider: { bones: SPIDER_BONES, geometry: spiderGeometry, clips: spiderClips },
  bat: { bones: BAT_BONES, geometry: batGeometry, clips: batClips },
  demon: { bones: DEMON_BONES, geometry: demonGeometry, clips: demonClips },
};

/**
 * Each call gets a fresh armature, because posing changes its bones. The clips must leave it at
 * rest, as `bake` does: creatureFile binds the mesh to whatever pose the bones then have.
 */
export function drawCreature(name: keyof typeof creatures): Promise<Uint8Array> {
  const { bones, geometry, clips } = creatures[name];
  const armature = new Armature(bones);
  return creatureFile(armature, geometry(armature), clips(armature));
}

/**
 * Names the files by hand, so a creature added above needs its name here too.
 */
export const CREATURE_CREDITS = `spider.glb, bat.glb and demon.glb are this project's own work.
Meshes, skeletons and clips are drawn by the scripts in tools/assets/creatures at every build; nothing is downloaded.
`;
