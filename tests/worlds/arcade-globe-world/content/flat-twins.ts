import { Group, InstancedMesh, Mesh, Object3D, Quaternion, Vector3 } from 'three';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';
import { DISTRIBUTED_KINDS } from '../../../../src/engine/library';
import type { GlobeGame } from '../../../play/games/globe-game';
import { contentOf } from '../battle/real-content';

/** One thing of the flat map, and what has become of it on the globe. */
export interface FlatTwins {
  readonly name: string;
  readonly flat: GameEntity;
  readonly round: GameEntity;
  /** On a curved ground its parts lie each for itself. */
  readonly isBent: boolean;
}

export function flatTwins({ game, world }: GlobeGame): FlatTwins[] {
  const { sourceEntities } = contentOf(world).ledger;
  const counts = new Map<string, number>();
  return [...game.registry.entities].flatMap((flat: GameEntity) => {
    const { kind } = flat;
    const number = counts.get(kind) ?? 0;
    counts.set(kind, number + 1);
    const round = sourceEntities.get(`source-${kind}-${number}`);
    return round ? [{ name: `${kind} ${number}`, flat, round, isBent: DISTRIBUTED_KINDS.has(kind) }] : [];
  });
}

/** All of its meshes in its own axes, whether a batch draws them or they draw themselves. */
export function copyLook({ g, parts, details, ...entity }: GameEntity): Group {
  details?.showDownTo(0);
  const meshes = new Set<Object3D>([...(parts?.values() ?? [])].map(({ m }) => m));
  g!.updateWorldMatrix(true, true);
  g!.traverse((node) => void (node !== Reflect.get(entity, 'silhouette') && meshes.add(node)));
  const copy = new Group();
  for (const mesh of meshes) {
    if (!(mesh instanceof Mesh)) continue;
    const { geometry, material } = mesh;
    const batch = mesh instanceof InstancedMesh ? mesh : undefined;
    const one = batch ? new InstancedMesh(geometry, material, batch.count) : new Mesh(geometry, material);
    if (batch) Object.assign(one, { instanceMatrix: batch.instanceMatrix, instanceColor: batch.instanceColor });
    mesh.updateWorldMatrix(true, false);
    one.applyMatrix4(g!.matrixWorld.clone().invert().multiply(mesh.matrixWorld));
    copy.add(one);
  }
  return copy;
}

/** How much nearer to the ground, or more upright, a thing is than it was; and how a neighbour of it has moved. */
export interface Displacement {
  readonly lift: number;
  readonly lean: number;
  /** How far it has been turned against the map round it, rad: whole groups of buildings turn together. */
  readonly turn: number;
  /** As a share of the way to him. */
  readonly neighbour: number;
}

/** Beyond this a neighbour tells little: the chart draws the map's corners together, m. */
const NEAR = { from: 4, to: 45 };
const UP = new Vector3(0, 1, 0);

type Pair = [name: string, before: Object3D | undefined, now: Object3D | undefined];

const pairsOf = ({ name, flat, round, isBent }: FlatTwins): Pair[] =>
  isBent
    ? [...flat.parts!].map(([id, { m }]) => [`${name}, part ${id}`, m, round.parts!.get(id)?.m])
    : [[name, flat.g ?? flat.m, round.g ?? round.m]];

/** Fences and stonework: they are no entities of the flat map, which only names the boxes that they are made of. */
function pairsOfDecor({ world }: GlobeGame): Pair[] {
  const { entities, owned } = contentOf(world);
  const stones = owned.find(({ name }) => name === 'stonework') as InstancedMesh;
  let stone = 0;
  return world.surface.originalWorld.decor.flatMap(({ sourceId, kind, boxes }) => {
    if (kind === 'rail') return [];
    const fence = entities.find((entity) => Reflect.get(entity, 'sourceId') === sourceId);
    const parts = [...(fence?.parts?.values() ?? [])];
    return (boxes ?? []).map(([x, y, z, , , , yaw], index): Pair => {
      const before = new Object3D();
      before.position.set(x!, y!, z!);
      before.rotation.y = yaw!;
      if (fence) return [`${sourceId}, box ${index}`, before, parts[index]?.m];
      const now = new Object3D();
      stones.getMatrixAt(stone++, now.matrix);
      now.matrix.decompose(now.position, now.quaternion, now.scale);
      now.scale.setScalar(1);
      return [`${sourceId}, stone ${index}`, before, now];
    });
  });
}

export function displacements(globe: GlobeGame, twins: readonly FlatTwins[]): Map<string, Displacement> {
  const { game, world } = globe;
  const roots = [...twins.flatMap(pairsOf), ...pairsOfDecor(globe)].flatMap(([name, before, now]) => {
    if (!before || !now) return [];
    before.updateWorldMatrix(true, false);
    now.updateWorldMatrix(true, false);
    return { name, before, now, was: placeOf(before), is: placeOf(now) };
  });
  const found = new Map<string, Displacement>();
  for (const { name, before, now, was, is } of roots) {
    const lift = world.surface.signedDistance(is) - (was.y - game.terrain.terrainHeight(was.x, was.z));
    const uprightness = UP.clone().transformDirection(now.matrixWorld).dot(world.surface.upAt(is));
    const lean = uprightness - UP.clone().transformDirection(before.matrixWorld).y;
    const { quaternion: ground } = world.surface.chart.frame(was.x, was.z);
    const turn = ground.multiply(turnOf(before)).angleTo(turnOf(now));
    let nearest = NEAR.to;
    let neighbour = 0;
    for (const other of roots) {
      const away = other.was.distanceTo(was);
      if (away < NEAR.from || away >= nearest) continue;
      nearest = away;
      const there = before.worldToLocal(other.was.clone()).multiply(before.scale);
      const here = now.worldToLocal(other.is.clone()).multiply(now.scale);
      neighbour = here.distanceTo(there) / away;
    }
    found.set(name, { lift, lean, turn, neighbour });
  }
  return found;
}

const placeOf = ({ matrixWorld }: Object3D): Vector3 => new Vector3().setFromMatrixPosition(matrixWorld);
const turnOf = (node: Object3D): Quaternion => node.getWorldQuaternion(new Quaternion());
