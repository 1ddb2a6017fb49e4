import {
  AdditiveBlending,
  BufferGeometry,
  Float32BufferAttribute,
  MeshBasicMaterial,
  MeshLambertMaterial,
  SpriteMaterial,
  Vector3,
} from 'three';
import type { Triple } from '../../../math/vectors';
import { glowTexture } from '../view/glow-texture';

export type CrystalStyle = 'ruby' | 'stone';

export const PRISM_SIDES = 6;
/** At its root a prism has this share of its colour, so that it grows out of the dark rock. */
const ROOT_SHADE = 0.14;
/** Matte and dim like the roof; paler stalactites would seem to float in front of it. */
const ROOF_SHADE = 0xb4c4d8;
const ROOF_GLOW = 0x16303f;

/** A corner of the unit prism, whose tip points down. */
export function prismCorner(side: number, radius = 0.5, y = 0.5): Vector3 {
  return new Vector3().setFromCylindricalCoords(radius, (2 * Math.PI * side) / PRISM_SIDES, y);
}

/** One colour a side: the facets show whatever the light does. */
function crystalPrismGeometry(sideColours: readonly Readonly<Triple>[]): BufferGeometry {
  const [top, tip] = [new Vector3(0, 0.5, 0), new Vector3(0, -0.5, 0)];
  const corners = sideColours.flatMap((_, side) => {
    const [a, b] = [prismCorner(side), prismCorner(side + 1)];
    const [c, d] = [prismCorner(side, 0.43, -0.08), prismCorner(side + 1, 0.43, -0.08)];
    return [a, c, b, b, c, d, c, tip, d, top, a, b];
  });
  const colours = corners.flatMap(({ y }, corner) => {
    const shade = y > 0 ? ROOT_SHADE : y > tip.y ? 0.6 : 1.25;
    return sideColours[Math.floor((corner * PRISM_SIDES) / corners.length)]!.map((channel) => channel * shade);
  });
  const geometry = new BufferGeometry().setFromPoints(corners);
  geometry.setAttribute('color', new Float32BufferAttribute(colours, 3)).computeVertexNormals();
  return geometry;
}

export const CRYSTAL_STYLES = {
  ruby: {
    name: 'РУБИНОВЫЙ СВОД',
    hp: 34,
    geometry: crystalPrismGeometry([
      [0.56, 0.025, 0.065],
      [1, 0.13, 0.22],
      [0.84, 0.055, 0.12],
      [0.48, 0.018, 0.07],
      [1, 0.24, 0.31],
      [0.71, 0.04, 0.1],
    ]),
    material: new MeshBasicMaterial({ vertexColors: true }),
  },
  stone: {
    name: 'СТАЛАКТИТ',
    hp: 45,
    geometry: crystalPrismGeometry([
      [0.28, 0.34, 0.35],
      [0.39, 0.45, 0.44],
      [0.32, 0.39, 0.4],
      [0.24, 0.3, 0.32],
      [0.43, 0.47, 0.43],
      [0.31, 0.35, 0.33],
    ]),
    material: new MeshLambertMaterial({
      vertexColors: true,
      flatShading: true,
      color: ROOF_SHADE,
      emissive: ROOF_GLOW,
    }),
  },
} as const;

export const RUBY_GLOW = new SpriteMaterial({
  map: glowTexture(),
  color: 0xff2449,
  opacity: 0.28,
  blending: AdditiveBlending,
  depthWrite: false,
});
