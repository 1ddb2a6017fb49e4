import {
  type IUniform,
  type Material,
  Mesh,
  type Object3D,
  ShaderLib,
  ShaderMaterial,
  type WebGLProgramParametersWithUniforms,
  type WebGLRenderer,
} from 'three';

const SHADERS: Readonly<Record<string, string>> = {
  MeshBasicMaterial: 'basic',
  MeshLambertMaterial: 'lambert',
  MeshStandardMaterial: 'standard',
  MeshPhysicalMaterial: 'physical',
};

function inputsOf(material: Material): Record<string, IUniform> {
  if (material instanceof ShaderMaterial) return material.uniforms;
  const shader = ShaderLib[SHADERS[material.type] ?? ''];
  if (!shader) return {};
  const { vertexShader, fragmentShader } = shader;
  const program = { uniforms: {}, vertexShader, fragmentShader } as WebGLProgramParametersWithUniforms;
  material.onBeforeCompile(program, {} as WebGLRenderer);
  return program.uniforms;
}

/** The names of all clocks by which the shaders of what a scene shows move it, and that go on while `run` runs. */
export function runningClocks(scene: Object3D, run: () => void): string[] {
  const materials = new Set<Material>();
  scene.traverseVisible((node) => {
    if (node instanceof Mesh) for (const material of [node.material].flat()) materials.add(material);
  });
  const clocks = [...materials].flatMap((material) =>
    Object.entries(inputsOf(material)).filter(([name]) => /time|seconds/i.test(name)),
  );
  const before = clocks.map(([, { value }]) => value as number);
  run();
  const running = clocks.filter(([, { value }], index) => value > before[index]!).map(([name]) => name);
  return [...new Set(running)].sort();
}
