import { type Object3D, Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import { isFinitePoint, type Point3, type Triple, toTriple } from '../../../math/vectors';

/** What a world answers when it is asked what lies on a line. */
interface LaserContact {
  point?: Point3;
  position?: Point3;
  /** What was struck: a record of the world, or a word for what has none. */
  hit?: unknown;
  normal?: Vector3;
  partId?: unknown;
  part?: unknown;
  weak?: boolean;
  mesh?: { readonly name: string };
  id?: string;
  colliderId?: string;
}

type ContactTest = (from: Vector3, to: Vector3) => LaserContact | null | undefined;

/** What the laser asks of the world that it shines in. */
export interface LaserWorld {
  scene: Object3D;
  ctx?: { paused?(): boolean; quality?(): number };
  player?: { readonly alive?: boolean };
  /** False while the player is elsewhere. */
  readonly active?: boolean;
  /** Where its time begins, s. */
  readonly clock?: number;
  /** Muzzle and barrel. */
  launch(): { readonly origin: Vector3; readonly direction: Vector3 } | undefined;
  /** The beam's own test, where shots are tested otherwise. */
  laserContact?: ContactTest;
  contact?: ContactTest;
  physics?: { groundContact?(from: Vector3, to: Vector3, radius: number): LaserContact | null | undefined };
  event?(record: { type: string; time: number; [detail: string]: unknown }): void;
}

/** Where the beam goes and ends. */
export interface LaserTrace {
  origin: Vector3;
  /** Unit vector. */
  direction: Vector3;
  /** The end point. */
  position: Vector3;
  normal?: Vector3;
  /** m */
  distance: number;
  /** Of the range; 1 when nothing was struck. */
  fraction: number;
  kind: 'target' | 'terrain' | 'range';
  hitId?: string;
  hitKind?: string;
  cellId?: unknown;
  ownerId?: unknown;
  /** For targets only. */
  directContact?: { partId?: string | number; part?: string | number; weak: boolean; meshName?: string };
}

type Published<T> = {
  [Key in keyof T]: T[Key] extends Vector3 | undefined ? Triple | Extract<T[Key], undefined> : T[Key];
};

/** The trace as plain data. */
export type PublishedTrace = Published<LaserTrace>;

/** Contacts farther off the beam than this are none, m. */
const OFF_BEAM = 0.02;

const end = new Vector3();
const offset = new Vector3();

/** The first thing on the line of the barrel; undefined when there is no barrel to speak of. */
export function traceLaser(world: LaserWorld, maxRange: number): LaserTrace | undefined {
  const launch = world.launch();
  if (!launch?.origin || !launch.direction || !isFinitePoint(launch.origin) || !isFinitePoint(launch.direction)) {
    return undefined;
  }
  if (launch.direction.length() < 1e-6) return undefined;
  const origin = launch.origin.clone();
  const direction = launch.direction.clone().normalize();
  end.copy(origin).addScaledVector(direction, maxRange);

  const struck = world.laserContact ? world.laserContact(origin, end) : world.contact?.(origin, end);
  const ground = world.physics?.groundContact?.(origin, end, 0);
  const targetAt = fractionOf(struck, origin, direction, maxRange);
  const groundAt = fractionOf(ground, origin, direction, maxRange);
  if (targetAt === undefined && groundAt === undefined) {
    return { origin, direction, position: end.clone(), distance: maxRange, fraction: 1, kind: 'range' };
  }
  const isTarget = targetAt !== undefined && targetAt <= (groundAt ?? Number.POSITIVE_INFINITY);
  const contact = (isTarget ? struck : ground) as LaserContact;
  const { x, y, z } = (contact.point ?? contact.position) as Point3;
  const position = new Vector3(x, y, z);
  const distance = clamp(position.distanceTo(origin), 0, maxRange);
  return {
    origin,
    direction,
    position,
    normal: contact.normal,
    distance,
    fraction: distance / maxRange,
    ...describe(contact, isTarget ? 'target' : 'terrain'),
  };
}

export function publishTrace(trace: LaserTrace | undefined): PublishedTrace | undefined {
  if (!trace) return undefined;
  const { origin, direction, position, normal } = trace;
  return {
    ...trace,
    origin: toTriple(origin),
    direction: toTriple(direction),
    position: toTriple(position),
    normal: normal && toTriple(normal),
  };
}

/** How far along the beam a contact lies, 0..1; undefined when it does not lie on it. */
function fractionOf(
  contact: LaserContact | null | undefined,
  origin: Vector3,
  direction: Vector3,
  range: number,
): number | undefined {
  const point = contact?.point ?? contact?.position;
  if (!isFinitePoint(point)) return undefined;
  offset.set(point.x, point.y, point.z).sub(origin);
  const along = offset.dot(direction);
  const fraction = along / range;
  if (fraction < 0 || fraction > 1 + 1e-10) return undefined;
  return offset.addScaledVector(direction, -along).length() <= OFF_BEAM ? fraction : undefined;
}

function describe(
  { hit, id, colliderId, partId, part, weak, mesh }: LaserContact,
  kind: 'target' | 'terrain',
): Pick<LaserTrace, 'kind' | 'hitId' | 'hitKind' | 'cellId' | 'ownerId' | 'directContact'> {
  const word = typeof hit === 'string' ? hit : undefined;
  const record = (typeof hit === 'object' && hit !== null ? hit : {}) as Record<string, unknown>;
  const hitId = word ?? record.id ?? id ?? colliderId ?? (kind === 'terrain' ? 'terrain' : undefined);
  return {
    kind,
    hitId: hitId === undefined ? undefined : String(hitId),
    hitKind: word === undefined ? String(record.kind ?? record.type ?? 'mesh') : kind,
    cellId: record.cellId,
    ownerId: record.ownerId,
    directContact:
      kind === 'target'
        ? { partId: nameOf(partId), part: nameOf(part), weak: weak === true, meshName: mesh?.name }
        : undefined,
  };
}

function nameOf(value: unknown): string | number | undefined {
  return typeof value === 'string' || typeof value === 'number' ? value : undefined;
}
