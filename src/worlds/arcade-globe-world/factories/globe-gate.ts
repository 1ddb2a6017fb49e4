import type { Vector3 } from 'three';
import type { WorldSite } from '../../../engine/contracts/flat-terrain';
import { UnderworldGate } from '../../../engine/library';
import { createFunnelGlow } from './funnel-glow';
import { SeaFall } from './sea-fall';
import type { StageContext } from './stage-context';

/** Of the cap of sea that runs off, m. */
const DRAIN_RADIUS = 26;
/** s */
const GLOW_RISES = 6;

/** The iceberg on the globe. It takes a tank down once: the way back comes up elsewhere. */
export class GlobeGate extends UnderworldGate {
  readonly updateAfterDestroyed = true;
  readonly sourceSite: WorldSite;
  readonly center: Vector3;
  readonly normal: Vector3;
  /** The tank is on its way down, or has been there. */
  entering = false;
  private readonly fall: SeaFall;
  private readonly fireBelow = createFunnelGlow();

  constructor(
    private readonly stage: StageContext,
    site: WorldSite,
  ) {
    const cosEdge = Math.cos(DRAIN_RADIUS / stage.surface.radius);
    super(
      {
        ...stage,
        open: () => stage.openSourceGate(this),
        drain: (_, amount) => stage.setWaterDrain({ normal: this.normal, cosEdge, amount }),
        enter: () => this.descend(),
      },
      site,
    );
    this.sourceSite = { ...site };
    this.center = this.g.position.clone();
    this.normal = this.worldUp();
    const { surface } = stage;
    const isSea = (edge: Vector3): boolean => surface.waterAt(this.funnel.localToWorld(edge)).liquid;
    this.fall = new SeaFall(DRAIN_RADIUS, surface.radius * (1 - cosEdge), isSea);
    this.funnel.add(this.fall.mesh, this.fireBelow);
  }

  override update(dt: number): boolean {
    this.fall.show(this.clock);
    this.fireBelow.material.opacity = Math.min(1, this.clock / GLOW_RISES) * (0.88 + 0.12 * Math.sin(2 * this.clock));
    return super.update(dt);
  }

  dispose(): void {
    for (const owned of [this.fall, this.fireBelow.geometry, this.fireBelow.material]) owned.dispose();
  }

  override snapshot() {
    return { ...super.snapshot(), normal: this.normal.toArray(), sourceSite: { ...this.sourceSite } };
  }

  private async descend(): Promise<void> {
    if (this.entering) return;
    this.entering = true;
    // The step in which the tank came to the edge is played to its end first.
    await Promise.resolve();
    try {
      this.entering = await this.stage.enterLower();
    } catch (error) {
      this.entering = false;
      this.stage.supplies.journal.record('underworld-load-error', error);
    }
  }
}
