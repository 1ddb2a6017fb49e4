import { IcosahedronGeometry, Mesh, MeshBasicMaterial, type Object3D } from 'three';
import type { Point3 } from '../../math/vectors';

export interface FlashLook {
  /** Further ones are left out. */
  most: number;
  seconds: number;
  colour: number;
  /** At its start. */
  opacity: number;
  /** Its radius at the start in m: for each unit of size, and at least. */
  radiusPerSize: number;
  leastRadius: number;
}

interface Flash {
  readonly m: Mesh<IcosahedronGeometry, MeshBasicMaterial>;
  /** Age in s. */
  time: number;
  radius: number;
}

/** Radii and opacity per second. */
const GROWTH = 5;
const FADING = 1.8;

/** Short flashes that grow and fade. Their meshes are used again, so that a fight makes no materials. */
export class Flashes {
  readonly list: Flash[] = [];
  private readonly spare: Flash[] = [];
  private readonly geometry = new IcosahedronGeometry(1, 1);

  constructor(
    scene: Object3D,
    private readonly look: FlashLook,
  ) {
    for (let count = 0; count < look.most; count++) {
      const material = new MeshBasicMaterial({ color: look.colour, transparent: true, depthWrite: false });
      const m = new Mesh(this.geometry, material);
      m.visible = false;
      scene.add(m);
      this.spare.push({ m, time: 0, radius: 1 });
    }
  }

  readonly burst = (point: Point3, size: number): void => {
    const flash = this.spare.pop();
    if (!flash) return;
    flash.time = 0;
    flash.radius = Math.max(this.look.leastRadius, this.look.radiusPerSize * size);
    flash.m.position.copy(point);
    this.pose(flash);
    this.list.push(flash);
  };

  update(dt: number): void {
    const { list } = this;
    for (let index = list.length - 1; index >= 0; index--) {
      const flash = list[index]!;
      flash.time += dt;
      this.pose(flash);
      if (flash.m.visible) continue;
      list.splice(index, 1);
      this.spare.push(flash);
    }
  }

  private pose({ m, time, radius }: Flash): void {
    m.visible = time <= this.look.seconds;
    m.scale.setScalar(radius * (1 + GROWTH * time));
    m.material.opacity = Math.max(0, this.look.opacity - FADING * time);
  }
}
