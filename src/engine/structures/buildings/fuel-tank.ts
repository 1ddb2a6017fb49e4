/*
 * Simulates a fuel tank, on feet or on a truck, that can catch fire and explode. Damage from a
 * blast or enough time near a fire leads to `ignite`, which starts both the fire and the fuse.
 * From then on `update` runs the two down, and when the fuse drops below zero the tank throws off
 * its parts and sets off an explosion of its own. The flag `detonated` is never cleared, so a tank
 * goes up once at most. Two assembly functions make the parts and hand back the id of the shell,
 * whose hit points decide whether a blast can light it.
 */
import { Vector3 } from 'three';
import type { Point3, Triple } from '../../../math/vectors';
import type { EntityKind } from '../../contracts/entity-kinds';
import type { ExposureMap } from '../../contracts/game-entity';
import type { FlatPose, StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../model/destructible-structure';
import { PartTrim } from '../model/part-trim';
import { STRUCTURE_GEOMETRIES } from '../model/structure-geometry';

interface FuelTankPose extends FlatPose {
  kind?: EntityKind;
}

/**
 * Longer than the fuse, so about 21.8 s of fire remain after the explosion.
 */
const BURN_TIME = 24; // s
const FUSE = 2.2; // s from the first flame to the explosion
/** A blast of more damage than this lights a shell with fewer hit points left than that. */
const LIGHTING_DAMAGE = 22;
/**
 * The depot shell starts above this with 90 hit points and must first be damaged; the truck's
 * starts below it with 65, so the first strong blast within reach lights it.
 */
const SOUND_SHELL = 85;
/** A fire this near for this long lights the tank. */
const HEAT_REACH = 14; // m
const HEAT_TIME = 3; // s

const { cylinder } = STRUCTURE_GEOMETRIES;
const QUARTER = Math.PI / 2;
const SIXTH = Math.PI / 3;

/**
 * One vector shared by all tanks as a scratch value for `detonate`; its contents mean nothing
 * between calls.
 */
const up = new Vector3();

/** Burns, sets its neighbours alight and goes up. */
export class FuelTank extends DestructibleStructure {
  static override readonly className = 'FuelTank';

  /** Id of the shell. */
  tankPart: number;
  /** Seconds of fire left. */
  burnTime = 0;
  /** Seconds to the explosion; −1 while nothing has lit it. */
  fuse = -1;
  /**
   * Set just before the parts fly off; it bars both a second ignition and a second explosion.
   */
  detonated = false;
  /** Seconds burnt so far. */
  fireAge = 0;
  /** Seconds spent near a fire, over the tank's whole life. */
  declare heatTime?: number;

  constructor(ctx: StructureContext, { kind = 'fuel', ...pose }: FuelTankPose, { truck = false } = {}) {
    super(ctx, { ...pose, kind, name: 'БАК ВЫГОРЕЛ', reward: 160 });
    // The field initialisers run once `super` has returned, so the parts are assembled on a tank
    // whose fire state is already set.
    this.tankPart = truck ? assembleTruck(this) : assembleDepotTank(this);
  }

  ignite(): void {
    // A burning tank keeps its running fuse, since lighting it again would put the explosion off.
    if (this.detonated || this.burnTime > 0) return;
    this.burnTime = BURN_TIME;
    this.fuse = FUSE;
    this.ctx.message('НЕФТЕБАЗА: ОТОЙДИ ОТ БАКОВ');
  }

  override blast(centre: Point3, radius: number, damage: number, exposures?: ExposureMap): void {
    super.blast(centre, radius, damage, exposures);
    // `distanceTo` reads only x, y and z, so a plain point will do despite the cast.
    const isClose = this.pos.distanceTo(centre as Vector3) <= radius;
    // Read after the base class has dealt with the blast, so damage from this same blast counts. A
    // shell that is gone counts as 0 and can still be lit.
    const shell = this.parts.get(this.tankPart)?.hp ?? 0;
    if (isClose && damage > LIGHTING_DAMAGE && shell < SOUND_SHELL) this.ignite();
  }

  heat(point: Point3, seconds: number): void {
    if (this.g.position.distanceTo(point as Vector3) > HEAT_REACH) return;
    // The field is only declared, so it is absent until the first heat arrives. Short spells add
    // up: seven of 0.5 s make 3.5 s and light the tank.
    this.heatTime = (this.heatTime ?? 0) + seconds;
    if (this.heatTime > HEAT_TIME) this.ignite();
  }

  /** Goes on while the fire burns, even when nothing of the tank is left. */
  override update(dt: number): boolean {
    if (this.burnTime <= 0) return this.alive;
    // Stops at exactly 0, because a positive value is what means "burning" here and in `ignite`.
    this.burnTime = Math.max(0, this.burnTime - dt);
    this.fireAge += dt;
    this.ctx.fire?.(this.g.position, dt, this.fireAge);
    if (this.fuse >= 0) {
      // With steps of 0.5 s the fuse goes 1.7, 1.2, 0.7, 0.2, −0.3, and the fifth update sets off
      // the explosion. It then stays negative, so this branch is not entered again.
      this.fuse -= dt;
      if (this.fuse < 0 && !this.detonated) this.detonate();
    }
    return this.burnTime > 0 || this.alive;
  }

  override snapshot() {
    const { burnTime, heatTime = 0, detonated } = this;
    return { ...super.snapshot(), burning: burnTime > 0, burnTime, heatTime, detonated };
  }

  private detonate(): void {
    // Raised before anything else, so that if the explosion below comes back to this tank's own
    // `blast`, `ignite` returns at once.
    this.detonated = true;
    const velocity = this.worldUp().multiplyScalar(4);
    for (const id of this.parts.keys()) this.release(id, velocity, { cause: 'blast' });
    this.settle();
    // The centre lies along the tank's own up axis from the group's origin, so it follows a tank
    // that has tipped over.
    this.ctx.explode(this.worldUp(undefined, up).multiplyScalar(3).add(this.g.position), 20, 100, 1.25);
  }
}

export function buildFuelTank(ctx: StructureContext, pose: FuelTankPose): FuelTank {
  return new FuelTank(ctx, pose).batch();
}

/**
 * Behaves just as the depot tank does; the kind also stays "fuel" unless the pose names another.
 */
export function buildFuelTruck(ctx: StructureContext, pose: FuelTankPose): FuelTank {
  return new FuelTank(ctx, pose, { truck: true }).batch();
}

function assembleDepotTank(tank: DestructibleStructure): number {
  const feet = [-3, 3].flatMap((x) =>
    [-2, 2].map((z) => tank.part(0x69716c, [0.8, 1.2, 0.8], [x, 0.6, z], { tag: 'support', hp: 35 })),
  );
  // Spans 1.15 to 8.15 m, sinking 5 cm into the feet, which end at 1.2.
  const shell = tank.part(0xc8c9b4, [8, 7, 8], [0, 4.65, 0], {
    geometry: cylinder,
    tag: 'tank',
    hp: 90,
    supports: feet,
  });
  const supports = [shell];
  for (const y of [1.5, 4.6, 7.8]) {
    tank.part(0x889b91, [8.12, 0.16, 8.12], [0, y, 0], { geometry: cylinder, tag: 'band', hp: 24, supports });
  }
  const lid = tank.part(0xa4784f, [8, 0.22, 8], [0, 8.2, 0], { geometry: cylinder, tag: 'lid', hp: 25, supports });
  for (let rung = 0; rung < 7; rung++) {
    tank.part(0x485b60, [0.7, 0.09, 0.12], [4.16, 1.7 + 0.85 * rung, 0], {
      tag: 'ladder',
      hp: 10,
      supports,
      collide: false,
    });
  }
  tank.part(0x485b60, [0.22, 1.3, 0.22], [0, 8.8, 0], { tag: 'vent', hp: 15, supports });
  // The ladder's rails are trim on the shell, while the railing further down is trim on the lid,
  // so each belongs to the part it is fixed to.
  const trim = new PartTrim(tank, shell);
  for (const x of [4.05, 4.5]) trim.strut(0x485b60, [x, 1.2, 0], [x, 9.2, 0], 0.1);
  const guard = new PartTrim(tank, lid);
  // Corners of a hexagon of radius 3.8, just inside the lid's 4. Corner 6 falls on corner 0 again
  // and closes the railing.
  const onRim = (corner: number): Triple => [3.8 * Math.cos(corner * SIXTH), 8.3, 3.8 * Math.sin(corner * SIXTH)];
  for (let corner = 0; corner < 6; corner++) guard.railing(0xe4b563, onRim(corner), onRim(corner + 1), 0.9);
  return shell;
}

function assembleTruck(truck: DestructibleStructure): number {
  const frame = truck.part(0x405c55, [3.4, 0.35, 9], [0, 1, 0], { tag: 'frame', hp: 65 });
  // The size is given before the rotation: the cylinder's 6 m height is laid along z and reaches
  // from −4 to 2.
  const shell = truck.part(0xc6cbb5, [3.3, 6, 3.3], [0, 2.6, -1], {
    geometry: cylinder,
    rotation: [QUARTER, 0, 0],
    tag: 'tank',
    hp: 65,
    supports: [frame],
  });
  const cabin = truck.part(0xd49950, [3.2, 2.7, 2.5], [0, 2.5, 3.1], { tag: 'cabin', hp: 40, supports: [frame] });
  truck.part(0x537c86, [2.65, 0.8, 0.08], [0, 3.1, 4.39], { tag: 'window', hp: 15, supports: [cabin] });
  for (const side of [-1, 1]) {
    for (const z of [-3, -0.5, 3]) {
      // Turned about z so that the axle runs along x. The radius and the height of the centre are
      // both 0.65, so the wheel just touches the ground.
      truck.part(0x2a3c38, [1.3, 0.38, 1.3], [side * 1.7, 0.65, z], {
        geometry: cylinder,
        rotation: [0, 0, QUARTER],
        tag: 'wheel',
        hp: 25,
        supports: [frame],
      });
    }
  }
  for (const z of [-2.8, 0.8]) {
    truck.part(0xd76042, [3.4, 0.25, 0.08], [0, 2.5, z], { tag: 'warning', hp: 10, supports: [shell], collide: false });
  }
  truck.part(0xf0c271, [0.45, 0.4, 0.1], [1, 2, 4.4], { tag: 'lamp', hp: 10, supports: [cabin], collide: false });
  return shell;
}
