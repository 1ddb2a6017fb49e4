/*
 * Draws soft dark patches on the ground beneath registered objects. Once `add` has registered an
 * object, each `update` drops the patches of dead objects and, when visible, moves the others
 * under their objects, tilts them to the slope and fades them with height. Geometry and texture
 * are shared, but each patch owns its material because opacity differs.
 */
import {
  CanvasTexture,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  PlaneGeometry,
  type Texture,
  type Vector3,
} from 'three';
import { UP } from '../../../../math/axes';
import type { MakeCanvas } from '../../../../models/tanks/pattern-canvas';
import type { HeightAt } from '../../../contracts/ground-queries';

interface BlobShadow {
  object: Object3D;
  mesh: Mesh<PlaneGeometry, MeshBasicMaterial>;
  /** Of the object's centre over the ground it stands on, m. */
  offset: number;
  alive(): boolean;
}

const LIFT = 0.055; // m
const SIZE = 64; // pixels

/**
 * Turned to face +y, so that scaling x and z sets width and depth.
 */
const plane = new PlaneGeometry().rotateX(-Math.PI / 2);

/** Soft round shadows for what the sun's own shadows don't reach. */
export class BlobShadows {
  private readonly shadows: BlobShadow[] = [];
  private readonly texture: Texture | undefined;

  constructor(
    private readonly scene: Object3D,
    private readonly height: HeightAt,
    private readonly normal: (x: number, z: number) => Vector3,
    makeCanvas: MakeCanvas,
  ) {
    this.texture = drawSpot(makeCanvas(SIZE, SIZE));
  }

  add(object: Object3D, width: number, depth: number, offset: number, alive = (): boolean => true): void {
    const material = new MeshBasicMaterial({
      map: this.texture ?? null,
      color: 0x283433,
      transparent: true,
      opacity: 0.3,
      depthWrite: false,
    });
    const mesh = new Mesh(plane, material);
    mesh.scale.set(width, 1, depth);
    mesh.renderOrder = 1;
    // Stays hidden until `update` has laid it; otherwise it would show at the parent's origin.
    mesh.visible = false;
    this.scene.add(mesh);
    this.shadows.push({ object, mesh, offset, alive });
  }

  /** Hidden shadows are still let go when their objects are gone. */
  update(visible: boolean): void {
    // Runs backwards so that a splice doesn't make the loop skip an entry.
    for (let index = this.shadows.length - 1; index >= 0; index--) {
      const shadow = this.shadows[index]!;
      const { mesh } = shadow;
      if (!shadow.alive()) {
        this.scene.remove(mesh);
        // Only the material goes; other shadows still use the plane and texture.
        mesh.material.dispose();
        this.shadows.splice(index, 1);
        continue;
      }
      mesh.visible = visible;
      if (visible) this.lay(shadow);
    }
  }

  /**
   * Reads the object's local position, so its parent must share the scene's frame. The object's
   * own turning is ignored.
   */
  private lay({ object: { position }, mesh, offset }: BlobShadow): void {
    const ground = this.height(position.x, position.z);
    mesh.position.set(position.x, ground + LIFT, position.z);
    mesh.quaternion.setFromUnitVectors(UP, this.normal(position.x, position.z));
    // With offset 1, ground 3 and y 6 the gap is 2 m: 0.32 / 1.9, about 0.17. A sunken object
    // counts as gap 0.
    mesh.material.opacity = 0.32 / (1 + 0.45 * Math.max(0, position.y - offset - ground));
  }
}

function drawSpot(canvas: HTMLCanvasElement | undefined): Texture | undefined {
  const brush = canvas?.getContext('2d');
  if (!canvas || !brush) return undefined;
  const middle = SIZE / 2;
  // Fades out at radius 31, just inside the 32-pixel half width, so no square edge shows.
  const fade = brush.createRadialGradient(middle, middle, 4, middle, middle, 31);
  fade.addColorStop(0, 'rgba(0,0,0,0.8)');
  fade.addColorStop(0.5, 'rgba(0,0,0,0.4)');
  fade.addColorStop(1, 'rgba(0,0,0,0)');
  brush.fillStyle = fade;
  brush.fillRect(0, 0, SIZE, SIZE);
  return new CanvasTexture(canvas);
}
