import { type BufferGeometry, Group, type Material, type Object3D, type Vector3 } from 'three';
import { createClouds } from './clouds';
import { createDeepSpace } from './deep-space';
import { createNightVeil, NightLamps } from './night';

type Layer = Object3D & { geometry: BufferGeometry; material: Material };

/** What only the atlas shows: the glow of the air, the night side with its lights, and clouds from above. */
export class OrbitLook {
  readonly root = new Group();
  readonly lamps: NightLamps;
  private readonly layers: Layer[] = [];
  private readonly seconds = { value: 0 };

  /** `sun` is a unit vector, read for every frame. */
  constructor(planet: { readonly radius: number; readonly center: Vector3; readonly seed: number }, sun: Vector3) {
    const { radius, center, seed } = planet;
    const toSun = { value: sun };
    this.lamps = new NightLamps(planet, toSun);
    // Before the sea, which lets a little of the glow through at the rim.
    this.add(createDeepSpace(radius, toSun), -4);
    // After the sea, and before fire and smoke: those shine by night too.
    this.add(createNightVeil(radius, toSun), -2);
    this.add(this.lamps.points, -1);
    this.add(createClouds(radius, seed, { toSun, seconds: this.seconds }), 17);
    this.root.name = 'arcade-globe-orbit';
    this.root.position.copy(center);
    this.root.visible = false;
  }

  /** `seconds` of any steady clock move the clouds. */
  update(isShown: boolean, seconds: number): void {
    if (isShown && !this.root.visible) this.lamps.light();
    this.root.visible = isShown;
    this.seconds.value = seconds;
  }

  dispose(): void {
    for (const { geometry, material } of this.layers) {
      geometry.dispose();
      material.dispose();
    }
  }

  private add(layer: Layer, renderOrder: number): void {
    layer.renderOrder = renderOrder;
    layer.frustumCulled = false;
    layer.userData.projectilePassThrough = true;
    this.layers.push(layer);
    this.root.add(layer);
  }
}
