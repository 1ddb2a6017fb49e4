import type { BufferGeometry, InstancedMesh, Object3D } from 'three';
import { expect, test } from 'vitest';
import { ammoCycle } from '../../../src/catalogues/ammunition';
import type { EnemyTierIndex } from '../../../src/catalogues/enemy-tiers';
import { startRun } from '../../play/bots/flat-map/run';

type Buffers = BufferGeometry | InstancedMesh;

/** A renderer keeps the buffers of all that it has drawn until they are disposed. */
class DrawnBuffers {
  private readonly kept = new Set<Buffers>();

  /** Notes what is in the scene, and answers how much is kept without being in it. */
  countLeftBehind(scene: Object3D): number {
    const present = new Set<Buffers>();
    scene.traverse((node) => {
      const { geometry, isInstancedMesh } = node as InstancedMesh;
      if (geometry) present.add(geometry);
      if (isInstancedMesh) present.add(node as InstancedMesh);
    });
    for (const buffers of present) {
      if (this.kept.has(buffers)) continue;
      this.kept.add(buffers);
      (buffers as BufferGeometry).addEventListener('dispose', () => this.kept.delete(buffers));
    }
    return this.kept.size - present.size;
  }
}

test('the same battle fought again leaves nothing more behind', async () => {
  const { game, wait } = await startRun('mode=sandbox&world=classic&seed=3');
  const { publicGame, player, registry, physics, arcade, stage } = game;
  game.godMode.set(true);
  const drawn = new DrawnBuffers();
  const watch = async (seconds: number) => {
    for (let time = 0; time < seconds; time += 0.5) {
      drawn.countLeftBehind(stage.scene);
      await wait(0.5);
    }
  };

  const fight = async () => {
    const planes = Array.from({ length: 5 }, () => game.callBomber());
    arcade.spawnSubmarine();
    for (const [index, ammo] of ammoCycle.entries()) {
      const enemy = game.spawnEnemy(player.pos.x + 60, player.pos.z, (index % 3) as EnemyTierIndex);
      publicGame.ammo(ammo);
      game.aim.aimTurretAt(enemy.pos.toArray());
      player.reload = 0;
      publicGame.fire();
      await watch(1);
      enemy.destroy();
    }
    planes[0]?.hitDamage(100);
    arcade.sub?.destroy();
    await watch(20);
    const { debrisPool } = game.combat;
    while (debrisPool.items.length > 0) debrisPool.drop(0);
    const nodes: Object3D[] = [];
    stage.scene.traverse((node) => nodes.push(node));
    return {
      buffers: drawn.countLeftBehind(stage.scene),
      nodes: nodes.length,
      bodies: new Set([...physics.world.bodies, ...physics.regions.registry]).size,
      entities: registry.entities.length + registry.updatables.length,
    };
  };

  // What is left behind is there after every battle; smoke, wrecks and a model that is met for the first time are luck.
  const counts = [await fight(), await fight(), await fight(), await fight()];
  const allowance = { buffers: 4, nodes: 100, bodies: 8, entities: 8 };
  for (const name of ['buffers', 'nodes', 'bodies', 'entities'] as const) {
    const growth = counts.slice(1).map((count, before) => count[name] - counts[before]![name]);
    expect(Math.min(...growth), name).toBeLessThanOrEqual(allowance[name]);
  }
  expect(game.journal.state().entries).toEqual([]);
});
