import { DoubleSide, type MeshStandardMaterialParameters, type WebGLProgramParametersWithUniforms } from 'three';
import { cellWallsGlsl } from '../../../models/kit/cell-walls';
import { patchShader } from '../../../models/kit/patch-shader';
import { TissueMaterial } from '../../cell-creatures';

export interface TissuePattern {
  /** Each name is compiled once. */
  readonly name: string;
  /** GLSL that changes `diffuseColor`, from the mesh's own coordinates `vLocal`. It may call `cellWalls`. */
  readonly paint: string;
}

const CELL_WALLS = cellWallsGlsl(0.7);

/** Living matter with markings that need no texture. */
export class PatternedTissue extends TissueMaterial {
  constructor(
    private pattern: TissuePattern = { name: 'plain', paint: '' },
    parameters?: MeshStandardMaterialParameters,
  ) {
    super(parameters);
  }

  override copy(source: PatternedTissue): this {
    this.pattern = source.pattern;
    return super.copy(source);
  }

  override customProgramCacheKey(): string {
    return `${super.customProgramCacheKey()}-${this.pattern.name}`;
  }

  override onBeforeCompile(shader: WebGLProgramParametersWithUniforms): void {
    super.onBeforeCompile(shader);
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { before: 'void main() {', put: 'varying vec3 vLocal;' },
      { after: '#include <begin_vertex>', put: 'vLocal = position;' },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { before: 'void main() {', put: `varying vec3 vLocal;\n${CELL_WALLS}` },
      { after: '#include <color_fragment>', put: `{${this.pattern.paint}}` },
    );
  }
}

/** For something that is seen through from both sides, in one draw call; nothing for an opaque thing. */
export function seeThrough(opacity: number): MeshStandardMaterialParameters {
  if (opacity >= 1) return {};
  return { opacity, transparent: true, depthWrite: false, side: DoubleSide, forceSinglePass: true };
}
