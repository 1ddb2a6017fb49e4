import type { Body, World } from 'cannon-es';
import type { RegionAnchor } from '../../../engine/contracts/physics-host';
import { PhysicsRegions } from '../../../engine/library';
import { type RegionStats, SourceRegionIndex } from './source-region-index';

type SourcePhysics = { readonly world: World; readonly tank?: Body };

/** The globe's static bodies: measured through space, and streamed by an index once the captured map stands. */
export class GlobePhysicsRegions extends PhysicsRegions {
  sourcePhysics: SourcePhysics | undefined;
  sourceIndex: SourceRegionIndex | undefined;

  constructor(world: World) {
    super(world, { fromAbove: false });
  }

  /** From now on the moving bodies of that physics decide what is in the world. */
  follow(physics: SourcePhysics, radius: number): void {
    this.sourcePhysics = physics;
    this.sourceIndex ??= new SourceRegionIndex(this);
    this.enable([], { radius });
  }

  override update(
    points: readonly RegionAnchor[] = [],
    options: { radius?: number; force?: boolean; dt?: number } = {},
  ): RegionStats | undefined {
    if (this.sourcePhysics)
      return this.sourceIndex?.update(this.sourcePhysics, options.radius ?? this.radius, options.dt);
    super.update(points, options);
    return undefined;
  }

  override state(): ReturnType<PhysicsRegions['state']> & { index?: RegionStats } {
    return { ...super.state(), ...(this.sourceIndex && { index: { ...this.sourceIndex.stats } }) };
  }
}
