/*
 * Builds what the carriers draw and collide with: geometries, two collision shapes, two contact
 * materials and the shader patterns of deck and cargo. The collision shapes are derived from the
 * very geometries that are drawn, so a change to the deck or hull points alters what is seen and
 * what is hit together. Geometries and shapes are made once per kit and shared, while each call
 * for a tissue material makes a new one. The kit keeps a list of those, so that its dispose frees
 * them along with the geometries.
 */
import { Material as BodyMaterial } from 'cannon-es';
import {
  type BufferGeometry,
  CatmullRomCurve3,
  IcosahedronGeometry,
  SphereGeometry,
  TubeGeometry,
  Vector3,
} from 'three';
import { ConvexGeometry } from 'three/addons/geometries/ConvexGeometry.js';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { listOf } from '../../../cell-creatures';
import { convexShapeFromGeometry, smoothNormalsByPosition } from '../convex';
import { PatternedTissue, seeThrough, type TissuePattern } from '../patterned-tissue';
import { CARGO_RADIUS, carrierDeckPoints, carrierHullPoints, HULL_RADII } from './carrier-shape';

/**
 * Opens both patterns. The product of the sines stays within -1 and 1, so the colour is scaled by
 * 0.885 to 0.995 and is only ever darkened a little.
 */
const MOTTLE = 'diffuseColor.rgb *= 0.94 + 0.055 * sin(4.0 * vLocal.x + sin(3.0 * vLocal.z)) * sin(4.0 * vLocal.z);';

/** The veins of a leaf, which point the way it goes. */
export const DECK_PATTERN: TissuePattern = {
  name: 'carrier-deck',
  paint: /* glsl */ `${MOTTLE}
float aside = abs(vLocal.x);
float offVein = (aside - (0.8 + 0.2 * (12.0 - vLocal.z) + 0.2 * sin(vLocal.z))) / 0.16;
float offRib = aside / 0.15;
float bands = pow(max(0.5 + 0.5 * cos(1.1 * vLocal.z + 0.8 * aside), 0.0), 16.0);
float marks = exp(-offVein * offVein) + 0.6 * exp(-offRib * offRib) + 0.2 * bands;
// Down the edge the pattern would run as streaks: that is shaded like a round, plump lip.
float isFace = smoothstep(0.5, 0.545, abs(vLocal.y));
float lip = 1.3 + 0.5 * vLocal.y - 2.2 * vLocal.y * vLocal.y;
// Between the side veins the blade bulges, and it turns from a golden midrib to a deep green edge.
float bulge = abs(sin(0.55 * (vLocal.z - 0.7 * aside)));
vec3 blade = mix(vec3(1.3, 1.1, 0.62), vec3(0.42, 0.7, 0.72), smoothstep(0.0, 8.5, aside));
blade *= (0.62 + 0.38 * sqrt(bulge)) * (0.76 + 0.24 * smoothstep(0.0, 0.3, cellWalls(vLocal.xz * 0.7)));
marks += 1.0 - smoothstep(0.02, 0.07, bulge);
diffuseColor.rgb *= mix(lip * vec3(1.15, 0.95, 0.7), blade, isFace);
diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.68, 0.79, 0.61), 0.48 * marks * isFace);`,
};

/**
 * The fourth power narrows the crests of the sine to bands; at a crest 0.48 of the band's colour
 * is mixed in.
 */
export const CARGO_PATTERN: TissuePattern = {
  name: 'carrier-cargo',
  paint: /* glsl */ `${MOTTLE}
float bands = pow(max(0.5 + 0.5 * sin(5.0 * vLocal.y + 1.2 * sin(2.0 * vLocal.x)), 0.0), 4.0);
diffuseColor.rgb = mix(diffuseColor.rgb, vec3(0.39, 0.58, 0.46), 0.48 * bands);`,
};

function makeDna(): BufferGeometry {
  // 25 points make 24 steps: index 0 lies at height -2.4 and index 24 at 2.4, 1.8 turns further
  // round.
  const strand = (start: number) =>
    listOf(25, (index) => {
      const angle = start + (1.8 * 2 * Math.PI * index) / 24;
      return new Vector3(0.65 * Math.cos(angle), 4.8 * (index / 24 - 0.5), 0.65 * Math.sin(angle));
    });
  // The second strand starts half a turn after the first. Merged, the two are drawn as one mesh.
  return mergeGeometries(
    [0, Math.PI].map((start) => new TubeGeometry(new CatmullRomCurve3(strand(start)), 32, 0.11, 5)),
  );
}

/** What all carriers share. */
export class CarrierKit {
  readonly geometries = {
    deck: new ConvexGeometry(carrierDeckPoints()),
    hull: smoothNormalsByPosition(new ConvexGeometry(carrierHullPoints(...HULL_RADII))),
    softShell: new SphereGeometry(1, 24, 16),
    nucleus: new IcosahedronGeometry(1.4, 1),
    cargo: new SphereGeometry(CARGO_RADIUS, 18, 12),
    dna: makeDna(),
  };
  readonly deckShape = convexShapeFromGeometry(this.geometries.deck);
  readonly hullShape = convexShapeFromGeometry(this.geometries.hull);
  readonly supportMaterial = new BodyMaterial({ friction: 0.85, restitution: 0.02 });
  readonly cargoMaterial = new BodyMaterial({ friction: 0.48, restitution: 0.24 });
  private readonly materials: PatternedTissue[] = [];

  constructor(readonly castsShadows: boolean) {}

  /**
   * Returns a new material per call, because a carrier changes the glow of its own when it is hit;
   * a shared one would light up the others too.
   */
  material(color: number, { opacity = 1, pattern }: { opacity?: number; pattern?: TissuePattern } = {}) {
    const roughness = pattern === DECK_PATTERN ? 0.4 : 0.33;
    const finish = { color, roughness, metalness: 0.01, emissive: 0x173c35, emissiveIntensity: 0.12 };
    const material = new PatternedTissue(pattern, { ...finish, ...seeThrough(opacity) });
    this.materials.push(material);
    return material;
  }

  dispose(): void {
    for (const owned of [...Object.values(this.geometries), ...this.materials]) owned.dispose();
  }
}
