import { type Camera, type Object3D, Scene } from 'three';
import { expect, onTestFinished, test } from 'vitest';
import { litView } from '../play/lit-view';
import { openPage } from '../play/opened-page/opened-page';
import { Story } from '../play/opened-page/story';
import { whatIsRead } from '../play/opened-page/what-is-read';
import { expectPicture } from '../play/picture';

test('the garage shows and tells what is chosen, and sends the player off with it', async () => {
  let frames = 0;
  let subject: Object3D | undefined;
  let look = '';
  Scene.prototype.onBeforeRender = (_renderer, scene, camera) => {
    frames++;
    // From then on it turns.
    if (subject === scene.children.at(-1)) return;
    subject = scene.children.at(-1);
    look = litView(scene, camera as Camera);
  };
  onTestFinished(() => void Reflect.deleteProperty(Scene.prototype, 'onBeforeRender'));
  const page = await openPage('?world=wide&mode=tasks&seed=3', { game: false });
  const stand = Object.assign(page.element('garage-preview'), { clientWidth: 640, width: 0, height: 0 });
  page.press('garage-open');
  // Whoever looks in early gets the shaped tank as soon as it has come.
  await page.load();
  await expectPicture('page/garage-tank', look);
  expect([stand.width, stand.height]).toEqual([640, 320]);

  const offer = whatIsRead(page.element('garage-dialog')).join('\n');
  const story = new Story(page);
  await story.tell('the heavy tank', () => page.press('[data-model="bunker"]'));
  await story.tell('a beast', () => page.press('[data-skin="zebra"]'));
  await story.tell('the round for it', () => page.press('preview-round'));
  await story.tell('a shark for its rounds', () => page.press('[data-round-skin="shark"]'));
  await story.tell('another round is looked at', () => page.choose('round-preview-ammo', 'rocket'));
  await expectPicture('page/garage-round', look);
  await story.tell('and another loaded', () => page.choose('garage-ammo', 'pear'));
  await story.tell('another map', () => page.choose('garage-world', 'classic'));
  await story.tell('back to the tank', () => page.press('preview-tank'));
  // It turns, and however many stood there before, only the last one is drawn.
  frames = 0;
  const { y } = subject!.rotation;
  await page.play(1);
  expect([frames > 20 && frames < 40, subject!.rotation.y - y]).toEqual([true, expect.closeTo(0.35, 1)]);

  // After Back the browser fills in the lists by itself.
  const lists = ['garage-ammo', 'round-preview-ammo', 'garage-world'].map((id) => page.element(id));
  const chosen = lists.map(({ value }) => value);
  for (const list of lists) list.value = list.options.find(({ value }) => value !== list.value)!.value;
  page.happen('pageshow');
  expect(lists.map(({ value }) => value)).toEqual(chosen);
  await story.tell('off', () => page.press('garage-apply'));
  await expect(`${offer}\n\n${story}`).toMatchFileSnapshot('../pictures/page/garage.txt');
});
