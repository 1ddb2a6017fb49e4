import {
  type IUniform,
  type Material,
  type Mesh,
  type Object3D,
  ShaderChunk,
  ShaderLib,
  ShaderMaterial,
  Texture,
  UniformsUtils,
  type Vector3,
  type WebGLProgramParametersWithUniforms,
  type WebGLRenderer,
} from 'three';

export interface CompiledShader {
  material: Material;
  uniforms: Record<string, IUniform>;
  vertexShader: string;
  fragmentShader: string;
  /** What its own code declares and nobody hands in, and what is declared or handed in for nothing. */
  readonly missing: string[];
  readonly unused: string[];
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
const NAMED = /\b(?:float|int|bool|[ib]?vec[234]|mat[234]|sampler\w+)\s+(\w+)\b(?!\()/g;
/** The renderer sets these itself. */
const BUILT_IN = /Matrix$|^cameraPosition$|^isOrthographic$|^toneMapping|^receiveShadow$|^morph|^bone/;
/** Materials that share their settings don't all need them. */
const SPARE = /^(fog.*|front|globeWaterCenter|ground(Form|Frame|Hole)|mottle|opacity)$/;

/** Declared in one place for several materials, of which not all read them. */
const SHARED = /^(caveCrags|mudLook|time|toLight|vCorner|vLocal|vNormal|vRestPosition)$/;

function withChunks(code: string): string {
  return code.replace(/#include <(\w+)>/g, (_, chunk: keyof typeof ShaderChunk) => withChunks(ShaderChunk[chunk]));
}

/** Whatever is named in a piece of code, and never spoken of again. Functions may be shared by several. */
function idleNames(code: string): string[] {
  const whole = withChunks(code);
  return [...code.matchAll(NAMED)].flatMap(([, name]) =>
    SHARED.test(name!) || whole.split(new RegExp(`\\b${name}\\b`)).length > 2 ? [] : name!,
  );
}

/** Makes a material's shader as the renderer would, but for the driver. */
export function compileShader(material: Material): CompiledShader {
  const source = SOURCES[material.type];
  const made = (source ? ShaderLib[source] : material) as ShaderMaterial;
  const shader = {
    uniforms: material instanceof ShaderMaterial ? material.uniforms : UniformsUtils.clone(made.uniforms),
    vertexShader: made.vertexShader,
    fragmentShader: made.fragmentShader,
    defines: {},
  } as unknown as WebGLProgramParametersWithUniforms;
  material.onBeforeCompile(shader, undefined as unknown as WebGLRenderer);
  const { uniforms, vertexShader, fragmentShader } = shader;
  const declared = () =>
    [...`${vertexShader}\n${fragmentShader}`.matchAll(UNIFORM)].flatMap(([, names]) =>
      names!.split(',').map((name) => name.replace(/\[.*/s, '').trim()),
    );
  return {
    ...{ material, uniforms, vertexShader, fragmentShader },
    // Dear, and most only ask for the uniforms.
    get missing() {
      return declared().filter(
        (name) => uniforms[name]?.value === undefined && !(BUILT_IN.test(name) || SPARE.test(name)),
      );
    },
    get unused() {
      const names = declared();
      const unused = Object.keys(uniforms).filter(
        (name) => !(names.includes(name) || SPARE.test(name) || (source && name in made.uniforms)),
      );
      return [...unused, ...[vertexShader, fragmentShader].flatMap(idleNames)];
    },
  };
}

/** The same for all materials under a node. */
export function compileShaders(scene: Object3D, { hidden = true } = {}): CompiledShader[] {
  const materials = new Set<Material>();
  scene[hidden ? 'traverse' : 'traverseVisible']((node) => {
    const { material, customDepthMaterial } = node as Mesh;
    for (const one of [material, customDepthMaterial].flat()) if (one) materials.add(one);
  });
  return [...materials].map(compileShader);
}

/** The times by which the shaders of what a scene shows move what flows, sways and flickers. */
export function shaderClocks(scene: Object3D): { name: string; clock: IUniform<number> }[] {
  return compileShaders(scene, { hidden: false }).flatMap(({ uniforms }) =>
    Object.entries(uniforms).flatMap(([name, clock]) => (/time$|^seconds$/i.test(name) ? [{ name, clock }] : [])),
  );
}

/** The names of those that go on while `run` runs; one that goes on in some materials only is told apart. */
export function runningClocks(scene: Object3D, run: () => void): string[] {
  const clocks = shaderClocks(scene).map(({ name, clock }) => ({ name, clock, before: clock.value }));
  run();
  const [running, still] = [true, false].map(
    (goesOn) => new Set(clocks.flatMap(({ name, clock, before }) => (clock.value > before === goesOn ? name : []))),
  ) as [Set<string>, Set<string>];
  return [...running].map((name) => (still.has(name) ? `${name}, but not all` : name)).sort();
}

function inWords(value: unknown): string {
  // An image changes with each crater, wherever it is.
  if (value instanceof Texture) return '';
  if (ArrayBuffer.isView(value) || Array.isArray(value)) return Array.from(value as ArrayLike<unknown>, inWords).join();
  return value instanceof Object && 'toArray' in value ? (value as Vector3).toArray().join() : `${value}`;
}

/** The names of all that the shaders of a scene are told anew while `run` runs; what only some of them are told is told apart. */
export async function whatShadersAreTold(scene: Object3D, run: () => Promise<void>): Promise<string[]> {
  const uniforms = compileShaders(scene, { hidden: false }).flatMap((shader) => Object.entries(shader.uniforms));
  const before = uniforms.map(([, { value }]) => inWords(value));
  await run();
  const [told, others] = [new Set<string>(), new Set<string>()];
  uniforms.forEach(([name, { value }], at) => void (inWords(value) === before[at] ? others : told).add(name));
  return [...told].map((name) => (others.has(name) ? `${name}, in part` : name)).sort();
}
