import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { paintsOf } from '../../play/paints';
import { FieldStory, type Shot } from '../heightfield-kit/field-story';
import { freshWorld, renderer } from './fresh-world';

const EXPOSURE = 1.2;

function begin() {
  const story = new FieldStory({ renderer, camera: new PerspectiveCamera(62, 16 / 9) }, EXPOSURE);
  const scene = freshWorld(story.ears);
  return {
    ...scene,
    story,
    note: (moment: string, shot?: Shot) => story.note(moment, scene.world, shot),
    noteAir: (moment: string, place: Vector3) => story.noteAir(moment, scene.world, place),
  };
}

test('the whole membrane wears its paints', async () => {
  const { run, look } = freshWorld();
  run(0.1);
  await expect(look((scene) => paintsOf(scene, true)).replaceAll(', ', '\n')).toMatchFileSnapshot(
    '../../pictures/fields/cell-paints.txt',
  );
});

test('viruses eat the own DNA, and a macrophage holds the tank', async () => {
  const { story, note, noteAir, run, enemy, layout, height, park } = begin();
  const { x, z } = layout.own;
  const own: Shot = [new Vector3(x + 14, height(x, z) + 9, z + 14), new Vector3(x, height(x, z), z)];
  run(0.5);
  note('from the fold');
  note('the own DNA', own);
  const driller = enemy('driller-pore-1');
  const pore: Shot = [driller.pos.clone().add(new Vector3(14, 9, 12)), driller.pos.clone().setY(driller.pos.y + 3)];
  run(18, () => driller.phase === 'warning');
  run(2);
  note('a virus warns', pore);
  run(5, () => driller.phase === 'inject');
  run(0.15);
  note('it injects', pore);
  noteAir('bubbles rise', driller.pos);
  run(0.5);
  note('the DNA feels it', own);
  const hunter = enemy('macrophage-1');
  park(hunter.pos.x, hunter.pos.z + 13);
  run(9, () => hunter.phase === 'warning');
  run(1);
  note('a macrophage marks its ring');
  run(3, () => hunter.phase === 'captured');
  run(1);
  note('it holds the tank');
  hunter.hit(10, undefined, { weak: true });
  run(0.3);
  note('it lets go');
  await story.end('own-dna');
});

test('the foreign cell is opened, its DNA is shot, and the fold opens', async () => {
  const { story, note, noteAir, run, enemies, shellEntity, coreEntity, layout, park } = begin();
  const { enemy, fold } = layout;
  const cell: Shot = [new Vector3(45, 30, -30), new Vector3(enemy.x, enemy.y, enemy.z)];
  const home: Shot = [new Vector3(fold.x + 20, fold.y + 14, fold.z - 22), new Vector3(fold.x, fold.y, fold.z)];
  run(0.1);
  note('whole', cell);
  note('the fold waits', home);
  for (const moment of ['one mark is broken', 'both are']) {
    const mark = shellEntity.aimPoint();
    shellEntity.hit(100, mark);
    run(0.2);
    note(moment, cell);
    noteAir(moment, mark);
  }
  coreEntity.hit(90, coreEntity.aimPoint());
  run(0.5);
  note('the DNA is hurt', cell);
  coreEntity.hit(90, coreEntity.aimPoint());
  run(0.3);
  note('it is gone', cell);
  for (const creature of enemies.entities) creature.hit(999);
  run(0.1);
  note('the fold is open', home);
  for (const z of [40, 78]) {
    park(0, z);
    run(1.5);
  }
  note('at home');
  await story.end('foreign-cell');
});
