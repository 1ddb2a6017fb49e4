import { BackSide, Mesh, MeshBasicMaterial, Quaternion, SphereGeometry, type Texture, Vector2, Vector3 } from 'three';
import { DRAW_ORDER } from '../../../models/kit/draw-order';
import { editShaders } from '../../../models/kit/patch-shader';

/** How far along the sky's picture the sun glows. */
const GLOW = 0.418;

/** The picture reaches from the zenith down to the planet's edge. */
const STRETCHED_PICTURE = /* glsl */ `
vec3 skyRay = normalize( vSkyRay );
float skyRise = ( asin( clamp( skyRay.y, -1.0, 1.0 ) ) + skyView.y ) / ( PI_HALF + skyView.y );
vec2 skySpot = vec2( fract( atan( skyRay.z, - skyRay.x ) / PI2 + skyView.x ), skyRise );
diffuseColor *= textureLod( map, skySpot, 0.0 );
`;

const inverse = new Quaternion();
const sun = new Vector3();

/** The flat map's sky round a camera that stands on a small planet. */
export class SkyDome {
  readonly mesh: Mesh<SphereGeometry, MeshBasicMaterial>;
  /** The picture's slide sideways in turns, and the horizon's dip in rad. */
  private readonly view = new Vector2();

  constructor(
    texture: Texture,
    private readonly planet: { readonly radius: number; readonly center: Vector3 },
  ) {
    const material = new MeshBasicMaterial({
      map: texture,
      side: BackSide,
      depthWrite: false,
      fog: false,
      toneMapped: false,
    });
    editShaders(material, 'arcade-globe-sky', {
      uniforms: () => ({ skyView: { value: this.view } }),
      vertex: [
        { after: '#include <common>', put: 'varying vec3 vSkyRay;' },
        { after: '#include <begin_vertex>', put: 'vSkyRay = position;' },
      ],
      fragment: [
        { after: '#include <common>', put: 'varying vec3 vSkyRay;\nuniform vec2 skyView;' },
        { replace: '#include <map_fragment>', put: STRETCHED_PICTURE },
      ],
    });
    this.mesh = new Mesh(new SphereGeometry(1800, 32, 16), material);
    this.mesh.name = 'arcade-globe-original-sky';
    this.mesh.renderOrder = DRAW_ORDER.sky;
    this.mesh.userData.projectilePassThrough = true;
  }

  /** Puts the dome, or a copy of it, round an eye, with the glow in the sun's bearing. */
  surround(dome: Mesh, eye: Vector3, attitude: Quaternion, toSun: Vector3): void {
    const { radius, center } = this.planet;
    dome.position.copy(eye);
    dome.quaternion.copy(attitude);
    sun.copy(toSun).applyQuaternion(inverse.copy(attitude).invert());
    const dip = Math.acos(Math.min(1, radius / center.distanceTo(eye)));
    this.view.set(GLOW - Math.atan2(sun.z, -sun.x) / (2 * Math.PI), dip);
  }
}
