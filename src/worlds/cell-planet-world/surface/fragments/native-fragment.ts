import type { Body } from 'cannon-es';
import {
  type Box3,
  type BufferGeometry,
  type Material,
  type Matrix4,
  Mesh,
  NoBlending,
  NormalBlending,
  Vector3,
} from 'three';
import { centralSurfacePoint, copyMaterial, type NativeFracturePart } from '../../../../engine/library';
import { isPositive } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { meshContact } from '../mesh-contact';
import type { HitDetails, ShotTarget, TargetContact } from '../shot-target';

export const FRAGMENT_HP = 34;

/** Who keeps the pieces. */
export interface FragmentKeeper {
  running(): boolean;
  /** Called from inside other loops: only take a note. */
  destroyed(piece: NativeFragment, point: Vector3, direction?: Vector3): void;
}

interface Origin {
  readonly id: string;
  readonly owner: string;
  readonly generation: number;
  readonly externalTarget: boolean;
}

/**
 * An opaque program ignores the opacity, and another one would be needed for the fading. Solid matter that is drawn
 * without blending wears the fading one from the start, for both sides at once.
 */
export function readyToFade(material: Material): Material {
  if (!material.transparent && material.blending === NormalBlending) material.blending = NoBlending;
  material.forceSinglePass = true;
  return material;
}

/** One piece of something broken, and a target in its own right. */
export class NativeFragment implements ShotTarget {
  readonly id: string;
  readonly kind = 'cell-native-fragment';
  readonly native = true;
  /** The id of what was broken. */
  readonly owner: string;
  /** How often its matter was a piece before. */
  readonly generation: number;
  /** Its owner stays the target, and answers for it. */
  readonly externalTarget: boolean;
  readonly mesh: Mesh;
  readonly root: Mesh;
  readonly meshes: readonly Mesh[];
  /** Its own, freed with it. */
  readonly geometries: readonly BufferGeometry[];
  readonly materials: Material[];
  /** In the mesh's frame. */
  readonly bounds: Box3;
  readonly pos: Vector3;
  readonly radius: number;
  readonly contactRadius: number;
  /** Velocity and spin; with a body only those that it started with. */
  readonly v = new Vector3();
  readonly av = new Vector3();
  readonly maxHp = FRAGMENT_HP;
  hp = FRAGMENT_HP;
  alive = true;
  /** s */
  age = 0;
  body: Body | null = null;
  /** Without a body: the points with which it meets the ground, and whether it has come to rest. */
  supportSamples: readonly Vector3[] = [];
  sleeping = false;
  /** In the mesh's frame. */
  private aim?: Vector3;

  constructor(
    private readonly keeper: FragmentKeeper,
    { mesh, geometry, materials }: NativeFracturePart,
    origin: Origin,
  ) {
    this.id = origin.id;
    this.owner = origin.owner;
    this.generation = origin.generation;
    this.externalTarget = origin.externalTarget;
    this.mesh = this.root = mesh;
    this.meshes = [mesh];
    this.geometries = [geometry];
    this.materials = materials;
    materials.forEach(readyToFade);
    this.bounds = geometry.boundingBox!;
    this.pos = mesh.position;
    this.radius = this.contactRadius = this.bounds.min.distanceTo(this.bounds.max) / 2;
    mesh.userData.actorFragment = this.owner;
    mesh.userData.cellFragmentGeneration = this.generation + 1;
  }

  sync(): void {
    const { body, mesh } = this;
    if (body) {
      mesh.position.copy(body.position);
      mesh.quaternion.copy(body.quaternion);
    }
    mesh.updateMatrixWorld();
  }

  aimPoint(): Vector3 {
    this.sync();
    this.aim ??= centralSurfacePoint(new Mesh(this.mesh.geometry, this.materials));
    return this.aim.clone().applyMatrix4(this.mesh.matrixWorld);
  }

  segmentContact(from: Vector3, to: Vector3): TargetContact | null {
    if (!this.alive) return null;
    this.sync();
    return meshContact(this.meshes, from, to, this.id);
  }

  /** The damage counts at once; only the breaking waits for the next update. */
  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    if (!this.alive || !this.keeper.running() || !isPositive(damage)) return false;
    this.hp = Math.max(0, this.hp - damage);
    if (this.hp > 0) return true;
    this.alive = false;
    const direction = contact?.direction && new Vector3().copy(contact.direction);
    this.keeper.destroyed(this, new Vector3().copy(point ?? this.pos), direction);
    return true;
  }

  /** Carries something along that is only drawn, and fades with it. The geometry stays its owner's. */
  wear(geometry: BufferGeometry, material: Material | Material[], toWorld: Matrix4): void {
    const copies = [material].flat().map((source) => readyToFade(copyMaterial({ source })));
    const worn = new Mesh(geometry, Array.isArray(material) ? copies : copies[0]);
    this.sync();
    worn.matrixAutoUpdate = false;
    worn.matrix.copy(this.mesh.matrixWorld).invert().multiply(toWorld);
    worn.receiveShadow = true;
    this.mesh.add(worn);
    this.materials.push(...copies);
  }

  /** All that it wears, with its place in the world. */
  takeOff(): Mesh[] {
    const worn = this.mesh.children.filter((child) => child instanceof Mesh);
    for (const mesh of worn) mesh.updateWorldMatrix(true, false);
    this.mesh.clear();
    return worn;
  }

  /** `share` of each material's own opacity is left. */
  fade(share: number): void {
    for (const material of this.materials) {
      material.userData.cellBaseOpacity ??= material.opacity;
      material.opacity = material.userData.cellBaseOpacity * share;
      material.transparent = true;
      if (material.blending === NoBlending) material.blending = NormalBlending;
    }
    if (share < 0.5) this.mesh.castShadow = false;
  }

  state() {
    const { id, kind, owner, hp, maxHp, alive, native, body, mesh } = this;
    return {
      id,
      kind,
      owner,
      hp,
      maxHp,
      alive,
      native,
      position: toTriple(this.pos),
      bodyId: body?.id ?? null,
      geometry: mesh.geometry.type,
      triangles: mesh.geometry.getAttribute('position').count / 3,
    };
  }

  dispose(): void {
    this.alive = false;
    this.mesh.removeFromParent();
    for (const geometry of this.geometries) geometry.dispose();
    for (const material of this.materials) material.dispose();
  }
}
