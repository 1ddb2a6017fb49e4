import type { LoadRule, RoofEdge, RoofRule, StandingParts, SupportSpan } from './structure-part';

/** How far a hinge point may lie beside a support and still be held by it, m. */
const TOUCH = 0.001;

type Span = readonly [low: number, high: number];

function remaining(spans: readonly SupportSpan[], { parts }: StandingParts): SupportSpan[] {
  return spans.filter(({ id }) => parts.has(id));
}

function spanOf(spans: readonly SupportSpan[]): Span | undefined {
  if (spans.length === 0) return undefined;
  let low = Number.POSITIVE_INFINITY;
  let high = Number.NEGATIVE_INFINITY;
  for (const { a0, a1 } of spans) {
    low = Math.min(low, a0);
    high = Math.max(high, a1);
  }
  return [low, high];
}

/** The masonry that gives way under a failing part, each piece with what stood under it. */
function crushed(spans: readonly SupportSpan[]): number[] {
  return spans.flatMap(({ id, crush, under = [] }) => (crush ? [id, ...under] : []));
}

const holdersAt = (spans: readonly SupportSpan[], place: number): number[] =>
  spans.filter(({ a0, a1 }) => a0 <= place + TOUCH && a1 >= place - TOUCH).map(({ id }) => id);

/** Half a gable stands while what is left under it reaches past its centre of mass on both sides. */
export const halfGableLoad: LoadRule = (structure, { halfGable }) => {
  if (!halfGable) return undefined;
  const { com, margin } = halfGable;
  const base = remaining(halfGable.base, structure);
  const span = spanOf(base);
  if (span && span[0] < com - margin && span[1] > com + margin) return undefined;
  return { crush: crushed(base) };
};

/**
 * A roof slope stands while eave and ridge hold it across its middle. With too little left under the eave it crushes
 * the lintels there; columns and gables alone then decide whether it still lies safely.
 */
export const roofSlopeLoad: LoadRule = (structure, { roof }) => {
  if (!roof) return undefined;
  const eave = remaining(roof.eave, structure);
  const capacity = eave.reduce((sum, { cap = 0 }) => sum + cap, 0);
  const crush = capacity < roof.need ? crushed(eave) : [];
  const firm = crush.length ? eave.filter((support) => !support.crush) : eave;
  const edge = roofEdgeKind(firm, remaining(roof.ridge, structure), roof);
  if (!edge && crush.length === 0) return undefined;
  return { crush, edge: edge ?? { kind: 'free' } };
};

/** The edge over which a slope goes down with these supports left; undefined while they hold it. */
export function roofEdgeKind(
  eave: readonly SupportSpan[],
  ridge: readonly SupportSpan[],
  { margin, t, xe }: Pick<RoofRule, 'margin' | 't' | 'xe'>,
): RoofEdge | undefined {
  const eaveSpan = spanOf(eave);
  const ridgeSpan = spanOf(ridge);
  if (!ridgeSpan) return { kind: eaveSpan ? 'eave' : 'free' };
  const [ridgeLow, ridgeHigh] = ridgeSpan;
  if (!eaveSpan) {
    if (ridgeLow >= -margin || ridgeHigh <= margin) return { kind: 'free' };
    return {
      kind: 'ridge',
      a: [0, ridgeLow],
      b: [0, ridgeHigh],
      ends: [holdersAt(ridge, ridgeLow), holdersAt(ridge, ridgeHigh)],
    };
  }

  // What lies under the line through the slope's centre of mass.
  const low = ridgeLow + (eaveSpan[0] - ridgeLow) * t;
  const high = ridgeHigh + (eaveSpan[1] - ridgeHigh) * t;
  if (low < -margin && high > margin) return undefined;
  const lostPlus = high <= margin;
  const atRidge = lostPlus ? ridgeHigh : ridgeLow;
  const atEave = lostPlus ? eaveSpan[1] : eaveSpan[0];
  return {
    kind: lostPlus ? 'diagonal+' : 'diagonal-',
    a: [0, atRidge],
    b: [xe, atEave],
    ends: [holdersAt(ridge, atRidge), holdersAt(eave, atEave)],
  };
}
