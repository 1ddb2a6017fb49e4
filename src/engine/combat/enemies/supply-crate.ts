import { Group, Vector3 } from 'three';
import { decorateCargo } from '../../../models/details/cargo-details';
import { addDetailBox, bakeDetails, disposeDetails } from '../../../models/details/detail-boxes';
import { SIDES } from '../../../models/details/detail-colours';
import type { FlatMesh, GeometryKit } from '../../../models/kit/mesh-kit';
import type { BattleContext } from '../../contracts/battle-context';
import type { PlayerRecord } from '../../contracts/player-record';
import { repairModules } from '../damage/tank-combat';

export type SupplyType = 'REPAIR' | 'RAPID' | 'SHIELD' | 'DOUBLE';

export interface SupplyDrop {
  battle: Pick<BattleContext, 'scene' | 'ground' | 'player' | 'feed' | 'sound' | 'random' | 'registry'>;
  flatMesh: FlatMesh;
  geometryKit: GeometryKit;
}

interface Supply {
  /** Of the stripe by which it is known from afar. */
  colour: number;
  use(player: PlayerRecord): void;
}

const PICKUP_REACH = 5; // m

/** A second crate of a kind sets the time anew; it adds nothing to it. */
const SUPPLIES: Readonly<Record<SupplyType, Supply>> = {
  REPAIR: {
    colour: 0x4be08a,
    use(player) {
      player.hp = Math.min(player.hpMax, player.hp + 45);
      repairModules(player);
    },
  },
  RAPID: {
    colour: 0xffb03a,
    use(player) {
      player.rapidT = 15;
    },
  },
  SHIELD: {
    colour: 0x48c8e8,
    use(player) {
      player.shieldT = 12;
    },
  },
  DOUBLE: {
    colour: 0xff5f5f,
    use(player) {
      player.doubleT = 15;
    },
  },
};

export const supplyTypes = Object.keys(SUPPLIES) as readonly SupplyType[];

/** Waits on the ground until the player drives up to it. */
export class SupplyCrate {
  alive = true;
  readonly pos: Vector3;
  readonly g = new Group();

  constructor(
    private readonly drop: SupplyDrop,
    x: number,
    z: number,
    readonly type: SupplyType,
  ) {
    const { battle, flatMesh, geometryKit } = drop;
    this.pos = new Vector3(x, battle.ground.heightWithDeck(x, z) + 0.5, z);
    const crate = flatMesh(geometryKit.box, 0x5f4b32, 3, 1.6, 2.4, 0, 0.8, 0, this.g);
    decorateCargo(crate, 'crate');
    // From a tank the lid is seen edge on: the corners carry its colour too.
    for (const across of SIDES) {
      for (const along of SIDES)
        addDetailBox(crate, SUPPLIES[type].colour, [0.5, 1.7, 0.5], [1.32 * across, 0, 1.02 * along]);
    }
    bakeDetails(crate);
    flatMesh(geometryKit.box, SUPPLIES[type].colour, 1.8, 0.18, 2.5, 0, 1.65, 0, this.g);
    this.g.position.copy(this.pos);
    this.g.rotation.y = battle.random.range(0, 2 * Math.PI);
    battle.scene.add(this.g);
    battle.registry.updatables.push(this);
  }

  /** False once it is picked up. */
  update(dt: number): boolean {
    if (!this.alive) return false;
    const { player, feed, sound } = this.drop.battle;
    this.g.rotation.y += 0.35 * dt;
    if (!player.alive || player.pos.distanceTo(this.pos) > PICKUP_REACH) return true;
    SUPPLIES[this.type].use(player);
    feed.message(`СНАБЖЕНИЕ: ${this.type}`);
    sound.tone(520, 880, 0.35, 0.2, 'triangle');
    this.g.removeFromParent();
    disposeDetails(this.g);
    this.alive = false;
    return false;
  }
}
