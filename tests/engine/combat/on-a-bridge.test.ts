import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { SupplyCrate } from '../../../src/engine/combat/enemies/supply-crate';
import { createSurfaceLaser } from '../../../src/engine/combat/laser/surface-laser';
import type { ShotLaunch } from '../../../src/engine/contracts/sub-world';
import { createMeshKit } from '../../../src/models/kit/mesh-kit';
import { enemyYard } from './enemies/enemy-yard';

const DECK = 7; // m, over six metres of water

test('on a bridge all of it happens on the deck, and nothing on the bottom under it', () => {
  const yard = enemyYard();
  const { battle, combat, registry, terrain, view } = yard;
  Object.assign(terrain, { terrainHeight: () => -6, heightWithDeck: () => DECK });
  const crate = new SupplyCrate({ battle, ...createMeshKit() }, 60, 0, 'REPAIR');
  const foe = yard.spawn(0, 150, 0, 'tiger');
  foe.fire = () => {};
  const beam = { origin: new Vector3(0, DECK + 4, 8), direction: new Vector3(0, -0.1, 1).normalize() } as ShotLaunch;
  const { hitReport } = combat;
  const laser = createSurfaceLaser({ battle, view, hitReport, laserLaunch: () => beam, quality: () => 1 });
  yard.fire('incendiary', new Vector3(40, DECK, 60));
  yard.fire('cluster', new Vector3(-40, DECK, 60));
  yard.step(3);
  const bursts = yard.blasts.map(({ at }) => at.y);
  const heights = {
    'the lowest of eight bursts': bursts.length === 8 && Math.min(...bursts),
    'a fire': registry.hazards[0]?.p.y,
    'a round that opens': combat.projectiles.clusterOpenings[0]?.reason,
    'a crate': crate.g.position.y,
    'a tank': foe.t.g.position.y,
    'the end of a beam': laser.trace()?.position.y,
  };
  foe.destroy();
  yard.step(0.1);
  expect({ ...heights, 'what is left of it': registry.wrecks[0]?.position.y }).toEqual({
    'the lowest of eight bursts': expect.closeTo(DECK),
    'a fire': expect.closeTo(DECK + 0.3),
    'a round that opens': 'air',
    'a crate': expect.closeTo(DECK + 0.5),
    'a tank': expect.closeTo(DECK),
    'the end of a beam': expect.closeTo(DECK),
    'what is left of it': expect.closeTo(DECK + 1.2),
  });
});
