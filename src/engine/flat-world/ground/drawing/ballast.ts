import { BufferAttribute, type Material, type Mesh } from 'three';
import { editShaders } from '../../../../models/kit/patch-shader';
import { cragTexture } from './land-patterns';
import type { MapSpace } from './map-space';

/** One slab of a railway's bed within a merged mesh of boxes. */
export interface BedSlab {
  readonly firstVertex: number;
  /** Its middle. */
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

const BOX_VERTICES = 36;

/** `vBed`: metres across and along the slab, and 1 on a slab at all. Three sleepers lie on each. */
const PAINT = /* glsl */ `
vec4 stone = texture2D( bedStones, ( vBedPlace.xz + vBedPlace.y ) / 2.3 );
vec2 inSleeper = vec2( 2.55 - abs( vBed.x ), 0.21 - 1.0667 * abs( fract( vBed.y / 1.0667 + 0.5 ) - 0.5 ) );
float bedBlur = max( fwidth( vBed.y ), 0.01 );
float toEdge = min( inSleeper.x, inSleeper.y );
// Where sleepers are thinner than a pixel, they melt into one tone.
float sleeper = mix( smoothstep( - bedBlur, bedBlur, toEdge ), 0.4 * step( 0.0, inSleeper.x ), smoothstep( 0.15, 0.5, bedBlur ) );
vec3 gravel = vec3( 1.3, 1.36, 1.36 ) * ( 0.7 + 0.8 * stone.b ) * ( 0.6 + 0.5 * smoothstep( 0.0, 0.4, stone.a ) );
gravel *= 1.0 - 0.4 * smoothstep( -0.14, 0.0, toEdge ) * ( 1.0 - smoothstep( 0.1, 0.3, bedBlur ) );
diffuseColor.rgb *= mix( vec3( 1.0 ), mix( gravel, vec3( 0.74, 0.58, 0.44 ) + 0.1 * stone.b, sleeper ), vBed.z );
`;

/** Paints gravel and sleepers on the slabs of a mesh that has a material of its own. */
export function paintBallast({ geometry, material }: Mesh, slabs: readonly BedSlab[]): void {
  const positions = geometry.getAttribute('position');
  const places = new BufferAttribute(new Float32Array(positions.count * 3), 3);
  for (const { firstVertex, x, z, yaw } of slabs) {
    const [cos, sin] = [Math.cos(yaw), Math.sin(yaw)];
    for (let vertex = firstVertex; vertex < firstVertex + BOX_VERTICES; vertex++) {
      const east = positions.getX(vertex) - x;
      const south = positions.getZ(vertex) - z;
      places.setXYZ(vertex, east * cos - south * sin, east * sin + south * cos, 1);
    }
  }
  geometry.setAttribute('bed', places);
  patchBallast(material as Material, 'ballast', 'attribute vec3 bed;', 'vBed = bed;\nvBedPlace = position;');
}

const INSTANCED_SLAB = /* glsl */ `
vBed = vec3( position.x * length( instanceMatrix[ 0 ].xyz ), position.z * length( instanceMatrix[ 2 ].xyz ), 1.0 );
vec2 slabEnd = position.z < 0.0 ? slabEnds.xy : slabEnds.zw;
transformed.z += position.x < 0.0 ? slabEnd.x : slabEnd.y;
vBedPlace = mapPlace( ( modelMatrix * instanceMatrix * vec4( transformed, 1.0 ) ).xyz );
`;

/**
 * The same for the material of an instanced unit box, each instance of which is a slab along its z. The instances'
 * `slabEnds` move its corners along it: both at its rear, then both at its front, −x first.
 */
export function paintInstancedBallast(material: Material, space: MapSpace): void {
  patchBallast(material, `instanced-ballast-${space.key}`, `attribute vec4 slabEnds;\n${space.glsl}`, INSTANCED_SLAB);
}

function patchBallast(own: Material, key: string, declarations: string, placing: string): void {
  const varyings = 'varying vec3 vBed;\nvarying vec3 vBedPlace;';
  editShaders(own, key, {
    uniforms: () => ({ bedStones: { value: cragTexture() } }),
    vertex: [
      { after: '#include <common>', put: `${declarations}\n${varyings}` },
      { after: '#include <begin_vertex>', put: placing },
    ],
    fragment: [
      { after: '#include <common>', put: `uniform sampler2D bedStones;\n${varyings}` },
      { after: '#include <color_fragment>', put: PAINT },
    ],
  });
}
