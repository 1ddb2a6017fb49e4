import { type Frustum, type Object3D, Sphere, type Vector3 } from 'three';
import type { BattleRegistry } from '../contracts/battle-context';
import type { GameEntity } from '../contracts/game-entity';
import type { SceneDrawer } from './scene-drawer';

/** Antennas and whatever else stands out of a thing's radius, m. */
const MARGIN = 4;

const reach = new Sphere();

/**
 * The renderer draws the shadow of everything round the tank, also where neither the thing nor its shadow is in the
 * frame. Those are hidden while the frame is drawn, and only then: replays record what they don't see.
 */
export class UnseenShadows {
  private readonly light: Vector3;

  constructor(
    private readonly registry: Pick<BattleRegistry, 'entities' | 'enemyTanks'>,
    toSun: Vector3,
    private readonly drawer: Pick<SceneDrawer, 'hide'>,
  ) {
    this.light = toSun.clone().normalize();
  }

  hide(view: Frustum): void {
    const { entities, enemyTanks } = this.registry;
    for (const entity of entities) {
      // Standing trees are drawn by their forest.
      if (entity.kind !== 'tree' || entity.falling) this.hideUnseen(entity, entity.g ?? entity.m, view);
    }
    for (const enemy of enemyTanks) this.hideUnseen(enemy, enemy.t.g, view);
  }

  private hideUnseen({ pos, radius }: GameEntity, node: Object3D | undefined, view: Frustum): void {
    if (node?.visible && !canBeSeen(pos, radius + MARGIN, this.light, view)) this.drawer.hide(node);
  }
}

/** A ball round the thing and its shadow on level ground. */
function canBeSeen(pos: Vector3, radius: number, light: Vector3, view: Frustum): boolean {
  const shadow = radius / light.y;
  reach.center.copy(pos).addScaledVector(light, -shadow / 2);
  reach.radius = radius + shadow / 2;
  return view.intersectsSphere(reach);
}
