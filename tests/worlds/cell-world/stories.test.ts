import { Mesh, PerspectiveCamera, Scene, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { createGameRenderer } from '../../../src/engine/rendering/game-renderer';
import { groundTexture } from '../../../src/worlds/cell-world/view/ground-texture';
import { PaintedCanvas } from '../../play/painted-canvas';
import { softwareCanvas } from '../../play/software-gl/software-context';
import { FieldStory, type Shot } from '../heightfield-kit/field-story';
import { freshWorld, renderer, supplies } from './fresh-world';

const EXPOSURE = 1.2;

/** The ground's thousands of specks take longer than a world, and are the same in all. */
const grain = new PaintedCanvas(512, 512);
groundTexture(() => grain as unknown as HTMLCanvasElement);
await grain.fix();

function begin() {
  const story = new FieldStory({ renderer, camera: new PerspectiveCamera(62, 16 / 9) }, EXPOSURE);
  const labels: PaintedCanvas[] = [];
  const makeCanvas = (width: number, height: number) => {
    const canvas = new PaintedCanvas(width, height, true);
    if (width === height) canvas.pixels = grain.pixels;
    else labels.push(canvas);
    return canvas as unknown as HTMLCanvasElement;
  };
  const scene = freshWorld({ ...story.ears, supplies: { ...supplies, makeCanvas } });
  return {
    ...scene,
    story,
    note: (moment: string, shot?: Shot) => story.note(moment, scene.world, shot),
    noteAir: (moment: string, place: Vector3, letter?: number) => story.noteAir(moment, scene.world, place, letter),
    async paint(name: string, shot?: Shot): Promise<void> {
      for (const label of labels) await label.fix();
      await story.paint(`cell-${name}`, scene.world, shot);
    },
  };
}

test('viruses eat the own DNA, a macrophage holds the tank, and a guard runs at it', async () => {
  const { story, note, noteAir, paint, run, enemy, layout, height, park } = begin();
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
  const victim = enemy('driller-pore-3');
  const heart = victim.aimPoint();
  victim.hit(999);
  run(0.1);
  noteAir('another one bursts', heart, 0.25);
  // Soon they meet, and where they go then hangs on the least push.
  run(0.1);
  await paint('pieces', [new Vector3(6, 4, 6).add(heart), heart]);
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
  const guard = enemy('guard-1');
  park(guard.pos.x + 18, guard.pos.z + 13);
  run(15, () => guard.phase === 'warning');
  run(1);
  note('a guard marks its lane');
  run(3, () => guard.phase === 'dash');
  run(0.2);
  note('it runs at the tank');
  await story.end('own-dna');
});

test('the foreign cell is opened, its DNA is shot, and the fold opens', async () => {
  const { story, note, noteAir, paint, run, enemies, shellEntity, coreEntity, layout, park } = begin();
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
    await paint(moment.replaceAll(' ', '-'), [mark.clone().sub(enemy).setLength(16).add(mark), mark]);
  }
  await paint('opened', cell);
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

test('the own DNA flashes, and giants stand all round the sky', async () => {
  const { paint, run, ownDna, layout, height } = begin();
  const { own, fold } = layout;
  // The waves go by the same clock as all that sways, which stands still in these pictures.
  run(6.5);
  ownDna.damage(30, 'driller-pore-1');
  run(0.4);
  await paint('hurt', [
    new Vector3(own.x + 7, 17, own.z - 24),
    new Vector3(own.x - 8, height(own.x, own.z), own.z - 6),
  ]);
  ownDna.damage(100, 'driller-pore-1');
  run(0.6);
  await paint('dead', [
    new Vector3(own.x + 7, 17, own.z - 24),
    new Vector3(own.x - 8, height(own.x, own.z), own.z - 6),
  ]);
  const eye = new Vector3(fold.x, fold.y + 8, fold.z - 20);
  for (const [name, x, z] of [
    ['east', 1, -0.3],
    ['south', 0.2, 1],
    ['west', -1, 0.5],
  ] as const) {
    await paint(`sky-${name}`, [eye, new Vector3(x, 0.3, z).add(eye)]);
  }
});

test('the membrane beats as long as its DNA lives', () => {
  const { view, height } = begin();
  const { mesh, uniforms } = view.ground;
  const screen = softwareCanvas(12, 12);
  const painter = createGameRenderer(screen);
  // No lamp outshines it.
  const dark = new Scene().add(new Mesh(mesh.geometry, mesh.material));
  const eye = new PerspectiveCamera(50, 1, 0.1, 200);
  eye.position.set(60, height(60, 40) + 30, 40);
  eye.lookAt(60, 0, 41);
  const glowOf = (health: number): number => {
    uniforms.cellHealth.value = health;
    let sum = 0;
    for (let clock = 0; clock < 8; clock++) {
      uniforms.cellTime.value = clock;
      painter.render(dark, eye);
      for (const [at, byte] of screen.readScreen().entries()) sum += at % 4 < 3 ? byte : 0;
    }
    return sum;
  };
  expect(glowOf(1)).toBeGreaterThan(1.1 * glowOf(0));
});
