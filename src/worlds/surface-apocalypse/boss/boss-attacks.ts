import { Vector3 } from 'three';
import type { ApocalypseBoss, BossContext } from './apocalypse-boss';
import { type BossActs, CYCLE } from './boss-clocks';

const CALM = { fireballs: 3, strikeRadius: 13 /* m */ };
const RAGING = { fireballs: 5, strikeRadius: 17 };
/** In his own axes, m: where a volley leaves him, and how far apart its fireballs start and land. */
const VOLLEY = { above: 12, ahead: 7, startGap: 6, landingGap: 9 };
/** The throw falls at half of it, s. */
const THROW_TIME = 1.6;

export function bossAttacks(boss: ApocalypseBoss, ctx: BossContext): BossActs {
  const play = (clip: string, duration: number): void =>
    void ctx.figure.rig.play(clip, { once: true, duration, restart: true });
  const temper = () => (boss.clocks.rage ? RAGING : CALM);
  const turned = (x: number, y: number, z: number): Vector3 => new Vector3(x, y, z).applyQuaternion(boss.g.quaternion);
  return {
    enrage() {
      ctx.message('БАЗАЛЬТ РАСКОЛОЛСЯ. САТАНА В ЯРОСТИ.');
      ctx.roar();
    },
    roar() {
      ctx.roar();
      ctx.message('САТАНА РЕВЁТ. СЕРДЦЕ ОТКРЫТО — СТРЕЛЯЙ!');
      ctx.clearAsh();
      play('spell', CYCLE.heartOpen);
    },
    windUp: () => play('attack', THROW_TIME),
    volley() {
      const { fireballs } = temper();
      for (let index = 0; index < fireballs; index++) {
        const side = index - (fireballs - 1) / 2;
        const from = turned(side * VOLLEY.startGap, VOLLEY.above, VOLLEY.ahead).add(boss.pos);
        ctx.fireball(from, turned(side * VOLLEY.landingGap, 0, 0).add(ctx.player()), boss);
      }
    },
    slam() {
      play('attack', CYCLE.slamTime);
      ctx.markStrike(ctx.player(), temper().strikeRadius);
      ctx.message('УДАР ПО МЕТКЕ — УХОДИ В СТОРОНУ!');
    },
  };
}
