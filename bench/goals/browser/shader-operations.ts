import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export const NO_SHADER_TOOLS =
  'needs glslangValidator and spirv-opt (on Debian: apt install glslang-tools spirv-tools)';

/** Of a scalar, in plain operations: special functions run at a quarter of the speed, and a texture read waits. */
const SPECIAL = 2;
const TEXTURE_READ = 8;

/** Operations for each scalar of the result; special functions among them. */
const FUNCTIONS: Record<string, [plain: number, special: number]> = {
  Pow: [3, 2],
  SmoothStep: [5, 0],
  FMix: [2, 0],
  ...Object.fromEntries(
    ['Sin', 'Cos', 'Exp', 'Exp2', 'Log', 'Log2', 'InverseSqrt', 'Sqrt', 'Acos', 'Asin', 'Atan', 'Atan2'].map((name) => [
      name,
      [1, 1],
    ]),
  ),
};
const PLAIN: Record<string, number> = {
  OpFDiv: 2,
  OpMatrixTimesVector: 4,
  OpVectorTimesMatrix: 4,
  OpMatrixTimesMatrix: 4,
};
/** They only name or arrange values. */
const FREE =
  /^Op(Load|AccessChain|Composite\w+|VectorShuffle|Phi|Label|FunctionParameter|Variable|SampledImage|Image|Function)$/;

/** As `picture-cost.js` numbers them. */
const BRANCH = /^\s*if ?\( .* \) \{$/gm;

/** By their texts. */
const known = new Map<string, number>();

export function hasShaderTools(): boolean {
  try {
    for (const tool of ['glslangValidator', 'spirv-opt', 'spirv-dis'])
      execFileSync(tool, ['--version'], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
}

/**
 * What a fragment shader costs a pixel on average. `taken` are the shares of its pixels that reckon with each branch;
 * those that it doesn't tell of are taken by all.
 */
export function averageOperations(shader: string, taken: readonly number[]): number {
  const isUneven = taken.map((share) => share > 0 && share < 1);
  const upTo = (last: number): number => {
    let branch = 0;
    const isSkipped = (index: number): boolean => taken[index] === 0 || (isUneven[index]! && index > last);
    return operationsOf(shader.replace(BRANCH, (start) => (isSkipped(branch++) ? 'if ( false ) {' : start)));
  };
  let before = upTo(-1);
  let sum = before;
  for (const [branch, share] of taken.entries()) {
    if (!isUneven[branch]) continue;
    const withThis = upTo(branch);
    sum += share * (withThis - before);
    before = withThis;
  }
  return sum;
}

function operationsOf(shader: string): number {
  if (!known.has(shader)) known.set(shader, shaderOperations(shader));
  return known.get(shader)!;
}

/** What a fragment shader costs a pixel, in scalar operations of the optimised program; both sides of a branch count. */
function shaderOperations(fragmentShader: string): number {
  const folder = mkdtempSync(join(tmpdir(), 'shader-'));
  const [text, program, optimised] = ['a.frag', 'a.spv', 'b.spv'].map((file) => join(folder, file)) as [
    string,
    string,
    string,
  ];
  const run = (tool: string, ...options: string[]): string => execFileSync(tool, options, { encoding: 'utf8' });
  try {
    writeFileSync(text, forCompiler(fragmentShader));
    run('glslangValidator', '-G', '--aml', '--amb', '-S', 'frag', '-o', program, text);
    run('spirv-opt', '-O', '--loop-unroll', '-O', program, '-o', optimised);
    return countOperations(run('spirv-dis', '--no-indent', '--no-header', optimised));
  } finally {
    rmSync(folder, { recursive: true });
  }
}

/** Switches that are uniforms become constants, so that the sides never taken drop out. */
function forCompiler(shader: string): string {
  return shader
    .replace('#version 300 es', '#version 310 es')
    .replace(/\baverage\b/g, 'average_')
    .replace(/uniform bool (\w+);/g, (_, name) => `const bool ${name} = ${name !== 'isOrthographic'};`);
}

function countOperations(assembly: string): number {
  const widths = new Map<string, number>();
  for (const [, type, of, count] of assembly.matchAll(/^(%\S+) = OpType(?:Vector|Matrix) (%\S+) (\d)$/gm)) {
    widths.set(type!, (widths.get(of!) ?? 1) * Number(count));
  }
  let sum = 0;
  const body = assembly.slice(assembly.indexOf('OpFunction '));
  for (const [, operation, type, rest] of body.matchAll(/^%\S+ = (Op\w+) (%\S+)(.*)$/gm)) {
    if (FREE.test(operation!)) continue;
    sum += costOf(operation!, widths.get(type!) ?? 1, rest!);
  }
  return sum;
}

function costOf(operation: string, width: number, operands: string): number {
  if (/^OpImage(Sample|Fetch)/.test(operation)) return TEXTURE_READ;
  if (operation === 'OpDot') return 3;
  if (operation === 'OpFDiv') return width * (2 + SPECIAL);
  if (operation !== 'OpExtInst') return width * (PLAIN[operation] ?? 1);
  const name = /%\S+ (\w+)/.exec(operands)?.[1] ?? '';
  if (['Normalize', 'Length', 'Distance'].includes(name)) return 2 * Math.max(width, 3) + SPECIAL;
  const [plain, special] = FUNCTIONS[name] ?? [1, 0];
  return width * (plain + SPECIAL * special);
}
