import type { Vector3 } from 'three';
import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import {
  beginTrajectoryPrediction,
  type OrbitalElements,
  type OrbitClass,
  PlanetGun,
  type PreviewJob,
  SphereGunnery,
  type TankOnSphere,
  type TargetTest,
} from '../../planet-trajectory';
import type { GlobeBattle, GlobeHost } from '../world/collaborators';

interface GlobeGunneryParts extends Pick<GlobeHost, 'ctx' | 'scene' | 'surface' | 'physics' | 'status'> {
  tank: TankOnSphere;
  /** Built later; asked only in play. */
  battle(): GlobeBattle;
}

const CORRECTIONS = 18;
/** The line shows no more of a flight, s. */
const LONGEST_PREVIEW = 14;

export class GlobeGunnery extends SphereGunnery {
  constructor(private readonly globe: GlobeGunneryParts) {
    const { ctx, physics, tank, battle } = globe;
    const carrierVelocity = (origin: Vector3): Vector3 | undefined => {
      const { airlift } = battle().combatRuntime;
      return airlift?.active ? airlift.muzzleVelocity(origin) : undefined;
    };
    super(globe, new PlanetGun({ ctx, physics, tank, carrierVelocity }), CORRECTIONS);
    const { line } = this.preview;
    line.name = 'arcade-globe-primary-trajectory';
    // There are no lakes to draw it over here, and smoke may hide it.
    line.renderOrder = 0;
  }

  updatePrediction(): void {
    const { ctx, status } = this.globe;
    if (status.active && ctx.player.alive && !ctx.paused()) this.preview.update(status.clock);
  }

  protected beginPreview(launch: ShotLaunch, moving: boolean): PreviewJob {
    const { ctx, physics, surface, battle } = this.globe;
    const { weapons } = battle();
    const body = weapons.previewPhysics(launch);
    const shot = { ...launch.round, owner: 'p', ignoreEntity: ctx.player, terrain: false } as const;
    const contact: TargetTest = body?.contact ?? ((from, to) => weapons.contact(from, to, shot));
    const options = { time: physics.elapsed, maxHeight: surface.maxHeight, moving, contact };
    const prediction = beginTrajectoryPrediction(body?.physics ?? physics, launch, options);
    const horizon = Math.min(LONGEST_PREVIEW, prediction.steps * prediction.dt);
    prediction.dt = body?.dt ?? prediction.dt;
    prediction.steps = Math.ceil(horizon / prediction.dt);
    return { prediction, mode: body ? 'physical' : 'radial', dispose: () => body?.dispose() };
  }

  protected classify({ specificEnergy }: OrbitalElements): OrbitClass {
    return specificEnergy >= 0 ? 'escape' : 'orbit';
  }
}
