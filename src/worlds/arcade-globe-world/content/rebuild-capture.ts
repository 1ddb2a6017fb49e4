import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { CapturedActor, CapturedStructure } from '../../../engine/contracts/original-world';
import type { Pose } from '../../../engine/contracts/structure-context';
import {
  DestructibleStructure,
  hydrateStructure,
  projectDistributedParts,
  siteContext,
  type Train,
} from '../../../engine/library';
import type { GlobeSurface } from '../ground/globe-surface';
import type { SurfaceSite } from '../ground/surface-site';
import { adoptSourceActor } from '../source-actors/adopt-source-actor';
import type { ContentContext } from './content-context';
import type { SourceLedger } from './source-ledger';

export interface Village {
  readonly id: string;
  readonly site: SurfaceSite;
  readonly houses: GameEntity[];
}

const VILLAGE_RADIUS = 55; // m

/** A new train runs on the route; it stands for the captured one, car by car. */
export function matchTrain({ surface }: ContentContext, { cars, couplers }: Train, ledger: SourceLedger): void {
  for (const [kind, pieces] of Object.entries({ train: cars, coupler: couplers })) {
    const captured = surface.originalWorld.actors.filter((actor) => actor.kind === kind);
    if (captured.length !== pieces.length) throw new Error(`Original train inventory differs: ${kind}`);
    for (const [index, { sourceId }] of captured.entries()) ledger.consume(sourceId, pieces[index]!);
  }
}

/** Everything that no builder has made anew: structures part by part, trees, stones and vehicles as they were. */
export function rebuildRemainder(ctx: ContentContext, ledger: SourceLedger): void {
  const { surface } = ctx;
  const snapshot = surface.originalWorld;
  const adopt = (record: CapturedActor | CapturedStructure): void => {
    const pose = record.sourcePose && surface.originalFrame(record.sourcePose);
    const adoption = adoptSourceActor(ctx, record, { snapshot, pose });
    if (adoption.supported) ledger.consume(record.sourceId, adoption.actor);
    else ledger.unsupported.push({ sourceId: record.sourceId, kind: record.kind, reason: adoption.reason });
  };
  for (const blueprint of ledger.missing(snapshot.structures)) {
    if (blueprint.hydration !== 'parts') {
      adopt(blueprint);
      continue;
    }
    const [x, y, z] = blueprint.sourcePose.position;
    const site = siteContext(ctx, surface.chart.frame(x, z, y));
    ledger.consume(
      blueprint.sourceId,
      hydrateStructure(site, blueprint, { geometry: (ref) => snapshot.geometry(ref) }),
    );
  }
  for (const actor of ledger.missing(snapshot.actors)) adopt(actor);
}

/** Runways, docks and the like are too wide to stay rigid on a curved ground. */
export function bendWideStructures(surface: GlobeSurface, ledger: SourceLedger): void {
  const originalFrame = ({ position, quaternion }: Pose): Pose =>
    surface.originalFrame({ position: position.toArray(), quaternion: quaternion.toArray() });
  for (const blueprint of surface.originalWorld.structures) {
    const entity = ledger.sourceEntities.get(blueprint.sourceId);
    if (entity instanceof DestructibleStructure) {
      projectDistributedParts(entity, blueprint, { surface: { originalFrame } });
    }
  }
}

/** Each becomes a site of the surface, and gets the houses that are nearest to it. */
export function foundVillages(surface: GlobeSurface, ledger: SourceLedger): Village[] {
  const snapshot = surface.originalWorld;
  const villages = snapshot.villages.map(({ x, z }, index): Village => {
    const id = `source-village-${index}`;
    return { id, site: surface.addSourceSite({ id, x, z, r: VILLAGE_RADIUS }), houses: [] };
  });
  for (const { kind, sourceId, sourcePose } of snapshot.structures) {
    const house = kind === 'house' && ledger.sourceEntities.get(sourceId);
    if (!house) continue;
    const [x, , z] = sourcePose.position;
    const distances = villages.map(({ site }) => Math.hypot(site.x - x, site.z - z));
    villages[distances.indexOf(Math.min(...distances))]?.houses.push(house);
  }
  return villages;
}
