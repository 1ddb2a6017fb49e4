import { BoxGeometry, BufferGeometry, Color, Float32BufferAttribute, Mesh, MeshStandardMaterial } from 'three';

/** Position, size, yaw and colour of one box, as the world capture keeps it. */
type BoxRow = [x: number, y: number, z: number, sx: number, sy: number, sz: number, yaw: number, colour: number];

/** Only what a "builder" made, the fences of the villages, may be shot to pieces when it is built again. */
type DecorRole = 'builder' | 'footing' | 'apron';

/** Where merged meshes are kept for the world capture while it is on. */
export interface DecorRecording {
  recording: boolean;
  readonly decor: Mesh[];
}

const unitBox = new BoxGeometry().toNonIndexed().getAttribute('position');
const tint = new Color();

/** Merges many coloured boxes into one mesh: rails, sleepers, fences. */
export class BoxBatch {
  readonly originalBoxes: BoxRow[] = [];
  /** Places in `originalBoxes`. */
  private readonly solidBoxes: number[] = [];
  private readonly positions: number[] = [];
  private readonly colours: number[] = [];

  constructor(
    private readonly capture?: DecorRecording,
    private readonly role: DecorRole = 'builder',
  ) {}

  /** Of all boxes so far. */
  get vertices(): number {
    return this.positions.length / 3;
  }

  /**
   * A yaw of 0 leaves the box's length along +z; the box turns about its middle. `rise` slants it: so much higher is its
   * far end than its near one, m. The capture keeps level boxes.
   */
  box(
    x: number,
    y: number,
    z: number,
    sx: number,
    sy: number,
    sz: number,
    yaw: number,
    colour: number,
    rise = 0,
  ): void {
    const cos = Math.cos(yaw);
    const sin = Math.sin(yaw);
    tint.set(colour);
    for (let corner = 0; corner < unitBox.count; corner++) {
      const across = unitBox.getX(corner) * sx;
      const along = unitBox.getZ(corner) * sz;
      this.positions.push(
        x + across * cos + along * sin,
        y + unitBox.getY(corner) * sy + unitBox.getZ(corner) * rise,
        z - across * sin + along * cos,
      );
      this.colours.push(tint.r, tint.g, tint.b);
    }
    if (this.capture?.recording) this.originalBoxes.push([x, y, z, sx, sy, sz, yaw, colour]);
  }

  /** A box for which the caller makes a collider: the capture tells whoever builds it again to do the same. */
  solidBox(...box: BoxRow): void {
    if (this.capture?.recording) this.solidBoxes.push(this.originalBoxes.length);
    this.box(...box);
  }

  mesh(): Mesh {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', new Float32BufferAttribute(this.positions, 3));
    geometry.setAttribute('color', new Float32BufferAttribute(this.colours, 3));
    geometry.computeVertexNormals();
    const mesh = new Mesh(
      geometry,
      new MeshStandardMaterial({ vertexColors: true, flatShading: true, roughness: 0.86 }),
    );
    mesh.castShadow = true;
    mesh.receiveShadow = true;
    if (this.capture?.recording) {
      const { originalBoxes, solidBoxes, role } = this;
      Object.assign(mesh.userData, { originalBoxes, solidBoxes, originalRole: role });
      this.capture.decor.push(mesh);
    }
    return mesh;
  }
}
