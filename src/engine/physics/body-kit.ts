/*
 * Turns free functions that need a physics host into methods of whatever class owns the world. The
 * mixin extends that class, adds the shared state that a host must carry, and hands itself to
 * those functions as their host. It holds hardly any logic of its own: arguments and results pass
 * through unchanged.
 */
import type { Body, ConvexPolyhedron, Material, Shape, World } from 'cannon-es';
import type { Point3, Rotation } from '../../math/vectors';
import type { FragmentMarks } from '../contracts/fragment-marks';
import type { BlastTarget, ExposureMap } from '../contracts/game-entity';
import type {
  BeamRig,
  BodyKit,
  BodyRegions,
  ConvexData,
  HingeLink,
  Posed,
  PoseTarget,
} from '../contracts/physics-host';
import { beamRig } from './bodies/beam-rig';
import { blast, impulse, remove, sync, temporaryHinge } from './bodies/body-forces';
import { addGameMaterials } from './bodies/game-materials';
import { HingeLinks } from './bodies/hinge-links';
import { cylinder, fragmentBody } from './bodies/loose-bodies';
import { block, compound, convex, kinematicBox, ramp, removeBlock } from './bodies/standing-bodies';
import { blastExposure, blastExposures } from './queries/blast-exposure';

// biome-ignore lint/suspicious/noExplicitAny: TypeScript accepts no other argument list for the base of a mixin.
type WorldOwner = abstract new (...args: any[]) => { readonly world: World };

/**
 * Gives the owner of a rigid-body world, flat or spherical, the body builders as methods, with the hinges, materials and
 * sets that they keep. The subclass supplies `regions` and steps `links`.
 */
export function withBodyKit<Base extends WorldOwner>(base: Base) {
  // The field initialisers below run as soon as the base's constructor returns, so that
  // constructor must already have set `world`.
  abstract class WithBodyKit extends base implements BodyKit {
    /**
     * Still unset while this class is constructed. `compound` registers its body here, and `ramp`
     * builds on `compound`, so neither can be called before the subclass has supplied it.
     */
    abstract readonly regions: BodyRegions;
    readonly links = new HingeLinks(this.world);
    /** Steel rounds in flight. */
    readonly kinetics = new Set<Body>();
    /**
     * Readonly fixes the set itself, not its members.
     */
    readonly boulders = new Set<Body>();
    pointActors?: Set<Body>;
    /**
     * Must stand above the two materials below, which read it: fields are filled from top to
     * bottom.
     */
    private readonly materials = addGameMaterials(this.world);
    readonly stoneMaterial: Material = this.materials.stone;
    readonly masonryMaterial: Material = this.materials.masonry;

    /**
     * Within a method the bare name means the imported function, not the method, so this doesn't
     * call itself.
     */
    compound(position: Point3, quaternion: Rotation): Body {
      return compound(this, position, quaternion);
    }

    kinematicBox(position: Point3, size: Point3): Body {
      return kinematicBox(this, position, size);
    }

    /**
     * Needs no host, as hanging a shape touches only the body.
     */
    block(body: Body, size: Point3, offset: Point3, quaternion?: Rotation): Shape {
      return block(body, size, offset, quaternion);
    }

    convex(
      body: Body,
      scale: Point3,
      offset: Point3,
      quaternion: Rotation | undefined,
      hull: ConvexData,
    ): ConvexPolyhedron {
      return convex(body, scale, offset, quaternion, hull);
    }

    /**
     * Unlike `block`, this passes the host: sleepers around the gap are looked up in its world.
     */
    removeBlock(body: Body, shape: Shape): void {
      removeBlock(this, body, shape);
    }

    body(
      mesh: Posed & { userData: FragmentMarks },
      size: Point3,
      velocity?: Point3,
      angularVelocity?: Point3,
      density?: number,
    ): Body {
      return fragmentBody(this, mesh, size, velocity, angularVelocity, density);
    }

    cylinder(mesh: Posed, radius: number, height: number, density?: number): Body {
      return cylinder(this, mesh, radius, height, density);
    }

    /**
     * Left out, `yaw` becomes 0 and the size 6 by 12 by 3. A partial size keeps the other
     * defaults: a width of 4 alone gives 4 by 12 by 3.
     */
    ramp(position: Point3, yaw?: number | Rotation, size?: Parameters<typeof ramp>[3]): ReturnType<typeof ramp> {
      return ramp(this, position, yaw, size);
    }

    beamRig(position: Point3, yaw?: number | Rotation): BeamRig {
      return beamRig(this, position, yaw);
    }

    impulse(body: Body, point: Point3, push: Point3): void {
      impulse(body, point, push);
    }

    blast(body: Body, centre: Point3, radius: number, strength: number, scale?: number): void {
      blast(this, body, centre, radius, strength, scale);
    }

    /**
     * The result can be undefined, so callers must be ready to go on without a hinge.
     */
    temporaryHinge(body: Body, axis: readonly [Point3, Point3]): HingeLink | undefined {
      return temporaryHinge(this, body, axis);
    }

    sync(object: PoseTarget, body: Body): void {
      sync(object, body);
    }

    /**
     * A missing body is passed on as it is, not sorted out here.
     */
    remove(body: Body | undefined): void {
      remove(this, body);
    }

    /**
     * The type of `options` is read off the function, so the two can't drift apart.
     */
    blastExposure(from: Point3, to: Point3, options?: Parameters<typeof blastExposure>[3]): number {
      return blastExposure(this, from, to, options);
    }

    blastExposures(centre: Point3, targets: readonly BlastTarget[]): ExposureMap {
      return blastExposures(this, centre, targets);
    }
  }
  // Still abstract: it can't be constructed until a subclass defines `regions`.
  return WithBodyKit;
}
