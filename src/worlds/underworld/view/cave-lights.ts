import {
  AmbientLight,
  Color,
  DirectionalLight,
  Fog,
  HemisphereLight,
  PointLight,
  type Scene,
  SpotLight,
  Vector3,
} from 'three';
import type { QualityLevel } from '../../../catalogues/ids';
import type { PlayerRecord } from '../../../engine/contracts/player-record';
import { type MatteLight, setMatteLight } from '../../../engine/library';
import { aimDirection } from '../../../math/ballistics';
import { leastOf } from '../../../math/lists';
import type { Point3 } from '../../../math/vectors';
import type { CaveLamp } from '../industry/mine-site';

const AIR = 0x14222a;
const FOG = { near: 170, far: 780 }; // m
/** Stands in for the environment map, which matte surfaces don't take: without it rock and floor would be black. */
const GLOOM: MatteLight = {
  sky: [0.62, 0.8, 1.0],
  sun: [1.25, 1.25, 1.25],
  haze: { colour: [0.02, 0.042, 0.06], strength: 0.5, start: 40, depth: 420 },
};
const SEARCHLIGHT = { intensity: 2400, height: 3, reach: 60 }; // cd, m, m
const GALLERY = { intensity: 1500, reach: 90, colour: 0xa6d9e8 }; // cd, m
/** Of a blast for each metre of its radius, cd; and how fast it dies, 1/s. */
const FLASH = { intensity: 260, fading: 7 };

const ahead = new Vector3();

/** The cavern's air and lights. Their number never changes: each change would compile every shader anew. */
export class CaveLights {
  readonly key = new DirectionalLight(0xb3deee, 1.35);
  readonly searchlight = new SpotLight(0xffe0ad, SEARCHLIGHT.intensity, 90, 0.64, 0.7, 2);
  readonly galleryLight = new PointLight(GALLERY.colour, 0, 95, 2);
  private readonly flashLight = new PointLight(0xffb060, 0, 140, 2);

  constructor(scene: Scene) {
    scene.background = new Color(AIR);
    scene.fog = new Fog(AIR, FOG.near, FOG.far);
    setMatteLight(scene, GLOOM);

    const { key } = this;
    key.position.set(0, 80, -108);
    key.shadow.mapSize.set(1024, 1024);
    key.shadow.normalBias = 0.35;
    Object.assign(key.shadow.camera, { left: -125, right: 125, bottom: -125, top: 125, near: 1, far: 230 });
    const shaftLight = new PointLight(0x79cde5, 1800, 140, 2);
    shaftLight.position.set(0, 36, -95);
    const foundryGlow = new PointLight(0xff7838, 4800, 155, 2);
    foundryGlow.position.set(-25, 12, 30);
    scene.add(new HemisphereLight(0x8fbacf, 0x3c2024, 0.62), new AmbientLight(0x96aeb8, 0.48));
    scene.add(key, key.target, this.searchlight, this.searchlight.target);
    scene.add(this.galleryLight, shaftLight, foundryGlow, this.flashLight);
  }

  /** Shadows hardly show in this gloom, and are a quarter of the draw calls: the lowest level goes without. */
  fitQuality(quality: QualityLevel): void {
    this.key.castShadow = quality > 0;
  }

  /** A blast or a muzzle lights its surroundings for a moment; the brighter one wins. */
  flash(point: Point3, radius: number): void {
    const { flashLight } = this;
    if (FLASH.intensity * radius < flashLight.intensity) return;
    flashLight.intensity = FLASH.intensity * radius;
    flashLight.position.copy(point).y += 2 + 0.15 * radius;
  }

  /** One fixed step. */
  update(dt: number): void {
    this.flashLight.intensity *= Math.exp(-FLASH.fading * dt);
  }

  /** For every frame, with the tank where it is drawn. */
  follow({ t, alive, yaw, ty, elev }: PlayerRecord, lamps: readonly CaveLamp[]): void {
    const { searchlight, galleryLight } = this;
    const tank = t.g.position;
    searchlight.intensity = alive ? SEARCHLIGHT.intensity : 0;
    searchlight.position.copy(tank).y += SEARCHLIGHT.height;
    aimDirection(yaw + ty, elev, ahead);
    searchlight.target.position.copy(searchlight.position).addScaledVector(ahead, SEARCHLIGHT.reach);

    const away = ({ position, structure, bulb }: CaveLamp): number =>
      structure.parts.has(bulb) ? tank.distanceTo(position) : Infinity;
    const nearest = leastOf(lamps, away, GALLERY.reach);
    galleryLight.intensity = nearest ? GALLERY.intensity : 0;
    if (!nearest) return;
    galleryLight.position.copy(nearest.position);
    galleryLight.color.set(nearest.color ?? GALLERY.colour);
  }
}
