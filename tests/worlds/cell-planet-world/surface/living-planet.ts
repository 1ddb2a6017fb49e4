import { Vector3 } from 'three';
import type { DriveControls } from '../../../../src/engine/contracts/control-state';
import { copyPoint, copyRotation, type Point3 } from '../../../../src/math/vectors';
import { CellPlanetProps } from '../../../../src/worlds/cell-planet-world/surface/colliders/cell-planet-props';
import { CellPlanetEcology } from '../../../../src/worlds/cell-planet-world/surface/encounters/cell-planet-ecology';
import { CellPlanetEnemies } from '../../../../src/worlds/cell-planet-world/surface/encounters/cell-planet-enemies';
import { CellPlanetEffects } from '../../../../src/worlds/cell-planet-world/surface/fragments/cell-planet-effects';
import { CellPlanetHazards } from '../../../../src/worlds/cell-planet-world/surface/organelles/cell-planet-hazards';
import { CellPlanetMetabolism } from '../../../../src/worlds/cell-planet-world/surface/organelles/cell-planet-metabolism';
import { CellPlanetOrganelles } from '../../../../src/worlds/cell-planet-world/surface/organelles/cell-planet-organelles';
import { CellInteractables } from '../../../../src/worlds/cell-planet-world/surface/props/cell-interactables';
import { NeuralGrove } from '../../../../src/worlds/cell-planet-world/surface/props/neural-grove';
import { SceneProps } from '../../../../src/worlds/cell-planet-world/surface/props/scene-props';
import type { ShotTarget } from '../../../../src/worlds/cell-planet-world/surface/shot-target';
import { STEP } from '../../planet-trajectory/planets';
import { barePlanet, type PlanetChoice } from './bare-planet';

const BRAKED = { brake: true };

/** The test planet with its life, built and stepped in the order of the real world. Segments and `hit` are its shells. */
export function livingPlanet(choice?: PlanetChoice) {
  const bare = barePlanet(choice);
  const { scene, terrain, physics, locations, ctx, event, performanceProfile } = bare;
  const effects = new CellPlanetEffects(bare);
  const organelles = new CellPlanetOrganelles({ scene, layout: locations, onEvent: event });
  const props = new CellPlanetProps(physics, organelles);
  bare.listeners.push(({ type }) => type === 'interactables-colliders-changed' && props.sync());
  const ecology = new CellPlanetEcology(bare);
  const wounds: number[] = [];
  const suffered = new Set<string>();
  const enemies = new CellPlanetEnemies({
    scene,
    terrain,
    locations: ecology.layout,
    freezeDistant: terrain.compact,
    player: () => ({ position: physics.rootPosition(bare.player.pos), alive: bare.player.alive }),
    paused: ctx.paused,
    canMove: (from, to, actor) => props.canMove(from, to, actor),
    damagePlayer(amount, _label, { hitId }) {
      // As the real tank, it takes a blow once.
      if (!suffered.has(hitId)) wounds.push(amount);
      suffered.add(hitId);
    },
    damageDna: (...injection) => ecology.damageDna(...injection),
    capture: (record) => ecology.capture(record),
    fracture: (object, options) => effects.fracture(object, options),
    event,
  });
  ecology.attach(enemies);
  const hazards = new CellPlanetHazards(bare);
  const metabolism = new CellPlanetMetabolism(bare);
  const built = Object.assign(bare, { effects, organelles, props, ecology, enemies, hazards, metabolism, wounds });
  const { propRadius: radius, propBodies: maxBodies } = performanceProfile;
  const interactables = new CellInteractables(built, { radius, maxBodies });
  const world = Object.assign(built, { interactables });
  props.addSource(interactables);
  props.addContactSource(interactables);
  props.addContactSource(effects);
  const neurons = new NeuralGrove(world);
  ecology.adoptHubs(interactables);
  const sceneProps = new SceneProps(world);

  /** All that follows the physics in a step. */
  function updateLife(): void {
    hazards.update(STEP);
    enemies.update(STEP);
    organelles.update(STEP);
    ecology.update(STEP);
    metabolism.update(STEP);
    effects.update(STEP);
    interactables.update(STEP);
    props.sync();
    neurons.update();
  }

  function pass(seconds: number, controls: Partial<DriveControls> = BRAKED): void {
    for (let step = 0; step < Math.max(1, Math.round(seconds / STEP)); step++) {
      physics.step(STEP, ecology.captured ? BRAKED : controls);
      updateLife();
    }
  }

  /** Fails when it does not happen within so many seconds. */
  function passUntil(hasHappened: () => unknown, seconds: number, controls?: Partial<DriveControls>): void {
    for (let left = seconds; !hasHappened(); left -= STEP) {
      if (left < 0) throw new Error(`Not within ${seconds} s: ${hasHappened}`);
      pass(STEP, controls);
    }
  }

  function park(direction: Readonly<Point3>, forward?: Vector3): void {
    const tank = physics.tank!;
    const foot = terrain.surfacePoint(direction);
    const { up, quaternion } = terrain.frameAt(foot, forward);
    copyPoint(foot.addScaledVector(up, physics.rootOffset + 0.1), tank.position);
    copyRotation(quaternion, tank.quaternion);
    tank.velocity.setZero();
    tank.angularVelocity.setZero();
    tank.aabbNeedsUpdate = true;
  }

  return Object.assign(world, { neurons, sceneProps, updateLife, pass, passUntil, park });
}

export type LivingPlanet = ReturnType<typeof livingPlanet>;

/** A segment from above through the target's aim point, and a hit where it meets the target. */
export function shoot(target: ShotTarget, damage: number, direction = new Vector3(1, 0, 0)) {
  const aim = target.aimPoint();
  const down = aim.clone().normalize().addScaledVector(direction, -0.3).setLength(-25);
  const contact = target.segmentContact(aim.clone().sub(down), aim.clone().addScaledVector(down, 0.02));
  if (!contact) throw new Error(`Missed ${target.id}`);
  return target.hit(damage, contact.point, { ...contact, direction });
}
