import { Color, Group, InstancedMesh, type Object3D, Vector3 } from 'three';
import { smoothBetween } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { meshesUnder } from '../../../../models/kit/meshes-under';
import { addMesh, CELL_PALETTE } from '../../../cell-creatures';
import {
  type DistrictId,
  hasLake,
  type PlanetLocation,
  type PlanetLocations,
  type PlanetTerrain,
} from '../../../planet-trajectory';
import { DistrictGround } from './district-ground';
import { addArchive } from './dna-archive';
import { addLake } from './lake';
import { LAYER_ORDER, washMaterial } from './land-materials';
import { addShoreBulbs } from './shore-vesicles';

interface LandscapeOptions {
  scene: Object3D;
  layout: PlanetLocations;
  terrain?: PlanetTerrain;
  quality?: number;
  seed?: number;
  /** Build this district alone. */
  only?: DistrictId;
  /** The ground carries the districts' colours itself, so the washes are not drawn. */
  embeddedGroundTint?: boolean;
}

/** Cosine of the angle from the focus beyond which a district is not drawn. */
const FAR_SIDE = -0.18;

/** What the districts have on their ground: washes of colour, lakes and archives. It has no bodies. */
export class CellPlanetLandscape {
  readonly root = new Group();
  readonly districts: { readonly location: PlanetLocation; readonly group: Group }[] = [];
  readonly lakes: ReturnType<typeof addLake>[] = [];
  private readonly ground: DistrictGround;
  private readonly clock = { value: 0 };
  /** A unit direction. */
  private focus: Vector3 | null = null;
  private overview = false;

  constructor(private readonly options: LandscapeOptions) {
    const { scene, layout, terrain, quality = 1, only } = options;
    if (!scene || !layout) throw new Error('Landscape requires scene and locations layout');
    this.ground = new DistrictGround(layout, terrain, quality);
    this.root.name = 'cell-planet-districts';
    scene.add(this.root);
    for (const location of layout.locations) if (!only || location.id === only) this.addDistrict(location);
  }

  update(time: number, focus?: Readonly<Point3> | null, options?: { overview?: boolean }): void {
    this.clock.value = time;
    if (focus) this.focus = (this.focus ?? new Vector3()).copy(focus).normalize();
    this.setOverview(options?.overview ?? this.overview);
  }

  /** From far away every district is shown. */
  setOverview(overview = true): this {
    const { focus } = this;
    this.overview = overview;
    for (const { location, group } of this.districts) {
      group.visible = overview || !focus || location.normal.dot(focus) > FAR_SIDE;
    }
    return this;
  }

  state() {
    const meshes = meshesUnder(this.root);
    let instances = 0;
    let triangles = 0;
    for (const mesh of meshes) {
      const count = mesh instanceof InstancedMesh ? mesh.count : 1;
      instances += count;
      triangles += (count * (mesh.geometry.index ?? mesh.geometry.getAttribute('position')).count) / 3;
    }
    return {
      districts: this.districts.map(({ location: { id, name, kind, normal, position, radius }, group }) => ({
        id,
        name,
        kind,
        normal: toTriple(normal),
        position: toTriple(position),
        radius,
        visible: group.visible,
      })),
      lakes: this.lakes.map(({ id, normal, position, waterOffset, wetOffset }) => ({
        id,
        normal: toTriple(normal),
        position: toTriple(position),
        waterOffset,
        wetOffset,
      })),
      physicsBodies: 0,
      meshes: meshes.length,
      instances,
      triangles,
      time: this.clock.value,
      overview: this.overview,
    };
  }

  /** Everything under the root is its own. */
  dispose(): void {
    const owned = meshesUnder(this.root).flatMap(({ geometry, material }) => [geometry, material].flat());
    for (const thing of new Set(owned)) thing.dispose();
    this.root.removeFromParent();
  }

  private addDistrict(location: PlanetLocation): void {
    const { ground } = this;
    const { seed = ground.layout.seed } = this.options;
    const group = new Group();
    group.name = `district-${location.id}`;
    group.userData = { locationId: location.id, kind: location.kind, visualOnly: true };
    this.root.add(group);
    this.districts.push({ location, group });
    this.addWash(group, location);
    if (hasLake(location)) {
      this.lakes.push(addLake(group, location, ground, this.clock));
      addShoreBulbs(group, location, ground, seed);
    }
    if (location.kind === 'dna') addArchive(group, location, ground);
  }

  private addWash(group: Group, location: PlanetLocation): void {
    const { radius, shapePhase, color, kind } = location;
    const patch = this.ground.polarPatch(location, {
      outer: (angle) => radius * (1 + 0.045 * Math.sin(4 * angle + shapePhase)),
      offset: 0.025,
      color: (share) => new Color(color).lerp(new Color(CELL_PALETTE.membrane), smoothBetween(0.55, 1, share)),
    });
    const wash = addMesh(group, patch, washMaterial(radius, kind === 'infected' ? 0.54 : 0.43));
    wash.renderOrder = LAYER_ORDER.wash;
    wash.visible = !this.options.embeddedGroundTint;
    wash.userData.visualOnly = true;
  }
}
