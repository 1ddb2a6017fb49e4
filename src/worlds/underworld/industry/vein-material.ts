import { MeshLambertMaterial } from 'three';
import { getOrMake } from '../../../math/maps';
import { allowBatching } from '../../../models/kit/allow-batching';
import { editShaders } from '../../../models/kit/patch-shader';

const GLOW = 0.3;

/** An even glow would flatten a shard: it rises from a dark root to the tip, and differs from facet to facet. */
const INNER_LIGHT = /* glsl */ `
float height = vShard.y + 0.5;
float facet = abs( dot( normal, normalize( vViewPosition ) ) );
float edge = pow( abs( 2.0 * fract( atan( vShard.x, vShard.z ) / 1.0472 ) - 1.0 ), 14.0 );
diffuseColor.rgb *= 0.3 + 0.6 * height;
totalEmissiveRadiance *= ( 0.1 + 2.6 * height * height ) * ( 0.25 + 1.2 * facet * facet );
totalEmissiveRadiance += ( emissive + 0.08 ) * edge * height * 1.4;`;

const materials = new Map<number, MeshLambertMaterial>();

/** For the six-sided crystal form; shared by colour. */
export function veinMaterial(colour: number): MeshLambertMaterial {
  return getOrMake(materials, colour, () => {
    const finish = { color: colour, emissive: colour, emissiveIntensity: GLOW, flatShading: true };
    const varying = { after: '#include <common>', put: 'varying vec3 vShard;' };
    const material = editShaders(new MeshLambertMaterial(finish), 'cave-vein', {
      vertex: [varying, { after: '#include <begin_vertex>', put: 'vShard = position;' }],
      fragment: [varying, { after: '#include <emissivemap_fragment>', put: INNER_LIGHT }],
    });
    allowBatching(material);
    return material;
  });
}
