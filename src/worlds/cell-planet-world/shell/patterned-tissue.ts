import { DoubleSide, type MeshStandardMaterialParameters, type WebGLProgramParametersWithUniforms } from 'three';
import { patchShader } from '../../../engine/library';
import { TissueMaterial } from '../../cell-creatures';

export interface TissuePattern {
  /** Each name is compiled once. */
  readonly name: string;
  /** GLSL that changes `diffuseColor`, from the mesh's own coordinates `vLocal`. It may call `cellWalls`. */
  readonly paint: string;
}

/** 0 on the walls between irregular cells of about one unit, up to 1 in their middles. */
const CELL_WALLS = /* glsl */ `
float cellWalls(vec2 place) {
  vec2 home = floor(place);
  float nearest = 8.0;
  float second = 8.0;
  for (int x = -1; x <= 1; x++) for (int y = -1; y <= 1; y++) {
    vec2 cell = home + vec2(x, y);
    vec2 seed = fract(sin(vec2(dot(cell, vec2(12.9, 7.8)), dot(cell, vec2(3.9, 11.1)))) * 437.585);
    float away = length(cell + 0.15 + 0.7 * seed - place);
    second = min(second, max(nearest, away));
    nearest = min(nearest, away);
  }
  return min(second - nearest, 1.0);
}`;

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
