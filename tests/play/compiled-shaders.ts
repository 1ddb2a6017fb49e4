import {
  DataTexture,
  type IUniform,
  type Material,
  type Mesh,
  type Object3D,
  ShaderLib,
  ShaderMaterial,
  UniformsUtils,
  type WebGLProgramParametersWithUniforms,
  type WebGLRenderer,
} from 'three';
import { INK } from './picture';

export interface CompiledShader {
  material: Material;
  uniforms: Record<string, IUniform>;
  /** What its own code declares and nobody hands in, and what is handed in for nothing. */
  missing: string[];
  unused: string[];
}

const SOURCES: Readonly<Record<string, keyof typeof ShaderLib>> = {
  LineBasicMaterial: 'basic',
  MeshBasicMaterial: 'basic',
  MeshDepthMaterial: 'depth',
  MeshLambertMaterial: 'lambert',
  MeshPhongMaterial: 'phong',
  MeshPhysicalMaterial: 'physical',
  MeshStandardMaterial: 'physical',
  PointsMaterial: 'points',
  SpriteMaterial: 'sprite',
};
const UNIFORM = /^\s*uniform\s+(?:(?:low|medium|high)p\s+)?\w+\s+([^;]+);/gm;
/** The renderer sets these itself. */
const BUILT_IN = /Matrix$|^cameraPosition$|^isOrthographic$|^toneMapping|^receiveShadow$|^morph|^bone/;
/** Materials that share their settings don't all need them. */
const SPARE = /^(fog.*|front|globeWaterCenter|ground(Form|Frame|Hole)|mottle|opacity)$/;

/** Makes the shaders of all materials under a node as the renderer would, but for the driver. */
export function compileShaders(scene: Object3D, { hidden = true } = {}): CompiledShader[] {
  const materials = new Set<Material>();
  scene[hidden ? 'traverse' : 'traverseVisible']((node) => {
    const { material, customDepthMaterial } = node as Mesh;
    for (const one of [material, customDepthMaterial].flat()) if (one) materials.add(one);
  });
  return [...materials].map((material) => {
    const source = SOURCES[material.type];
    const made = (source ? ShaderLib[source] : material) as ShaderMaterial;
    const shader = {
      uniforms: material instanceof ShaderMaterial ? material.uniforms : UniformsUtils.clone(made.uniforms),
      vertexShader: made.vertexShader,
      fragmentShader: made.fragmentShader,
      defines: {},
    } as unknown as WebGLProgramParametersWithUniforms;
    material.onBeforeCompile(shader, undefined as unknown as WebGLRenderer);
    const declared = [...`${shader.vertexShader}\n${shader.fragmentShader}`.matchAll(UNIFORM)].flatMap(([, names]) =>
      names!.split(',').map((name) => name.replace(/\[.*/s, '').trim()),
    );
    const missing = declared.filter((name) => shader.uniforms[name]?.value === undefined && !BUILT_IN.test(name));
    const unused = Object.keys(shader.uniforms).filter(
      (name) => !(declared.includes(name) || SPARE.test(name) || (source && name in made.uniforms)),
    );
    return { material, uniforms: shader.uniforms, missing: missing.filter((name) => !SPARE.test(name)), unused };
  });
}

/** The times by which the shaders of what a scene shows move what flows, sways and flickers. */
export function shaderClocks(scene: Object3D): { name: string; clock: IUniform<number> }[] {
  return compileShaders(scene, { hidden: false }).flatMap(({ uniforms }) =>
    Object.entries(uniforms).flatMap(([name, clock]) => (/time$|^seconds$/i.test(name) ? [{ name, clock }] : [])),
  );
}

/** The names of those that go on while `run` runs. */
export function runningClocks(scene: Object3D, run: () => void): string[] {
  const clocks = shaderClocks(scene).map(({ name, clock }) => ({ name, clock, before: clock.value }));
  run();
  return [...new Set(clocks.filter(({ clock, before }) => clock.value > before).map(({ name }) => name))].sort();
}

const [ACROSS, DOWN] = [24, 6];

/** Each pattern that is computed for the shaders, channel by channel: the whole of it, and a corner from near by. */
export function drawPatterns(shaders: readonly CompiledShader[]): string {
  const patterns = new Map<DataTexture, string>();
  for (const { material, uniforms } of shaders) {
    const values = Object.entries(uniforms).map(([name, { value }]) => [name, value] as const);
    for (const [name, value] of [...values, ...Object.entries(material)]) {
      const isDrawn = value instanceof DataTexture && value.image.data instanceof Uint8Array && value.image.width > 1;
      if (isDrawn && !patterns.has(value)) patterns.set(value, name);
    }
  }
  const drawn = [...patterns].map(([{ image }, name]) => {
    const { width, height } = image;
    const data = image.data as Uint8Array;
    const channels = data.length / (width * height);
    const inkAt = (channel: number, x: number, y: number, size: number): string => {
      let sum = 0;
      for (let spot = 0; spot < size * size; spot++) {
        const [u, v] = [(x + (spot % size)) % width, (y + Math.floor(spot / size)) % height];
        sum += data[channels * (v * width + u) + channel]!;
      }
      return INK[Math.floor((sum / size ** 2 / 256) * INK.length)]!;
    };
    const rows = Array.from({ length: channels * DOWN }, (_, row) => {
      const [channel, y] = [Math.floor(row / DOWN), row % DOWN];
      const far = Array.from({ length: ACROSS }, (_, x) =>
        inkAt(channel, Math.floor((x * width) / ACROSS), Math.floor((y * height) / DOWN), 4),
      );
      return `${far.join('')}  ${Array.from({ length: ACROSS }, (_, x) => inkAt(channel, x, y, 1)).join('')}`;
    });
    return [`${name} ${width} × ${height}`, ...rows].join('\n');
  });
  return drawn.sort().join('\n\n');
}
