import { type Body, type ContactEquation, Vec3 } from 'cannon-es';
import { toTriple } from '../../../math/vectors';
import type { GameEntity, HittablePart, PartImpact } from '../../contracts/game-entity';
import type { BodyKit } from '../../contracts/physics-host';
import { CONTACTS_FOUND } from '../../physics/physics-world';
import { pointVelocity } from '../../physics/queries/point-velocity';
import { ENERGY_PER_DAMAGE, MOST_DAMAGE } from './chain-impacts';
import { contactNormalInto, contactPointOn } from './contact-sides';
import { crushablePart } from './crushable-part';

/** What the tank does to a part, whatever chain it belongs to. */
export type TankBlow = Omit<PartImpact, 'root' | 'depth' | 'source'>;

interface RammedPart {
  entity: GameEntity;
  part: HittablePart;
  blow: TankBlow;
}

const point = new Vec3();
const away = new Vec3();
const approach = new Vec3();

/**
 * What the tracks may crush also gives way to a fast hull, within the same step: breaking it costs the tank speed and
 * is no dead stop. The blows wait until after the physics step, which would not survive the loss of a body.
 */
export class HullRam {
  private rammed: RammedPart[] = [];

  constructor(private readonly physics: Pick<BodyKit, 'world' | 'tank'>) {
    physics.world.addEventListener(CONTACTS_FOUND, this.breakThrough);
  }

  takeBlows(): readonly RammedPart[] {
    const { rammed } = this;
    if (rammed.length > 0) this.rammed = [];
    return rammed;
  }

  private readonly breakThrough = (): void => {
    const { tank, world } = this.physics;
    if (!tank) return;
    for (const contact of world.contacts) {
      if (contact.enabled && (contact.bi === tank || contact.bj === tank)) this.meet(tank, contact);
    }
  };

  private meet(tank: Body, contact: ContactEquation): void {
    const isFirst = contact.bi === tank;
    const other = isFirst ? contact.bj : contact.bi;
    const shape = isFirst ? contact.sj : contact.si;
    const entity = other.gameEntity;
    if (!entity?.parts) return;
    if (this.rammed.some(({ blow }) => blow.shape === shape)) {
      contact.enabled = false;
      return;
    }
    const part = crushablePart(entity, shape);
    if (!part) return;
    contactPointOn(other, contact, point);
    contactNormalInto(other, contact, away);
    const speed = pointVelocity(tank, point, approach).dot(away);
    const energy = 0.5 * tank.mass * speed * speed;
    const spent = part.hp * ENERGY_PER_DAMAGE;
    if (speed <= 0 || energy < spent || part.hp > MOST_DAMAGE) return;

    contact.enabled = false;
    const left = Math.sqrt((2 * (energy - spent)) / tank.mass);
    tank.velocity.addScaledVector(left - speed, away, tank.velocity);
    const damage = Math.min(MOST_DAMAGE, energy / ENERGY_PER_DAMAGE);
    const blow = {
      shape,
      damage,
      energy,
      speed,
      mass: tank.mass,
      position: toTriple(point),
      direction: toTriple(away),
    };
    this.rammed.push({ entity, part, blow });
  }
}
