import { Matrix4, type Object3D, type PerspectiveCamera, type Scene, type Texture, Vector3 } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import {
  BuiltGround,
  Fields,
  type GroundLook,
  LandFlora,
  LandMap,
  Meadow,
  nearLayer,
  ShadeMap,
  WaterLook,
} from '../../../engine/library';
import { UP } from '../../../math/axes';
import type { GlobeSurface } from '../ground/globe-surface';
import type { TerrainEdit } from '../ground/terrain-edits';
import { GlobeLand } from './globe-land';
import { GlobeSpace } from './globe-space';

/** Of the rails' gravel, m. */
const RAIL_BED = 6.8;
/** From the hull's middle to that of a track, m. */
const TRACK_ASIDE = 1.5;
/** The grass under the tracks is pressed again after so many metres, by a hull no higher over the ground than this. */
const PRESS = { every: 0.4, height: 1 };
/** From higher over the ground than this no grass is seen, and none is grown, m. */
const GRASS_SEEN_FROM = 50;
const UNDERGROWTH_SEEN_FROM = 260;
/** With a horizon so near, the undergrowth is most of what a player sees: how far, by quality level; m. */
const UNDERGROWTH_REACH = [56, 86, 110] as const;

const place = new Vector3();
const track = new Vector3();

/** What the flat map's shaders read, kept for the globe in map coordinates: land pictures, shade, the sea's bed, grass. */
export class LandLook implements GroundLook {
  readonly space: GlobeSpace;
  readonly grid: GlobeLand;
  readonly land: LandMap;
  readonly shade: ShadeMap;
  readonly water: WaterLook;
  readonly tankFrame = new Matrix4();
  /** Where no grass grows. */
  readonly built: BuiltGround;
  readonly meadow: Meadow;
  readonly fields: Fields;
  readonly flora: LandFlora;
  private readonly tankOnMap = { matrixWorld: new Matrix4() };
  private readonly pressedAt = new Vector3();

  constructor(
    scene: Scene,
    surface: GlobeSurface,
    readonly grain: Texture,
    private readonly quality: { readonly level: QualityLevel },
  ) {
    const { puddles, rail } = surface.originalWorld;
    const grid = new GlobeLand(surface);
    this.space = new GlobeSpace(surface.chart);
    this.grid = grid;
    this.land = new LandMap(grid);
    this.land.takeAll();
    this.shade = new ShadeMap(grid, UP);
    this.water = new WaterLook(grid, quality);
    this.water.mirror(this.land);
    this.built = new BuiltGround(grid.half, grid.halfZ, (x, z) => grid.terrainHeight(x, z));
    rail?.points.forEach((from, index, points) => {
      const to = points[(index + 1) % points.length]!;
      const frame = new Matrix4().makeRotationY(Math.atan2(to.x - from.x, to.z - from.z));
      frame.setPosition((from.x + to.x) / 2, 0, (from.z + to.z) / 2);
      this.built.cover(frame, RAIL_BED, Math.hypot(to.x - from.x, to.z - from.z));
    });
    const isCovered = (x: number, z: number): boolean =>
      this.built.isBuilt(x, z) ||
      puddles.some((pool) => Math.hypot((x - pool.x) / pool.rx, (z - pool.z) / pool.rz) < 1.05);
    const { seed } = surface;
    const { space, land, water } = this;
    const fields = new Fields(seed);
    this.fields = fields;
    this.flora = new LandFlora({
      seed,
      space,
      grid,
      land,
      fields,
      layers: [nearLayer(UNDERGROWTH_REACH, 1)],
      time: water.time,
      isCovered,
    });
    scene.add(this.flora.root);
    const isGrassless = (x: number, z: number): boolean => isCovered(x, z) || fields.isSown(x, z);
    this.meadow = new Meadow(scene, seed, grid, isGrassless, this.tankFrame, this.space);
    this.meadow.mesh.userData.projectilePassThrough = true;
  }

  terrainChanged(edit: TerrainEdit): void {
    const range = this.grid.take(edit);
    if (!range) return;
    this.land.changed(...range);
    this.water.bed.changed(...range);
    this.meadow.changed(...range);
    this.flora.changed(...range);
  }

  /** Once all buildings are known to `built`. */
  sowFields(houses: readonly Vector3[]): void {
    this.flora.sowFields(
      houses.map((house) => this.space.placeOf(house, new Vector3())),
      (x, z) => !this.built.isBuilt(x, z),
    );
  }

  /** Round what an eye looks at, unless it is too far off to see any. */
  growUndergrowth(scene: Scene, camera: PerspectiveCamera, middle: Vector3): void {
    const { flora } = this;
    const { x, y, z } = this.space.placeOf(middle, place);
    const ground = this.grid.terrainHeight(x, z);
    flora.root.visible = camera.position.distanceTo(middle) + Math.abs(y - ground) < UNDERGROWTH_SEEN_FROM;
    if (flora.root.visible) flora.show(scene, this.space.pointAt(x, z, ground, place), this.quality.level, camera);
  }

  /** Grows the grass round a camera; false where it is too high to see any. */
  growMeadow(camera: PerspectiveCamera): boolean {
    const { x, y, z } = this.space.placeOf(camera.position, place);
    const isSeen = y - this.grid.terrainHeight(x, z) < GRASS_SEEN_FROM;
    if (isSeen) this.meadow.update(place, this.quality.level, camera);
    return isSeen;
  }

  /** `seconds` of any steady clock move wind and waves; the tank shades the ground and presses the grass. */
  animate(seconds: number, tank: Object3D): void {
    const { matrixWorld } = this.tankOnMap;
    this.water.time.value = seconds;
    tank.updateWorldMatrix(true, false);
    this.space.frameOnMap(tank.matrixWorld, matrixWorld);
    this.meadow.sway(seconds, this.tankOnMap);
    place.setFromMatrixPosition(matrixWorld);
    if (place.distanceTo(this.pressedAt) < PRESS.every) return;
    this.pressedAt.copy(place);
    // Far out at sea, by the planet's other pole, the map has neither ground nor grass.
    if (Math.abs(place.x) > this.grid.half || Math.abs(place.z) > this.grid.halfZ) return;
    if (place.y - this.grid.terrainHeight(place.x, place.z) > PRESS.height) return;
    for (let side = -1; side <= 1; side += 2) {
      track.set(side * TRACK_ASIDE, 0, 0).applyMatrix4(matrixWorld);
      this.meadow.press(track.x, track.z);
      this.flora.press(track.x, track.z);
    }
  }

  dispose(): void {
    const { land, shade, meadow } = this;
    for (const owned of [land.paint, land.cover, land.form, shade.texture, this.water]) owned.dispose();
    this.fields.texture.dispose();
    this.flora.dispose();
    meadow.mesh.geometry.dispose();
    meadow.mesh.material.dispose();
  }
}
