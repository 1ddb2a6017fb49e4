import { Box3, BufferAttribute, BufferGeometry, Group, Matrix4, Mesh, Sphere, Vector3 } from 'three';
import { centralSurfacePoint } from '../../../../engine/library';
import { SWAY_REACH } from '../motion/sway';
import { bindingMatrix, type InteractableBinding, type InteractableEntry } from './interactable-entry';
import { bindingGeometry, isSolid } from './prop-pieces';
import type { FloraSway } from './prop-sources';

/** The vertices of a swaying piece: at rest, and as they are drawn now. */
interface Swaying {
  readonly rest: BufferAttribute;
  readonly now: BufferAttribute;
}

/** m */
const SPHERE_MARGIN = 0.05;

const toWorld = new Matrix4();
const foot = new Vector3();
const bounds = new Box3();

/**
 * A standing prop's pieces as plain meshes in world space: what rounds meet, and what falls. It is never drawn and
 * shares all geometry but the vertices that sway, so there is nothing to free.
 */
export class PropProxy {
  readonly group = new Group();
  readonly meshes: Mesh[] = [];
  readonly sphere = new Sphere();
  /** Of each mesh: the place of its binding in the entry's list. */
  private readonly places: number[] = [];
  private readonly swaying: (Swaying | undefined)[] = [];
  private aim?: Vector3;

  constructor(
    entry: InteractableEntry,
    private readonly sway?: FloraSway,
  ) {
    this.group.name = entry.id;
    entry.bindings.forEach((binding, place) => {
      if (isSolid(binding, entry)) this.add(binding, place);
    });
  }

  /** Takes over the pieces' present places and sway. */
  pose({ bindings }: InteractableEntry): void {
    let hasMoved = this.sphere.isEmpty();
    for (let at = 0; at < this.meshes.length; at++) {
      const copy = this.meshes[at]!;
      const binding = bindings[this.places[at]!]!;
      binding.mesh.updateWorldMatrix(true, false);
      if (!bindingMatrix(binding, toWorld).equals(copy.matrix)) {
        copy.matrixWorld.copy(copy.matrix.copy(toWorld));
        hasMoved = true;
      }
      const swaying = this.swaying[at];
      if (!swaying) continue;
      foot.setFromMatrixPosition(toWorld);
      this.sway?.swayVertices(binding.mesh, binding.index ?? 0, foot, swaying.rest, swaying.now);
      swaying.now.needsUpdate = true;
      this.aim = undefined;
    }
    if (!hasMoved) return;
    this.aim = undefined;
    bounds.setFromObject(this.group).getBoundingSphere(this.sphere).radius += SPHERE_MARGIN;
  }

  /** Kept while the proxy is still: every splash asks for it. */
  aimPoint(): Vector3 {
    this.aim ??= centralSurfacePoint(this.group);
    return this.aim.clone();
  }

  private add(binding: InteractableBinding, place: number): void {
    const record = this.sway?.swayOf(binding.mesh);
    let geometry = bindingGeometry(binding, this.sway);
    let swaying: Swaying | undefined;
    const rest = geometry.getAttribute('position');
    if (record && rest instanceof BufferAttribute) {
      swaying = { rest, now: rest.clone() };
      geometry = withVertices(geometry, swaying.now);
    }
    const copy = new Mesh(geometry, binding.material ?? record?.originalMaterial ?? binding.mesh.material);
    copy.name = binding.mesh.name;
    copy.matrixAutoUpdate = false;
    copy.userData.cellProxy = true;
    this.group.add(copy);
    this.meshes.push(copy);
    this.places.push(place);
    this.swaying.push(swaying);
  }
}

function withVertices(source: BufferGeometry, vertices: BufferAttribute): BufferGeometry {
  const geometry = new BufferGeometry().setIndex(source.index);
  geometry.attributes = { ...source.attributes, position: vertices };
  geometry.groups = source.groups;
  geometry.boundingBox = new Box3()
    .setFromBufferAttribute(vertices)
    .expandByVector(foot.set(SWAY_REACH, 0, SWAY_REACH));
  return geometry;
}
