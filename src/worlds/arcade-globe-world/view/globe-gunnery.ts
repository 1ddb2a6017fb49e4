import type { ShotLaunch } from '../../../engine/contracts/sub-world';
import {
  AimSolver,
  beginTrajectoryPrediction,
  PlanetGun,
  type PreviewJob,
  ShotPreview,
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

/** The gun, the solver that lays it, and the line that shows where it will shoot. */
export class GlobeGunnery {
  readonly gun: PlanetGun;
  readonly solver: AimSolver;
  readonly preview: ShotPreview;

  constructor(private readonly parts: GlobeGunneryParts) {
    const { ctx, scene, physics, tank, battle } = parts;
    const { player } = ctx;
    const gun = new PlanetGun({
      ctx,
      physics,
      tank,
      carrierVelocity(origin) {
        const { airlift } = battle().combatRuntime;
        return airlift?.active ? airlift.muzzleVelocity(origin) : undefined;
      },
    });
    this.gun = gun;
    this.preview = new ShotPreview({
      player,
      physics,
      gun,
      begin: (launch, moving) => this.beginPreview(launch, moving),
      classify: ({ specificEnergy }) => (specificEnergy >= 0 ? 'escape' : 'orbit'),
      now: () => ctx.supplies.now(),
    });
    const aimChanged = (): void => this.preview.aimChanged();
    this.solver = new AimSolver({ player, physics, tank, gun, corrections: CORRECTIONS, aimChanged });
    this.preview.line.name = 'arcade-globe-primary-trajectory';
    scene.add(this.preview.line);
  }

  updatePrediction(): void {
    const { ctx, status } = this.parts;
    if (status.active && ctx.player.alive && !ctx.paused()) this.preview.update(status.clock);
  }

  private beginPreview(launch: ShotLaunch, moving: boolean): PreviewJob {
    const { ctx, physics, surface, battle } = this.parts;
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
}
