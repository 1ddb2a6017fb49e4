import type { BlueprintInsideRule, BlueprintPart } from '../../contracts/structure-blueprint';
import { halfGableLoad, roofSlopeLoad } from '../../structures/model/load-rules';
import { HALF_GABLE_PRISM } from '../../structures/model/structure-geometry';
import type { LoadRule, StructurePart } from '../../structures/model/structure-part';

type LoadRuleName = NonNullable<BlueprintPart['loadRule']>;

/** Functions can't be written down, but these are known by name. */
const loadRules: Readonly<Record<LoadRuleName, LoadRule>> = { slope: roofSlopeLoad, 'half-gable': halfGableLoad };

/** A roof slope has two ends of four corners. */
const PLATE_CORNERS = 8;
const PLATE_END = 0.5;
const MARGIN = 0.01;

export function captureLoadRule({ load }: StructurePart): LoadRuleName | null {
  if (!load) return null;
  const known = (Object.keys(loadRules) as LoadRuleName[]).find((name) => loadRules[name] === load);
  if (!known) throw new Error('Unknown part.load closure requires a native factory');
  return known;
}

export function rebuildLoadRule(name: BlueprintPart['loadRule'] | undefined): LoadRule | undefined {
  if (!name) return undefined;
  if (!Object.hasOwn(loadRules, name)) throw new Error('Unknown captured load rule');
  return loadRules[name];
}

export function captureInsideRule({ inside, load, tag, convex }: StructurePart): BlueprintInsideRule | null {
  if (!inside) return null;
  if (load === halfGableLoad && tag === 'gable') return { kind: 'half-gable' };
  const isPlate = load === roofSlopeLoad && tag === 'roof' && convex?.vertices.length === PLATE_CORNERS;
  const [lower, , upper] = (isPlate && convex?.vertices) || [];
  if (!lower || !upper) throw new Error('Unknown part.inside closure requires a native factory');
  return {
    kind: 'roof-plate',
    leftSlope: upper[0] - lower[0],
    leftOffset: (lower[0] + upper[0]) / 2,
    right: PLATE_END,
    margin: MARGIN,
  };
}

export function rebuildInsideRule(rule: BlueprintInsideRule | null): StructurePart['inside'] {
  if (!rule) return undefined;
  switch (rule.kind) {
    case 'half-gable':
      return HALF_GABLE_PRISM.inside;
    case 'roof-plate': {
      const { leftSlope, leftOffset, right, margin } = rule;
      return ({ x, y }) => x > leftSlope * y + leftOffset - margin && x < right + margin;
    }
    default:
      throw new Error('Unknown captured inside rule');
  }
}
