import type { Object3D } from 'three';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import type { SphericalWorldContext } from '../../../engine/contracts/world-context';
import type { Point3, Triple } from '../../../math/vectors';
import type { OrbitalElements } from '../flight/central-field';
import type { PlanetPhysics } from '../physics/planet-physics';
import type { WithTank } from '../physics/with-tank';
import { AimSolver } from './aim-solver';
import type { PlanetGun } from './planet-gun';
import { type OrbitClass, type PreviewJob, ShotPreview } from './shot-preview';
import type { TankOnSphere } from './tank-on-sphere';

interface SphereGunneryParts {
  readonly ctx: SphericalWorldContext;
  readonly scene: Object3D;
  readonly physics: WithTank<PlanetPhysics>;
  readonly tank: TankOnSphere;
}

/** The gun, the solver that lays it, and the line that shows where it will shoot. */
export abstract class SphereGunnery {
  readonly solver: AimSolver;
  readonly preview: ShotPreview;

  /** The solver takes so many trial shots for one point. */
  constructor(
    { ctx, scene, physics, tank }: SphereGunneryParts,
    readonly gun: PlanetGun,
    corrections: number,
  ) {
    const { player } = ctx;
    this.preview = new ShotPreview({
      player,
      physics,
      gun,
      begin: (launch, moving) => this.beginPreview(launch, moving),
      classify: (elements) => this.classify(elements),
      now: () => ctx.supplies.now(),
    });
    const aimChanged = (): void => this.preview.aimChanged();
    this.solver = new AimSolver({ player, physics, tank, gun, corrections, aimChanged });
    scene.add(this.preview.line);
  }

  aimAt(point: Triple | Point3): boolean {
    const isOnTarget = this.solver.aimAt(point);
    this.updatePrediction();
    return isOnTarget;
  }

  abstract updatePrediction(): void;
  /** With the world's own contact test. */
  protected abstract beginPreview(launch: ShotLaunch, moving: boolean): PreviewJob;
  /** Of a flight that has met nothing so far. */
  protected abstract classify(elements: OrbitalElements): OrbitClass;
}
