import { Color, type IUniform, ShaderMaterial, SphereGeometry, UniformsLib, UniformsUtils } from 'three';
import { WET_GLINT } from '../tissue-material';

/** The unit sphere of every shell; never freed. */
export const SHELL_SPHERE = new SphereGeometry(1, 36, 24);

/** Glass within glass is drawn from the inside out, wherever the camera stands. */
export const GLASS_ORDER = { nucleus: 20, envelope: 30, cover: 35 } as const;

interface ShellOptions {
  /** Opacity where the eye looks straight at it. */
  centre?: number;
  /** What the silhouette adds to that. */
  rim?: number;
  breachable?: boolean;
}

type ShellUniforms = {
  tint: IUniform<Color>;
  centre: IUniform<number>;
  rim: IUniform<number>;
  /** 0 whole, 1 wide open. */
  breach: IUniform<number>;
  breachable: IUniform<number>;
  opacity: IUniform<number>;
};

const VERTEX = `
#include <common>
#include <fog_pars_vertex>
varying vec3 vFacing;
varying vec3 vToEye;
varying vec3 vLocal;
void main() {
  #include <beginnormal_vertex>
  #include <defaultnormal_vertex>
  #include <begin_vertex>
  #include <project_vertex>
  #include <fog_vertex>
  vFacing = transformedNormal;
  vToEye = -mvPosition.xyz;
  vLocal = position;
}`;

const FRAGMENT = `
#include <common>
#include <fog_pars_fragment>
uniform vec3 tint;
uniform float centre;
uniform float rim;
uniform float breach;
uniform float breachable;
uniform float opacity;
varying vec3 vFacing;
varying vec3 vToEye;
varying vec3 vLocal;
${WET_GLINT}
void main() {
  vec3 facing = normalize(vFacing);
  vec3 toEye = normalize(vToEye);
  float fresnel = pow(max(1.0 - abs(dot(facing, toEye)), 0.0), 2.2);
  float glint = wetGlint(facing, toEye) * rim;
  float alpha = centre + rim * fresnel + 0.5 * glint;
  vec3 colour = tint * (0.82 + 0.35 * fresnel) + 0.9 * glint;
  if (breachable > 0.5 && breach > 0.001) {
    vec3 local = normalize(vLocal);
    // The hole is torn, not cut: its edge wanders, and the skin beside it is crumpled and milky.
    float around = atan(dot(local, vec3(-0.161, 0.953, -0.257)), dot(local, vec3(0.848, 0.0, -0.53)));
    float rags = abs(sin(3.5 * around + 0.6)) - 0.64 + 0.5 * sin(11.0 * around) + 0.25 * sin(23.0 * around + 1.0);
    float beyond = 1.1 - 0.55 * breach + 0.055 * rags - dot(local, normalize(vec3(0.5, 0.3, 0.8)));
    if (beyond < 0.0) discard;
    float lip = 1.0 - smoothstep(0.02, 0.034, beyond);
    float folds = exp(-7.0 * beyond) * (0.75 + 0.25 * sin(37.0 * around + 30.0 * beyond));
    alpha = max(alpha + 0.4 * folds, 0.86 * lip);
    colour += 0.45 * lip;
  }
  gl_FragColor = vec4(colour, min(alpha, 1.0) * opacity);
  #include <tonemapping_fragment>
  #include <colorspace_fragment>
  #include <fog_fragment>
}`;

/** The glass that cells and nuclei wear: nearly clear in the middle, dense at the silhouette. */
export class CellShellMaterial extends ShaderMaterial {
  declare uniforms: ShellUniforms;

  constructor(colour = 0xffffff, { centre = 0.035, rim = 0.52, breachable = false }: ShellOptions = {}) {
    super({ vertexShader: VERTEX, fragmentShader: FRAGMENT, transparent: true, depthWrite: false, fog: true });
    this.uniforms = {
      ...UniformsUtils.clone(UniformsLib.fog),
      tint: { value: new Color(colour) },
      centre: { value: centre },
      rim: { value: rim },
      breach: { value: 0 },
      breachable: { value: breachable ? 1 : 0 },
      opacity: { value: 1 },
    };
  }

  /** The renderer hands `opacity` to its own materials only; a torn piece of shell must fade like any other. */
  override onBeforeRender(): void {
    this.uniforms.opacity.value = this.opacity;
  }
}

export function cellShellMaterial(colour: number, options?: ShellOptions): CellShellMaterial {
  return new CellShellMaterial(colour, options);
}
