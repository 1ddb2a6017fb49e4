import { Vector3 } from 'three';
import { test } from 'vitest';
import { UP } from '../../../../src/math/axes';
import { arcStep, levelHeading } from '../../../../src/worlds/cell-planet-world/surface/arcs';
import { surfaceFrame } from '../../../../src/worlds/planet-trajectory';
import { Diary, expectFilm, inSteps, type Scene } from '../../../engine/structures/film';
import { livingPlanet } from './living-planet';

/** Farther off the macrophage does not notice the tank, and the shore still lives; m. */
const UNNOTICED = 82;

/** A shore whose creatures have woken, with the tank so many m off on its way back to the pole. */
function wokenShore(away: number) {
  const world = livingPlanet();
  const { ctx, ecology, enemies, physics, wounds } = world;
  const hub = ecology.hubs[1]!;
  const leave = (metres: number): void =>
    world.park(arcStep(hub.normal, levelHeading(UP, hub.normal), metres, world.radius));
  world.park(hub.normal);
  world.pass(0.1);
  // Whoever is dead is forgotten.
  world.player.alive = false;
  world.pass(0);
  world.player.alive = true;
  leave(away);

  const diary = new Diary();
  diary.middle = hub.position;
  diary.level.copy(surfaceFrame(hub.normal).quaternion).invert();
  Object.assign(ctx, {
    message: (text: string) => diary.noteOrder('reads', text),
    reward: (points: number, text: string) => diary.noteOrder('is paid', points, text),
  });
  const [first, second, third, macrophage] = enemies.entities.filter(({ wave }) => wave.id === hub.id);
  const tank = new Vector3();
  return {
    ...{ hub, ecology, leave, diary, scene: world.scene, debris: [] },
    ...{ viruses: [first!, second!, third!] as const, macrophage: macrophage! },
    step: inSteps(() => world.pass(0)),
    figures: {
      'macrophage: m to the tank': () => macrophage!.pos.distanceTo(physics.rootPosition(tank)),
      'tank: is held': () => (ecology.captured ? 9 : 0),
      'tank: wounds': () => wounds.length,
      'DNA that is left, tens of %': () => hub.dna / 10,
    },
  };
}

/** What the creatures of a shore do, and what is done to them. */
const takes: Record<string, () => Scene> = {
  patrol() {
    const shore = wokenShore(UNNOTICED);
    return { ...shore, seconds: 72, movers: { macrophage: shore.macrophage.g } };
  },
  hunt() {
    const shore = wokenShore(0);
    const { macrophage, leave } = shore;
    return {
      ...shore,
      seconds: 48,
      movers: { macrophage: macrophage.g, ring: macrophage.warning.mesh },
      deeds: [
        [16, () => leave(35)],
        [30, () => macrophage.hit(20, macrophage.aimPoint())],
        [34, () => leave(100)],
        [38, () => leave(20)],
        [44, () => macrophage.hit(500)],
      ],
    };
  },
  infection() {
    const shore = wokenShore(UNNOTICED);
    const { hub, ecology, viruses, leave } = shore;
    const [first, second, third] = viruses;
    return {
      ...shore,
      seconds: 64,
      movers: { 'virus 1': first.g, 'virus 2': second.g, 'virus 3': third.g, ring: first.warning.mesh },
      deeds: [
        [14, () => first.hit(10, first.aimPoint())],
        [30, () => leave(100)],
        [34, () => leave(UNNOTICED)],
        // Nearly all of it: the next injection is the last.
        [36, () => ecology.damageDna(85, hub.pores[0]!.id, 'test')],
        [58, () => second.hit(500)],
      ],
    };
  },
};

test.each(Object.entries(takes))('%s goes as it always has', async (name, play) => {
  await expectFilm(`../planet/${name.replaceAll(' ', '-')}`, play());
});
