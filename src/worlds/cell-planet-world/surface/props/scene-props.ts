/*
 * Turns scenery that is already drawn into destructible props. Instances of the landscape's
 * batches are bundled into entries and registered, while each ring of the ecology is adopted
 * whole. The props that were accepted are kept in one list, from which the state is reported.
 */
import { Box3, InstancedMesh, Matrix4, type Object3D, Sphere } from 'three';
import { toTriple } from '../../../../math/vectors';
import type { CellPlanetEcology } from '../encounters/cell-planet-ecology';
import type { CellPlanetLandscape } from '../land/landscape';
import type { CellInteractables } from './cell-interactables';
import type { CellProp } from './cell-prop';

interface ScenePropsWorld {
  readonly interactables: Pick<CellInteractables, 'register' | 'adoptRoot'>;
  readonly landscape?: CellPlanetLandscape;
  readonly ecology?: CellPlanetEcology;
}

type District = CellPlanetLandscape['districts'][number];

interface Instance {
  readonly mesh: InstancedMesh;
  readonly index: number;
}

/**
 * Undefined also when the object found isn't instanced; the caller then adds nothing for that
 * group.
 */
function instancesNamed(group: Object3D, name: string): InstancedMesh | undefined {
  const found = group.getObjectByName(name);
  return found instanceof InstancedMesh ? found : undefined;
}

/** Makes the shores' vesicles, the gardens' receptors and the pores' rims destructible. */
export class SceneProps {
  /**
   * Pore rims belong to no district, so their location is null.
   */
  private readonly entries: { prop: CellProp; locationId: string | null }[] = [];

  constructor(private readonly world: ScenePropsWorld) {
    for (const district of world.landscape?.districts ?? []) {
      this.addShore(district);
      if (district.location.kind === 'garden') this.addGarden(district);
    }
    for (const { id, g } of world.ecology?.rings ?? []) {
      const prop = world.interactables.adoptRoot(g, {
        id: `physical-pore-${id}`,
        kind: 'pore-rim',
        hp: 95,
        tilted: true,
      });
      if (prop) this.entries.push({ prop, locationId: null });
    }
  }

  /**
   * Registers one prop made of several instances, with bounds in world space. At least one piece
   * is needed, or the box stays empty and gives no usable sphere.
   */
  addInstances(id: string, kind: string, pieces: readonly Instance[], hp: number, locationId: string) {
    const bounds = new Box3();
    const bindings = pieces.map(({ mesh, index }) => {
      const { geometry } = mesh;
      const matrix = new Matrix4();
      // The binding keeps this copy, so the piece's place is still known after masking has
      // flattened the instance in the batch.
      mesh.getMatrixAt(index, matrix);
      mesh.updateWorldMatrix(true, false);
      if (!geometry.boundingBox) geometry.computeBoundingBox();
      // The box is cloned because the transform changes it in place, and all instances share the
      // geometry's box.
      bounds.union(geometry.boundingBox!.clone().applyMatrix4(mesh.matrixWorld.clone().multiply(matrix)));
      return { mesh, index, matrix, geometry, material: [mesh.material].flat()[0] };
    });
    // The middle of the joint box and half its diagonal: a box of 2 by 2 by 1 gives a radius of
    // 1.5.
    const { center: position, radius } = bounds.getBoundingSphere(new Sphere());
    const entry = { id, kind, hp, position, height: 0, radius, bindings, staticGeometry: true };
    const prop = this.world.interactables.register(entry);
    // A prop that was refused is not listed, and the caller gets the empty result.
    if (prop) this.entries.push({ prop, locationId });
    return prop;
  }

  state() {
    const counts: Record<string, number> = {};
    let bindings = 0;
    const entries = this.entries.map(({ prop: { id, kind, alive, falling, pos, entry }, locationId }) => {
      // Destroyed props stay in the list and are counted too; their flags tell them apart.
      counts[kind] = (counts[kind] ?? 0) + 1;
      bindings += entry.bindings.length;
      return { id, kind, locationId, alive, falling, position: toTriple(pos) };
    });
    return { counts, targets: entries.length, bindings, entries };
  }

  dispose(): void {
    // The meshes came from the landscape and the ecology, so only the references are dropped here.
    this.entries.length = 0;
  }

  private addShore({ location, group }: District): void {
    const shells = instancesNamed(group, 'shore-vesicles');
    const contents = instancesNamed(group, 'shore-vesicle-contents');
    if (!shells || !contents) return;
    // A vesicle needs both its shell and its contents under the same index: with 12 shells and 10
    // contents, 10 are added.
    for (let index = 0; index < Math.min(shells.count, contents.count); index++) {
      const pieces = [shells, contents].map((mesh) => ({ mesh, index }));
      this.addInstances(`physical-shore-${location.id}-${index}`, 'shore-vesicle', pieces, 52, location.id);
    }
  }

  /** Each stalk carries two bulbs. */
  private addGarden({ location, group }: District): void {
    const stalks = instancesNamed(group, 'garden-stalks');
    const bulbs = instancesNamed(group, 'garden-bulbs');
    if (!stalks || !bulbs) return;
    for (let index = 0; index < stalks.count; index++) {
      // Stalk 3 takes bulbs 6 and 7. The loop counts stalks alone, so the batch must hold two
      // bulbs for each, in that order.
      const pieces = [{ mesh: stalks, index }, ...[0, 1].map((bulb) => ({ mesh: bulbs, index: 2 * index + bulb }))];
      this.addInstances(`physical-garden-${location.id}-${index}`, 'garden-receptor', pieces, 70, location.id);
    }
  }
}
