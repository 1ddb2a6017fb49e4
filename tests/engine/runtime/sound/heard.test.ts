import { fileURLToPath } from 'node:url';
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { Tree } from '../../../../src/engine/flat-world/scenery/tree';
import { createInspection } from '../../../../src/engine/inspection/inspection-object';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import { fakeAudio } from '../../../play/fake-audio';
import { fakeHost } from '../../../play/fake-host';
import { describeVoice } from '../../../play/voices';

const known = fileURLToPath(new URL('../../../pictures/sounds.txt', import.meta.url));

test('whatever the player does, and whatever happens to him, has its sound', async () => {
  const { ctx, parameters, sweeps } = fakeAudio();
  const host = Object.assign(fakeHost(), { createAudio: () => ctx });
  const game = startGame(host);
  const tank = createInspection(game);
  const { arcade, battle, player, publicGame, registry, terrain, waves } = game;
  const { x, z } = player.pos;
  terrain.refresh(...terrain.reshape(x, z, 170, () => 12));
  publicGame.resume();
  expect(parameters.gain![0]!.value, 'as loud as it is set').toBe(0.55);
  const play = (seconds: number): void => {
    for (let time = 0; time < seconds; time += 0.05) host.frame(50);
  };
  play(1);
  const lines: string[] = [];
  const listen = (what: string, act: () => unknown): void => {
    sweeps.length = 0;
    act();
    const voices = new Set<string>();
    // Each voice sweeps its pitch, and then its loudness.
    for (let at = 0; at + 1 < sweeps.length; at += 2) {
      const [{ type, from, to }, { from: gain, since, until }] = [sweeps[at]!, sweeps[at + 1]!];
      voices.add(describeVoice(until - since, from, to, gain, type));
    }
    lines.push(`${what}: ${[...voices].join(', ') || 'nothing'}`);
  };
  const press = (code: string) => () => host.events.dispatchEvent(Object.assign(new Event('keydown'), { code }));
  const burst = (away: number) => () => battle.explode(new Vector3(away, 0, 0).add(player.pos), 12, 0);

  listen('another camera', press('KeyC'));
  listen('the path of the round', press('KeyT'));
  listen('a shot', () => publicGame.fire());
  listen('the heavy one', () => publicGame.fire(true));
  game.combat.projectiles.projectiles.length = 0;
  listen('a burst near by', burst(20));
  listen('half way to where none is heard', burst(130));
  listen('beyond', burst(300));
  game.protection.clear();
  player.hp = 1e4;
  listen('a hit', () => player.damage(20, 'ПРОВЕРКА'));
  listen('a scratch', () => player.damage(2, 'ПРОВЕРКА'));
  const trees = registry.entities.filter((thing) => thing instanceof Tree);
  const tree = trees.sort((a, b) => a.pos.distanceTo(player.pos) - b.pos.distanceTo(player.pos))[0]!;
  listen('a tree breaks', () => tree.blast(tree.pos, 5, 500));
  const crate = tank.dropSupply();
  tank.relocate(crate.pos.x, crate.pos.z);
  listen('supplies', () => play(0.1));
  listen('a raid', () => game.callBomber());
  listen('an atomic submarine', () => {
    arcade.spawnSubmarine();
    play(0.1);
  });
  arcade.sub?.destroy();
  listen('a wave', () => waves.update(4.1));
  waves.update(5);
  tank.killAll();
  play(0.1);
  listen('the end of a wave', () => waves.update(0.1));
  // Into the sky, where it strikes nothing.
  player.elev = 0.7;
  listen('the laser', () => {
    game.laser.hold(true);
    play(4);
    game.laser.hold(false);
  });
  const foe = game.spawnEnemy(player.pos.x + 60, player.pos.z, 1, 'tiger');
  listen("an enemy's gun", () => foe.fire());
  listen('his end', () => foe.destroy());
  await expect(lines.join('\n')).toMatchFileSnapshot(known);
});
