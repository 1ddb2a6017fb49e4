/*
 * Predicts the path of a steel round by stepping a real rigid body in a private physics world. The
 * adapter offers itself as a flight field: `advance` moves the body by one fixed step and writes
 * the result into the caller's vectors. `contact` then sweeps the body's balls between the old and
 * the new pose against ground and targets. Each `contact` belongs to the latest `advance`, since
 * it reads the rotations which that step left behind.
 */
import { type Body, Sphere, Vec3 } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import { createPearBody, PhysicsWorld } from '../../../engine/library';
import { type Triple, toTriple } from '../../../math/vectors';
import type { FlightField, TargetContact, TargetTest } from '../../planet-trajectory';
import type { ContactOptions, WorldCombatCallbacks } from '../battle/combat-callbacks';
import type { GlobeHost, PhysicalPreview } from '../world/collaborators';

const DEBRIS = { kind: 'debris' } as const;

/**
 * Scratch values shared by all previews; they hold only within one call.
 */
const pull = new Vec3();
const start = new Vector3();
const end = new Vector3();

/** Flies a copy of the steel pear in a world of its own, so that the aiming line ends where the body will strike. */
export class PearPreviewAdapter implements PhysicalPreview {
  readonly physics: FlightField & { elapsed: number };
  readonly dt: number;
  readonly shapes: readonly { radius: number; offset: Triple }[];
  private readonly world: PhysicsWorld;
  private readonly body: Body;
  /**
   * The rotation before the latest step, needed as the start pose of the sweep.
   */
  private readonly turnedBefore = new Quaternion();
  /**
   * Ground is left out here because `contact` asks for it separately with each ball's radius.
   */
  private readonly tested: ContactOptions;

  constructor(
    private readonly host: Pick<GlobeHost, 'physics' | 'player'>,
    private readonly targetContact: WorldCombatCallbacks['contact'],
    { origin, velocity, round }: ShotLaunch,
  ) {
    const { physics, player } = host;
    const { mu, radius, center, elapsed } = physics;
    const { gravity, frictionGravity, allowSleep } = physics.world;
    this.world = new PhysicsWorld({ gravity, frictionGravity, allowSleep });
    // A set of its own keeps the copy out of the host's `kinetics`, whose size limits how many
    // steel rounds may fly.
    const own = { world: this.world, kinetics: new Set<Body>() };
    this.body = createPearBody(own, origin, velocity, { mass: round.mass, scale: round.impactScale });
    this.turnedBefore.copy(this.body.quaternion);
    this.dt = physics.fixedDt;
    this.tested = { terrain: false, kinetic: true, ignoreEntity: player };
    // Spheres alone are kept; their offsets are in the body's own axes and must be turned before
    // use.
    this.shapes = this.body.shapes.flatMap((shape, index) =>
      shape instanceof Sphere ? { radius: shape.radius, offset: toTriple(this.body.shapeOffsets[index]!) } : [],
    );
    this.physics = {
      mu,
      radius,
      center,
      elapsed,
      // The ground is met by the two balls, in `contact`.
      groundContact: () => null,
      groundDistance: (point, ball) => physics.groundDistance(point, ball),
      advance: (position, speed, dt) => this.advance(position, speed, dt),
    };
  }

  readonly contact: TargetTest = (from, to) => {
    let best: TargetContact | null = null;
    for (const { radius, offset } of this.shapes) {
      // The centre of a ball moves by turning as well as by flying. An offset of (0, 1, 0) on a
      // body that turns 90° about z starts at `from` + (0, 1, 0) and ends at `to` + (-1, 0, 0).
      start.fromArray(offset).applyQuaternion(this.turnedBefore).add(from);
      end.fromArray(offset).applyQuaternion(this.body.quaternion).add(to);
      const ground = this.host.physics.groundContact(start, end, radius);
      if (ground && ground.fraction < (best?.fraction ?? 2)) best = { ...ground, hit: 'ground' };
      const target = this.targetContact(start, end, this.tested);
      // Both kinds of contact compete on the fraction of the step. On a tie the earlier find
      // stays, so ground wins over a target for the same ball.
      if (target && target.fraction < (best?.fraction ?? 2)) best = target;
    }
    return best;
  };

  dispose(): void {
    // A removed body has no world, so a second call does nothing, and a later `advance` throws.
    if (this.body.world) this.world.removeBody(this.body);
  }

  private advance(position: Vector3, velocity: Vector3, dt: number): void {
    const { body, world } = this;
    const { physics } = this.host;
    // Another step length would integrate to another path than the real body takes, so it is
    // refused instead of rounded.
    if (!body.world || Math.abs(dt - this.dt) > 1e-9) {
      throw new Error('Physical pear preview requires the native fixed timestep');
    }
    // This must come before `world.step`, or both ends of the sweep would have the new rotation.
    this.turnedBefore.copy(body.quaternion);
    physics.gravityAt(body.position, pull);
    const extra = physics.environmentAcceleration?.(body.position, body.velocity, this.physics.elapsed, DEBRIS);
    if (extra) pull.set(pull.x + extra.x, pull.y + extra.y, pull.z + extra.z);
    // The sum of accelerations becomes a force: mass 2 under a pull of 9 gets 18. In cannon-es the
    // scalar comes first, unlike in three.
    body.force.addScaledVector(body.mass, pull, body.force);
    world.step(dt);
    this.physics.elapsed += dt;
    // The incoming values are overwritten, not read: the body alone carries the motion from step
    // to step.
    position.copy(body.position);
    velocity.copy(body.velocity);
  }
}
