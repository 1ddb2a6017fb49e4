import { Sphere } from 'cannon-es';
import { type Mesh, Quaternion, Vector3 } from 'three';
import type { Pose } from '../../../engine/contracts/structure-context';
import { Boulder, RoadVehicle, type VehicleRecord } from '../../../engine/library';
import { GlobeTree } from '../actors/globe-tree';
import type { ContentContext } from '../content/content-context';
import { buildSourceGroup, type Catalogue, type PosedActor } from './source-meshes';
import { buildSourceRoadModel } from './source-road-model';

type TreeSource = ConstructorParameters<typeof GlobeTree>[1]['source'];
type CapturedTree = Omit<TreeSource, 'g' | 'body'> & { falling?: boolean };

/** Turns a direction of the flat map at the actor's place into the globe's axes there. */
function frameChange({ sourcePose }: PosedActor, { quaternion }: Pose): Quaternion {
  return new Quaternion(...sourcePose.quaternion).invert().premultiply(quaternion);
}

export function adoptSourceTree(ctx: ContentContext, catalogue: Catalogue, record: PosedActor, pose: Pose): GlobeTree {
  const { sourceId, render, body } = record;
  const { h, species, hp, hitR, radius, falling } = record.properties as unknown as CapturedTree;
  if (!(h > 0) || !species || render.length === 0 || falling || !body) {
    throw new Error('Missing actual intact source tree geometry/species/height');
  }
  const g = buildSourceGroup(catalogue, record, pose);
  const index = [...sourceId].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  return new GlobeTree(ctx, { seed: ctx.seed, index, source: { g, h, species, hp, hitR, radius, body } });
}

export function adoptSourceBoulder(ctx: ContentContext, catalogue: Catalogue, record: PosedActor, pose: Pose): Boulder {
  const { render, body } = record;
  if (render.length !== 1 || body?.shapes.length !== 1 || body.shapes[0]!.type !== Sphere.types.SPHERE) {
    throw new Error('Boulder requires its actual single mesh and native Sphere');
  }
  const mesh = buildSourceGroup(catalogue, record, pose).children[0] as Mesh;
  mesh.matrixWorld.decompose(mesh.position, mesh.quaternion, mesh.scale);
  ctx.scene.add(mesh);
  const { name, radius, hitR } = record.properties as Partial<Pick<Boulder, 'name' | 'radius' | 'hitR'>>;
  const turn = frameChange(record, pose);
  const boulder = new Boulder(ctx.physics, mesh, undefined, { record: { body, turn, name, radius, hitR } });
  // Levelling the ground wakes stones while the map is made. One that has not begun to move stays where it lies.
  if (body.velocity.every((speed) => speed === 0)) boulder.body.sleep();
  ctx.register(boulder);
  return boulder;
}

/** It goes on round the same loop of the flat map, from the same point of it. */
export function adoptSourceTraffic(
  ctx: ContentContext,
  catalogue: Catalogue,
  record: PosedActor,
  pose: Pose,
): RoadVehicle {
  const state = structuredClone(record.properties) as unknown as Omit<VehicleRecord, 'model'>;
  const { spec, phase, orbitRadius, centre } = state;
  if (!record.model?.graph || !spec || !Number.isFinite(phase) || !Number.isFinite(orbitRadius) || !centre) {
    throw new Error('Missing actual source traffic model or patrol state');
  }
  const route = state.route?.map(({ x, z }) => ctx.toWorld(new Vector3(x, ctx.height(x, z), z))) ?? null;
  const model = buildSourceRoadModel(catalogue, record, pose);
  const frame = { position: pose.position, quaternion: frameChange(record, pose) };
  return new RoadVehicle({ ...ctx, pose: frame }, { ...state, model, route });
}
