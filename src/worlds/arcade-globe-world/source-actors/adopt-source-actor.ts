import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { CapturedActor, CapturedStructure } from '../../../engine/contracts/original-world';
import type { Pose } from '../../../engine/contracts/structure-context';
import { hydrateNatureProp } from '../../../engine/library';
import type { ContentContext } from '../content/content-context';
import { adoptSourceBoulder, adoptSourceTraffic, adoptSourceTree } from './source-adapters';
import type { Catalogue, PosedActor } from './source-meshes';

export interface UnsupportedSource {
  sourceId: string;
  kind: string;
  reason: string;
}

type Adoption = { supported: true; sourceId: string; actor: GameEntity } | ({ supported: false } & UnsupportedSource);

type Adapter = (ctx: ContentContext, catalogue: Catalogue, record: PosedActor, pose: Pose) => GameEntity;

const ADAPTERS: Readonly<Record<string, Adapter | undefined>> = {
  tree: adoptSourceTree,
  boulder: adoptSourceBoulder,
  traffic: adoptSourceTraffic,
};

/** Rebuilds a captured tree, stone, vehicle or prop at a pose of the globe, or says why it can't. It never throws. */
export function adoptSourceActor(
  ctx: ContentContext,
  record: CapturedActor | CapturedStructure,
  { snapshot, pose }: { snapshot: Catalogue; pose: Pose | null },
): Adoption {
  const { sourceId, kind } = record;
  try {
    return { supported: true, sourceId, actor: Object.assign(rebuild(ctx, snapshot, record, pose), { sourceId }) };
  } catch (error) {
    return { supported: false, sourceId, kind, reason: error instanceof Error ? error.message : String(error) };
  }
}

function rebuild(
  ctx: ContentContext,
  catalogue: Catalogue,
  record: CapturedActor | CapturedStructure,
  pose: Pose | null,
): GameEntity {
  const { sourcePose, kind } = record;
  if (!sourcePose) throw new Error('Missing canonical source geometry or source pose');
  if ('nativeActor' in record && record.nativeActor?.kind === 'NatureProp') {
    return hydrateNatureProp(ctx, record, {
      geometry: (ref) => catalogue.geometry(ref),
      pose: requireMappedPose(pose),
    });
  }
  const adapter = ADAPTERS[kind];
  if (!adapter || 'hydration' in record) throw new Error('No native source adapter for this behavior');
  return adapter(ctx, catalogue, { ...record, sourcePose }, requireMappedPose(pose));
}

function requireMappedPose(pose: Pose | null): Pose {
  if (!pose) throw new Error('A full mapped source pose is required');
  return pose;
}
