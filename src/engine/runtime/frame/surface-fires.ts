import { leastOf } from '../../../math/lists';
import type { Hazard } from '../../contracts/battle-context';
import type { FlatGame } from '../start/flat-game';

const TICK = 0.15; // s
const LIGHT_RANGE = 120; // m
const USUAL_DURATION = 20; // s
/** What burns in deeper water has gone out, m. */
const DROWNED = 1.5;

/** What burns and smokes on the flat map. */
export class SurfaceFires {
  constructor(
    private readonly game: Pick<FlatGame, 'combat' | 'effects' | 'host' | 'random' | 'registry' | 'stage' | 'terrain'>,
  ) {}

  update(dt: number): void {
    const { hazards } = this.game.registry;
    for (let index = hazards.length - 1; index >= 0; index--) {
      const fire = hazards[index]!;
      fire.t -= dt;
      if (fire.t <= 0) hazards.splice(index, 1);
      else this.burn(fire, dt);
    }
    this.shine();
  }

  private burn(fire: Hazard, dt: number): void {
    const { effects, random, combat, terrain } = this.game;
    if (fire.hazard) combat.fireDamage(fire.p, dt, (fire.duration ?? USUAL_DURATION) - fire.t, fire.damageScale);
    fire.sincePuff = (fire.sincePuff ?? 0) + dt;
    if (fire.sincePuff <= TICK) return;
    fire.sincePuff = 0;
    const { x, y, z } = fire.p;
    if (y < terrain.terrainHeight(x, z) + terrain.surfaceAt(x, z).depth - DROWNED) return;
    effects.smokePuff(fire.p, fire.s);
    if (random.next() < 0.55) effects.firePuff(fire.p, 0.6 * fire.s);
  }

  /** All fires share one lamp, which stands at the nearest. */
  private shine(): void {
    const { host, registry, stage, random } = this.game;
    const light = stage.fireLight;
    const nearest = leastOf(registry.hazards, ({ p }) => p.distanceTo(stage.camera.position), LIGHT_RANGE);
    if (!nearest) {
      light.intensity *= 0.88;
      return;
    }
    light.position.copy(nearest.p).y += 1.6;
    const flicker = 7 + 2.6 * Math.sin(0.014 * host.now()) + 2.4 * random.next();
    light.intensity += (flicker - light.intensity) * 0.35;
  }
}
