import { type Mesh, type MeshLambertMaterial, Vector3 } from 'three';
import { clamp } from '../../math/scalars';
import type { DebrisItem } from '../contracts/debris';
import type { GroundFrame } from '../contracts/ground-frame';
import type { Plumes } from './plumes';

/** Pieces that raise dust in one step; a house sheds a hundred at once. */
const MOST_IN_A_STEP = 14;
/** Lighter pieces raise none, kg. */
const LIGHTEST = 20;
/** A fall that loses so much speed in one step has ended on something, m/s. */
const HARD_LANDING = 4;

const up = new Vector3();

/** Dust and chips where a house breaks, and where anything heavy lands. */
export class DebrisDust {
  /** Each piece's upward speed a step ago. */
  private readonly climbs = new WeakMap<DebrisItem, { speed: number }>();

  constructor(
    private readonly items: readonly DebrisItem[],
    private readonly plumes: Pick<Plumes, 'crumble' | 'thud'>,
    private readonly ground: Pick<GroundFrame, 'up'>,
  ) {}

  update(): void {
    let room = MOST_IN_A_STEP;
    for (const item of this.items) {
      const { m, v, policy } = item;
      if (policy.mass < LIGHTEST) continue;
      const speed = this.ground.up(m.position, up).dot(v);
      const climb = this.climbs.get(item);
      if (!climb) {
        if (m.userData.exactBox && room-- <= 0) continue;
        this.climbs.set(item, { speed });
        if (!m.userData.exactBox) continue;
        const { color } = (m as Mesh).material as MeshLambertMaterial;
        this.plumes.crumble(m.position, clamp(0.8 * policy.span, 1.6, 3), color);
        continue;
      }
      const hasLanded = climb.speed < -HARD_LANDING && speed - climb.speed > HARD_LANDING;
      climb.speed = speed;
      if (hasLanded && room-- > 0) this.plumes.thud(m.position, clamp(0.35 * policy.span, 0.6, 5));
    }
  }
}
