import {
  type Camera,
  Color,
  DoubleSide,
  type Material,
  Matrix3,
  Matrix4,
  type MeshStandardMaterial,
  Quaternion,
  ShaderMaterial,
  Texture,
  Vector2,
  Vector3,
  Vector4,
} from 'three';
import { compileShader } from './compiled-shaders';
import { type Frame, GlslProgram, type Value } from './glsl';

const columnsOf = (elements: readonly number[], size: number): number[][] =>
  Array.from({ length: size }, (_, column) => elements.slice(column * size, (column + 1) * size));

/** What a uniform or an attribute holds, as a shader sees it. */
export function glslValue(value: unknown): Value | undefined {
  if (value === undefined || value === null || typeof value === 'number') return value as number;
  if (typeof value === 'boolean') return Number(value);
  if (value instanceof Texture) return value;
  if (value instanceof Matrix4) return columnsOf(value.elements, 4);
  if (value instanceof Matrix3) return columnsOf(value.elements, 3);
  if (value instanceof Color || value instanceof Quaternion) return value.toArray() as number[];
  if (value instanceof Vector2 || value instanceof Vector3 || value instanceof Vector4) return value.toArray();
  if (ArrayBuffer.isView(value)) return Array.from(value as Float32Array);
  if (Array.isArray(value)) return value.map((item) => glslValue(item) ?? null);
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, glslValue(member) ?? null]));
}

const valuesOf = (record: object): Frame =>
  Object.fromEntries(Object.entries(record).flatMap(([name, value]) => [[name, glslValue(value) ?? null]]));

/** One sun, one lamp and the sky: enough for each kind of light to count. */
const LIGHTS = {
  ambientLightColor: [0.6, 0.7, 0.8],
  directionalLights: [{ direction: [0.36, 0.8, 0.48], color: [2, 1.9, 1.7] }],
  pointLights: [{ position: [2, 3, 1], color: [4, 2, 1], distance: 30, decay: 2 }],
  lightProbe: Array(9).fill([0, 0, 0]),
};

/** What corners and copies have that say nothing of their own. */
const USUAL = valuesOf({
  color: new Vector3(1, 1, 1),
  instanceColor: new Vector3(1, 1, 1),
  instanceMatrix: new Matrix4(),
});

/** What the renderer tells a shader about its material. */
function settingsOf(material: Material): Frame {
  const {
    color,
    emissive,
    emissiveIntensity = 1,
    opacity,
    roughness,
    metalness,
    alphaTest,
  } = material as MeshStandardMaterial;
  const settings = { opacity, roughness, metalness, alphaTest, diffuse: color };
  return valuesOf({ ...settings, emissive: emissive?.clone().multiplyScalar(emissiveIntensity) });
}

/** The shader of a material on the processor: it places corners and paints pixels, as on a graphics card. */
export class ShaderRun {
  private readonly vertex: GlslProgram;
  private readonly fragment: GlslProgram;
  readonly uniforms: Frame;

  /** Of a mesh that is drawn in many copies, or of a single one. */
  constructor(material: Material, isCopied = false) {
    const { uniforms, vertexShader, fragmentShader } = compileShader(material);
    const { side, defines } = material as MeshStandardMaterial;
    const given: Record<string, number | string> = { ...(defines as Record<string, number | string>) };
    if (!(material instanceof ShaderMaterial)) {
      Object.assign(given, { NUM_DIR_LIGHTS: 1, NUM_POINT_LIGHTS: 1, USE_COLOR: 1 });
    }
    if (side === DoubleSide) given.DOUBLE_SIDED = 1;
    if (isCopied) given.USE_INSTANCING = 1;
    this.vertex = new GlslProgram(vertexShader, given);
    this.fragment = new GlslProgram(fragmentShader, given);
    const told = Object.fromEntries(Object.entries(uniforms).map(([name, { value }]) => [name, value]));
    const isOwn = material instanceof ShaderMaterial;
    this.uniforms = { ...valuesOf(told), ...(!isOwn && { ...LIGHTS, ...settingsOf(material) }) };
  }

  /** Where a corner lies in the picture, from −1 to 1, and what it hands on to the pixels. */
  place(camera: Camera, attributes: Readonly<Frame>, model = new Matrix4()): { place: Vector3; handed: Frame } {
    const modelView = camera.matrixWorldInverse.clone().multiply(model);
    const matrices = {
      cameraPosition: new Vector3().setFromMatrixPosition(camera.matrixWorld),
      modelMatrix: model,
      modelViewMatrix: modelView,
      normalMatrix: new Matrix3().getNormalMatrix(modelView),
      projectionMatrix: camera.projectionMatrix,
      viewMatrix: camera.matrixWorldInverse,
    };
    Object.assign(this.uniforms, valuesOf(matrices), { isOrthographic: 0 });
    const out = this.vertex.run({ ...USUAL, ...this.uniforms, ...attributes })!;
    const [x, y, z, w] = out.gl_Position as [number, number, number, number];
    const handed = Object.fromEntries(this.vertex.varyings.map((name) => [name, out[name]!]));
    return { place: new Vector3(x, y, z).divideScalar(w), handed };
  }

  /** Red, green, blue and opacity; nothing where it leaves the pixel alone. */
  paint(handed: Readonly<Frame>): number[] | undefined {
    const gl = { gl_FrontFacing: 1, gl_FragCoord: [0.5, 0.5, 0.5, 1], gl_PointCoord: [0.5, 0.5] };
    const out = this.fragment.run({ ...this.uniforms, ...handed, ...gl });
    return out?.gl_FragColor as number[] | undefined;
  }
}
