import { Color, Float32BufferAttribute, LatheGeometry, MeshLambertMaterial, Vector2 } from 'three';
import type { Point3 } from '../../../math/vectors';

/** Radius and place along the axis from tail to nose, as shares of the ship's width and length. */
const PROFILE = [
  [0, -0.5],
  [0.14, -0.46],
  [0.34, -0.32],
  [0.48, -0.1],
  [0.48, 0.15],
  [0.36, 0.34],
  [0.18, 0.46],
  [0, 0.5],
] as const;
const GORES = 12;

const NOSE_CAP = new Color(0xc06149);
const WAIST_BAND = new Color(0xbe9b58);
const FABRIC = new Color(0xd2cbb2);

/** The nose points along +z. */
export const ENVELOPE_GEOMETRY = new LatheGeometry(
  PROFILE.map(([radius, along]) => new Vector2(radius, along)),
  GORES,
)
  .rotateX(Math.PI / 2)
  .toNonIndexed();

export const ENVELOPE_PAINTED_GEOMETRY = ENVELOPE_GEOMETRY.clone();
paintByFace();

export const envelopeMaterial = new MeshLambertMaterial({ vertexColors: true, flatShading: true });

/** Rounds are tested in small steps, so the ellipsoid is a little wider than the fabric. */
export const insideEnvelope = ({ x, y, z }: Point3): boolean => Math.hypot(x, y, z) < 0.53;

function paintByFace(): void {
  const places = ENVELOPE_PAINTED_GEOMETRY.getAttribute('position');
  const colours: number[] = [];
  for (let corner = 0; corner < places.count; corner += 3) {
    const along = (places.getZ(corner) + places.getZ(corner + 1) + places.getZ(corner + 2)) / 3;
    const { r, g, b } = along > 0.32 ? NOSE_CAP : Math.abs(along) < 0.085 ? WAIST_BAND : FABRIC;
    colours.push(r, g, b, r, g, b, r, g, b);
  }
  ENVELOPE_PAINTED_GEOMETRY.setAttribute('color', new Float32BufferAttribute(colours, 3));
}
