import { CylinderGeometry, Group, Mesh, type Object3D, SphereGeometry, type Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { UP } from '../../../../math/axes';
import { addMesh, createDnaHelix, type DnaHelix, listOf, type MeshOf, TissueMaterial } from '../../../cell-creatures';
import { WHOLE_DNA } from '../../../cell-encounters';
import { draped, PoreLooks, rimOf } from '../../surface/encounters/hub-look';
import { PatternedTissue } from '../patterned-tissue';

/** Of a ring's tube, as a share of its radius. */
const RING_TUBE = 0.07;
const CORE = { resting: 0x799c8b, active: 0xd9b577, charged: 0x95d99a };
const CLOT = { size: 3.2, glow: 0.55 };

/** Swollen lobes with dark creases between them, the same from every side. */
const CLOT_PATTERN = {
  name: 'infection-clot',
  paint: /* glsl */ `
    vec3 share = pow(abs(normalize(vLocal)), vec3(8.0));
    vec3 at = 0.8 * vLocal;
    float lobe = dot(share, vec3(cellWalls(at.yz), cellWalls(at.zx), cellWalls(at.xy))) / dot(share, vec3(1.0));
    diffuseColor.rgb *= mix(vec3(0.42, 0.2, 0.3), vec3(1.25, 1.12, 1.1), smoothstep(0.0, 0.45, lobe));`,
};

/** What the sites' models share. */
export class FrontierKit {
  readonly root = new Group();
  readonly sphere = new SphereGeometry(1, 18, 12);
  readonly stem = new CylinderGeometry(0.45, 0.9, 2.4, 8);
  readonly clotRim = new TissueMaterial({ color: 0xc18a84, roughness: 0.5 });
  readonly marker = new TissueMaterial({ color: 0xb5cc9d, roughness: 0.5 });
  readonly pores: PoreLooks;

  constructor(
    scene: Object3D,
    private readonly ground: SphericalSurface,
  ) {
    this.root.name = 'cell-planet-activities';
    this.pores = new PoreLooks(this.root, ground, this.marker);
    scene.add(this.root);
  }

  /** A group that stands on the slope. */
  stand(name: string, position: Vector3): Group {
    const group = new Group();
    group.name = name;
    group.position.copy(position);
    group.quaternion.setFromUnitVectors(UP, this.ground.normalAt(position));
    this.root.add(group);
    return group;
  }

  ring(group: Group, radius: number, material: TissueMaterial): Mesh {
    const flat = rimOf(radius, RING_TUBE * radius, 6, 32).translate(0, 0.08, 0);
    return addMesh(group, draped(flat, group, this.ground), material);
  }

  dispose(): void {
    this.root.removeFromParent().traverse((node) => {
      if (node instanceof Mesh) for (const owned of [node.geometry, node.material]) owned.dispose();
    });
  }
}

interface ReceptorMood {
  readonly index: number;
  readonly active: boolean;
  readonly cleared: boolean;
  readonly reserve: number;
  readonly dna: number;
}

/** A bud on a stem. Its colour tells how the site stands, and its petals count the ATP that is left. */
export class ReceptorLook {
  readonly group: Group;
  readonly ring: Mesh;
  readonly petals: Mesh[];
  private readonly core: MeshOf<TissueMaterial>;
  private readonly helix: DnaHelix | null = null;
  private shownDna = WHOLE_DNA;

  constructor(kit: FrontierKit, name: string, position: Vector3, keepsDna: boolean) {
    const group = kit.stand(name, position);
    const material = new TissueMaterial({
      color: CORE.resting,
      emissive: 0x284e3c,
      emissiveIntensity: 0.3,
      roughness: 0.35,
    });
    const stem = addMesh(group, kit.stem, kit.marker, [0, 1.2, 0]);
    this.group = group;
    this.core = addMesh(group, kit.sphere, material, [0, 4, 0], [1.7, 2.5, 1.7]);
    this.ring = kit.ring(group, 4.2, kit.marker);
    this.petals = listOf(3, (petal) => {
      const angle = (2 * Math.PI * petal) / 3;
      return addMesh(group, kit.sphere, material, [2.5 * Math.cos(angle), 3.8, 2.5 * Math.sin(angle)], [0.6, 1.4, 0.6]);
    });
    if (keepsDna) {
      this.helix = createDnaHelix(group, { length: 7, radius: 1.1, strandRadius: 0.18, rungRadius: 0.12 });
      this.helix.group.position.y = 6.5;
    }
    for (const mesh of [stem, this.core, ...(this.helix?.parts ?? [])]) mesh.castShadow = true;
    group.updateWorldMatrix(true, true);
  }

  show({ index, active, cleared, reserve, dna }: ReceptorMood, time: number): void {
    const { core, petals, helix } = this;
    const isCharged = cleared && reserve > 0;
    core.material.color.setHex(isCharged ? CORE.charged : active ? CORE.active : CORE.resting);
    core.material.emissiveIntensity = isCharged ? 0.7 : 0.3;
    core.scale.y = 2.5 + 0.08 * Math.sin(1.2 * time + index);
    for (let petal = 0; petal < petals.length; petal++) petals[petal]!.visible = reserve === 0 || petal < reserve;
    if (!helix || dna === this.shownDna) return;
    this.shownDna = dna;
    helix.pose(1 - dna / WHOLE_DNA);
    helix.group.visible = dna > 0;
    helix.group.updateWorldMatrix(false, true);
  }
}

/** A pink ball that throbs over its ring. */
export class ClotLook {
  readonly root: Group;
  readonly body: MeshOf<PatternedTissue>;

  constructor(kit: FrontierKit, name: string, position: Vector3) {
    const flesh = { color: 0xba686e, emissive: 0x712d3b, emissiveIntensity: CLOT.glow, roughness: 0.32 };
    this.root = kit.stand(name, position);
    // In metres, as its fragments will be: they keep the size of its lobes.
    const ball = kit.sphere.clone().scale(CLOT.size, CLOT.size, CLOT.size);
    this.body = addMesh(this.root, ball, new PatternedTissue(CLOT_PATTERN, flesh), [0, 4, 0]);
    this.body.castShadow = true;
    kit.ring(this.root, 3.5, kit.clotRim);
    this.root.updateWorldMatrix(true, true);
  }

  show(beat: number, flash: number): void {
    const { body } = this;
    body.scale.setScalar(1 + 0.025 * Math.sin(beat));
    body.material.emissiveIntensity = CLOT.glow + flash;
    body.updateWorldMatrix(false, false);
  }
}
