/** GLSL's own functions that work number by number, in JavaScript. */
export const perNumber: Readonly<Record<string, (a: string, b: string, c: string) => string>> = {
  radians: (a) => `(${a})*${Math.PI / 180}`,
  degrees: (a) => `(${a})*${180 / Math.PI}`,
  sin: (a) => `Math.sin(${a})`,
  cos: (a) => `Math.cos(${a})`,
  tan: (a) => `Math.tan(${a})`,
  asin: (a) => `Math.asin(${a})`,
  acos: (a) => `Math.acos(${a})`,
  // With one argument the second arrives as an empty string, which selects the plain arc tangent.
  atan: (a, b) => (b ? `Math.atan2(${a},${b})` : `Math.atan(${a})`),
  sinh: (a) => `Math.sinh(${a})`,
  cosh: (a) => `Math.cosh(${a})`,
  tanh: (a) => `Math.tanh(${a})`,
  pow: (a, b) => `Math.pow(${a},${b})`,
  exp: (a) => `Math.exp(${a})`,
  log: (a) => `Math.log(${a})`,
  exp2: (a) => `Math.pow(2,${a})`,
  log2: (a) => `Math.log2(${a})`,
  sqrt: (a) => `Math.sqrt(${a})`,
  inversesqrt: (a) => `1/Math.sqrt(${a})`,
  abs: (a) => `Math.abs(${a})`,
  sign: (a) => `Math.sign(${a})`,
  floor: (a) => `Math.floor(${a})`,
  ceil: (a) => `Math.ceil(${a})`,
  trunc: (a) => `Math.trunc(${a})`,
  round: (a) => `Math.round(${a})`,
  roundEven: (a) => `Math.round(${a})`,
  fract: (a) => `${a}-Math.floor(${a})`,
  // Rounding down gives the result the sign of the divisor: mod(-1, 3) is -1-3*(-1) = 2, where
  // JavaScript's % would give -1. The brackets keep a minus sign in b from joining the one before
  // it.
  mod: (a, b) => `${a}-(${b})*Math.floor(${a}/(${b}))`,
  min: (a, b) => `Math.min(${a},${b})`,
  max: (a, b) => `Math.max(${a},${b})`,
  // Where the limits are crossed, the upper one wins, as it is applied last.
  clamp: (a, b, c) => `Math.min(Math.max(${a},${b}),${c})`,
  // From 2 to 6 by 0.25 gives 2+4*0.25 = 3. Boolean shares never get here, as the caller handles
  // them itself.
  mix: (a, b, c) => `${a}+(${b}-(${a}))*${c}`,
  // The edge comes first, and a value equal to it counts as 1.
  step: (a, b) => `(${b}<${a}?0:1)`,
  // Calls ramp from HELPERS, so the written code must include that text.
  smoothstep: (a, b, c) => `ramp(${a},${b},${c})`,
  isnan: (a) => `Number.isNaN(${a})`,
  isinf: (a) => `Math.abs(${a})===Infinity`,
  lessThan: (a, b) => `${a}<${b}`,
  lessThanEqual: (a, b) => `${a}<=${b}`,
  greaterThan: (a, b) => `${a}>${b}`,
  greaterThanEqual: (a, b) => `${a}>=${b}`,
  equal: (a, b) => `${a}===${b}`,
  notEqual: (a, b) => `${a}!==${b}`,
  not: (a) => `!${a}`,
};

/** What they call. */
export const HELPERS = `
const ramp=(from,to,x)=>{const share=Math.min(1,Math.max(0,(x-from)/(to-from)));return share*share*(3-2*share);};`;

/** Those of them that answer yes or no. */
export const ASKING = /^(is(nan|inf)|(less|greater)Than(Equal)?|(notE|e)qual|not)$/;
