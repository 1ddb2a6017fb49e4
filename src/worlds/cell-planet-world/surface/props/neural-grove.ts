/*
 * Plants up to four procedural neurons round the first district and makes each a destructible
 * prop. The constructor grows a group for each place, sets it upright on the ground and hands it
 * to the interactables under an id, which is kept to look up later whether that neuron is
 * destroyed. All neurons share one set of materials, so a change to the synapse material in the
 * update shows on every bud at once.
 */
import { type BufferGeometry, Group, SphereGeometry, TubeGeometry } from 'three';
import { UP } from '../../../../math/axes';
import { type Triple, toTriple } from '../../../../math/vectors';
import { meshesUnder } from '../../../../models/kit/meshes-under';
import { addMesh, curveThrough, listOf, type NativeColliderPart, TissueMaterial } from '../../../cell-creatures';
import type { BarePlanet } from '../bare-planet';
import type { CellInteractables } from './cell-interactables';

interface GroveWorld extends BarePlanet {
  readonly interactables: CellInteractables;
}

/** m from the middle of the first district. */
const PLACES = [
  [58, 78],
  [-95, 55],
  [92, -70],
  [-110, -85],
] as const;
/**
 * In the neuron's own frame, with y up and the foot at the origin. It starts 0.2 below the ground
 * and ends at 10, the middle of the soma.
 */
const TRUNK: Triple[] = [
  [0, -0.2, 0],
  [0.7, 3, 0],
  [-0.6, 7, 0.2],
  [0, 10, 0],
];
const TUBE = { segments: 6, sides: 6 };
/**
 * A tube repeats the first vertex of each ring to close it, so 6 sides give 7 vertices. Stretch 0
 * takes vertices 0 to 13, and stretch 5 takes 35 to 48, the last of the 49.
 */
const RING_VERTICES = TUBE.sides + 1;
/** One box for each stretch between two rings: round the whole tube, it would be a wall. */
const TUBE_PARTS: readonly NativeColliderPart[] = listOf(TUBE.segments, (ring) => ({
  indices: listOf(2 * RING_VERTICES, (vertex) => ring * RING_VERTICES + vertex),
}));
/** What spreads high over the tank has no box: with so many the trunk would share one, and be a wall of air. */
const OUT_OF_REACH: readonly NativeColliderPart[] = [{ indices: [] }];

/** Four neurons that stand like trees round the place of arrival. */
export class NeuralGrove {
  readonly root = new Group();
  private readonly neurons: { id: string; group: Group }[] = [];
  private readonly sphere = new SphereGeometry(1, 12, 8);
  /**
   * A copy, because the collider parts hang on the geometry: set on the shared sphere, they would
   * also take the boxes from soma and nucleus.
   */
  private readonly bud = Object.assign(this.sphere.clone(), { userData: { nativeColliderParts: OUT_OF_REACH } });
  private readonly materials = {
    fibre: new TissueMaterial({ color: 0x547e75, roughness: 0.4 }),
    soma: new TissueMaterial({ color: 0xad9e83, emissive: 0x3c3620, emissiveIntensity: 0.2, roughness: 0.4 }),
    synapse: new TissueMaterial({ color: 0xd2b58c, emissive: 0xb87e37, roughness: 0.4 }),
    nucleus: new TissueMaterial({ color: 0xb5c4b2, roughness: 0.4 }),
  };

  constructor(private readonly world: GroveWorld) {
    const { scene, locations, terrain, interactables } = world;
    this.root.name = 'cell-planet-neurons';
    scene.add(this.root);
    PLACES.forEach(([u, v], index) => {
      const foot = locations.point(locations.locations[0]!, u, v);
      // A place in liquid stays empty. The others keep their index, so names and twist don't
      // shift.
      if (locations.surface(foot).liquid) return;
      const group = this.grow(index);
      group.position.copy(foot);
      group.quaternion.setFromUnitVectors(UP, terrain.normalAt(foot));
      this.root.add(group);
      const id = `physical-${group.name}`;
      interactables.adoptRoot(group, { id, kind: 'neuron', hp: 95, tilted: true });
      this.neurons.push({ id, group });
    });
    this.update();
  }

  /**
   * Swings between 0.24 and 0.6, about once in 3.9 s. It is worked out from the elapsed time
   * alone, so a skipped call leaves no drift.
   */
  update(): void {
    this.materials.synapse.emissiveIntensity = 0.42 + 0.18 * Math.sin(1.6 * this.world.physics.elapsed);
  }

  state() {
    const { physics, interactables } = this.world;
    const entries = this.neurons.map(({ id, group }) => ({
      id,
      position: toTriple(group.position),
      destroyed: interactables.destroyedIds.has(id),
    }));
    return { time: physics.elapsed, count: entries.length, entries, source: 'neural-grove' };
  }

  dispose(): void {
    this.root.removeFromParent();
    // The detached root still holds its meshes. Shared spheres turn up many times here, and
    // disposing of them again does no harm.
    for (const { geometry } of meshesUnder(this.root)) geometry.dispose();
    for (const material of Object.values(this.materials)) material.dispose();
  }

  private grow(index: number): Group {
    const { sphere, bud } = this;
    const { fibre, soma, synapse, nucleus } = this.materials;
    const group = new Group();
    group.name = `neuron-${index}`;
    addMesh(group, tubeThrough(TRUNK, 0.55, TUBE_PARTS), fibre);
    addMesh(group, sphere, soma, [0, 10, 0], [3.4, 2.3, 3]);
    addMesh(group, sphere, nucleus, [-0.5, 10.4, 2.4], [0.8, 0.65, 0.7]);
    for (let dendrite = 0; dendrite < 4; dendrite++) {
      // A quarter turn apart, and each neuron is turned 0.37 rad further than the one before.
      const angle = (dendrite * Math.PI) / 2 + 0.37 * index;
      const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
      const at = (out: number, height: number): Triple => [out * sin, height, out * cos];
      const fork = at(8, 15);
      const tip = at(13, 12 + 3 * (dendrite % 2));
      // Sideways from the tip, at right angles to the dendrite, and 2 higher. At angle 0 the tip
      // [0, 12, 13] gives [-3, 14, 13].
      const twigTip: Triple = [tip[0] - 3 * cos, tip[1] + 2, tip[2] + 3 * sin];
      addMesh(group, tubeThrough([at(1, 10), at(5, 11), fork, tip], 0.24), fibre);
      addMesh(group, bud, synapse, tip, [0.65, 0.48, 0.65]);
      addMesh(group, tubeThrough([fork, twigTip], 0.13), fibre);
      addMesh(group, bud, synapse, twigTip, [0.32, 0.28, 0.32]);
    }
    for (const mesh of group.children) mesh.castShadow = true;
    return group;
  }
}

/**
 * Only the trunk passes parts of its own. Their indices fit only a tube built with the counts in
 * TUBE.
 */
function tubeThrough(points: readonly Triple[], radius: number, parts = OUT_OF_REACH): BufferGeometry {
  const geometry = new TubeGeometry(curveThrough(points), TUBE.segments, radius, TUBE.sides);
  geometry.userData.nativeColliderParts = parts;
  return geometry;
}
