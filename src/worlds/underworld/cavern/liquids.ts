import { BoxGeometry, Mesh, MeshBasicMaterial, MeshLambertMaterial, PlaneGeometry } from 'three';
import { cragTexture, mottleTexture } from '../../../engine/library';
import { editShaders, type ShaderEdit } from '../../../models/kit/patch-shader';
import type { HeightGrid } from '../../underworld-terrain';
import { SEA } from '../floor/ground-kinds';
import { LAVA_PATTERN } from '../floor/lava-pattern';

/** The world's clock as shaders read it, s. */
export interface TimeUniform {
  value: number;
}

/** Below the floor and above the beds of pits and channel, m. */
const LAVA_LEVEL = -5.8;

const RIPPLES = /* glsl */ `
vec4 swell = texture2D( caveMottle, vPlace / 31.0 + 0.012 * caveTime );
vec4 ripple = texture2D( caveMottle, vPlace.yx / 11.0 - 0.021 * caveTime );
vec2 slope = swell.rg + ripple.rg - 1.0;
normal = normalize( normal + mat3( viewMatrix ) * vec3( 0.5 * slope.x, 0.0, 0.5 * slope.y ) );
float glint = 1.0 - smoothstep( 0.0, 0.035, abs( swell.b - ripple.a ) );
totalEmissiveRadiance += diffuseColor.rgb * ( 0.25 * swell.a + 0.5 * glint );
diffuseColor.rgb *= 0.3 + 0.5 * swell.a;`;

/** One plane under the whole floor: it shows wherever that lies lower. */
export function buildLava({ width, depth }: HeightGrid, time: TimeUniform): Mesh {
  const material = new MeshBasicMaterial({ toneMapped: false });
  flow(material, 'cave-lava', time, LAVA_PATTERN, {
    before: '#include <fog_fragment>',
    put: 'gl_FragColor.rgb = lavaColour( vPlace, caveTime, 0.0 );',
  });
  const lava = new Mesh(
    new PlaneGeometry(width - 8, depth - 8).rotateX(-Math.PI / 2).translate(0, LAVA_LEVEL, 0),
    material,
  );
  lava.name = 'lava';
  // After the floor, whose depth then spares nearly all of its pixels.
  lava.renderOrder = 1;
  return lava;
}

export function buildSea(time: TimeUniform): Mesh {
  const material = new MeshLambertMaterial({ color: 0x1b6674 });
  flow(material, 'cave-sea', time, '', { after: '#include <normal_fragment_maps>', put: RIPPLES });
  const sea = new Mesh(
    new BoxGeometry(51, 0.35, 65).translate((SEA.x0 + SEA.x1) / 2, SEA.level, (SEA.z0 + SEA.z1) / 2),
    material,
  );
  sea.name = 'sea';
  sea.receiveShadow = true;
  return sea;
}

/** Gives a material on geometry in world axes the place, the time and the cave's two patterns. */
function flow(
  material: MeshBasicMaterial | MeshLambertMaterial,
  key: string,
  time: TimeUniform,
  functions: string,
  edit: ShaderEdit,
): void {
  const declarations = `uniform sampler2D caveCrags, caveMottle;\nuniform float caveTime;\nvarying vec2 vPlace;\n${functions}`;
  editShaders(material, key, {
    uniforms: () => ({ caveTime: time, caveCrags: { value: cragTexture() }, caveMottle: { value: mottleTexture() } }),
    vertex: [
      { after: '#include <common>', put: 'varying vec2 vPlace;' },
      { after: '#include <begin_vertex>', put: 'vPlace = position.xz;' },
    ],
    fragment: [{ after: '#include <common>', put: declarations }, edit],
  });
}
