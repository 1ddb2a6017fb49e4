import {
  AdditiveBlending,
  BufferAttribute,
  BufferGeometry,
  Color,
  DynamicDrawUsage,
  Mesh,
  type MeshBasicMaterial,
  type Object3D,
} from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { clamp, flatLength, lerp } from '../../../math/scalars';
import type { PointXZ } from '../../../math/vectors';
import { warningMaterial } from '../../../models/kit/warning-marks';
import type { CellCreatureKind, MeshOf } from '../../cell-creatures';

/** Across a band, in half widths: a bright core with a dark seam on either side. */
const BAND_OFFSETS = [-1, -0.42, 0.42, 1];
const ACROSS = BAND_OFFSETS.length;
const RING_SEGMENTS = 64;
const CHEVRONS = 6;
const CHEVRON_SEGMENTS = 16;
const WASH_SEGMENTS = 24;
/** m: its vertices lie far apart, and the ground bulges between them. */
const WASH_LIFT = 0.16;
/** A ring is laid anew when it has grown by this share: by 4 mm in width, which nobody sees. */
const FINEST_PROGRESS = 0.02;

const COLOURS: Readonly<Record<CellCreatureKind, { dark: Color; bright: Color }>> = {
  guard: { dark: new Color(0x0b3a40), bright: new Color(0xffd166) },
  macrophage: { dark: new Color(0x4a2408), bright: new Color(0xffb25e) },
  driller: { dark: new Color(0x4d1636), bright: new Color(0xff8f7a) },
};

/** `strips` bands of `segments` each, allocated once and rewritten in place. */
function createIntentOverlayMesh(strips: number, segments: number): MeshOf<MeshBasicMaterial> {
  const index: number[] = [];
  for (let station = 0; station < strips * (segments + 1); station++) {
    if (station % (segments + 1) === segments) continue;
    for (let at = station * ACROSS; at < (station + 1) * ACROSS - 1; at++) {
      index.push(at, at + ACROSS, at + 1, at + 1, at + ACROSS, at + ACROSS + 1);
    }
  }
  const stream = (size: number) =>
    new BufferAttribute(new Float32Array(size * strips * (segments + 1) * ACROSS), size).setUsage(DynamicDrawUsage);
  const geometry = new BufferGeometry().setAttribute('position', stream(3)).setAttribute('color', stream(4));
  const material = warningMaterial({
    vertexColors: true,
    opacity: 0.96,
    polygonOffset: true,
    polygonOffsetFactor: -1,
    polygonOffsetUnits: -1,
  });
  const mesh = new Mesh(geometry.setIndex(index), material);
  mesh.frustumCulled = mesh.visible = false;
  // Over the pore's ring and the veins, which lie on the same ground.
  mesh.renderOrder = 1;
  return mesh;
}

/** One cross-section of a band; filled again for each. */
const station = { x: 0, z: 0, acrossX: 0, acrossZ: 0, lift: 0, coreAlpha: 0, seamAlpha: 0 };

/** What an enemy is about to do, drawn on the ground: a ring where it will land, and a lane for a dash. */
export class IntentOverlay {
  readonly warning = createIntentOverlayMesh(1, RING_SEGMENTS);
  readonly lane = createIntentOverlayMesh(CHEVRONS, CHEVRON_SEGMENTS);
  /** Thin lines vanish at the chase camera's flat angle: a glow fills the ring (first strip) and the lane (second). */
  private readonly wash = createIntentOverlayMesh(2, WASH_SEGMENTS);
  /** The ring as it lies in its mesh. */
  private readonly drawn = { x: 0, z: 0, radius: 0, progress: 0 };

  constructor(
    private readonly kind: CellCreatureKind,
    scene: Object3D,
    private readonly height: HeightAt,
  ) {
    this.wash.material.blending = AdditiveBlending;
    this.wash.renderOrder = 0;
    scene.add(this.warning, this.lane, this.wash);
  }

  /** It thickens and brightens as `progress` goes from 0 to 1. */
  circle(centre: PointXZ, radius: number, progress: number): void {
    const { drawn } = this;
    this.warning.visible = this.wash.visible = true;
    const isInPlace = drawn.x === centre.x && drawn.z === centre.z && drawn.radius === radius;
    if (isInPlace && Math.abs(progress - drawn.progress) < FINEST_PROGRESS) return;
    Object.assign(drawn, { x: centre.x, z: centre.z, radius, progress });
    const halfWidth = 0.16 + 0.19 * progress;
    station.lift = 0.1;
    station.coreAlpha = 0.5 + 0.4 * progress;
    station.seamAlpha = 0.04;
    for (let step = 0; step <= RING_SEGMENTS; step++) {
      const angle = (2 * Math.PI * step) / RING_SEGMENTS;
      const reach = radius * (1 + 0.026 * Math.sin(3 * angle));
      station.x = centre.x + reach * Math.cos(angle);
      station.z = centre.z + reach * Math.sin(angle);
      station.acrossX = halfWidth * Math.cos(angle);
      station.acrossZ = halfWidth * Math.sin(angle);
      this.writeStation(this.warning, step);
    }
    show(this.warning);
    this.washDisc(centre, radius, progress);
  }

  /** The chevrons point at the target, and light up one after another. */
  path(start: PointXZ, target: PointXZ, halfSpan: number, progress: number): void {
    const length = Math.max(0.001, flatLength(target.x - start.x, target.z - start.z));
    const aheadX = (target.x - start.x) / length;
    const aheadZ = (target.z - start.z) / length;
    station.lift = 0.11;
    station.seamAlpha = 0.025;
    for (let chevron = 0; chevron < CHEVRONS; chevron++) {
      const share = (chevron + 0.6) / 6.2;
      const light = clamp(CHEVRONS * progress - chevron, 0, 1);
      const span = halfSpan * (0.62 + 0.38 * share);
      for (let step = 0; step <= CHEVRON_SEGMENTS; step++) {
        const aside = (2 * step) / CHEVRON_SEGMENTS - 1;
        const bow = 1 - aside * aside;
        const along = length * share + 0.8 * bow;
        const runX = aheadZ * span - 1.6 * aheadX * aside;
        const runZ = -aheadX * span - 1.6 * aheadZ * aside;
        const width = (0.16 + 0.12 * light) / flatLength(runX, runZ);
        station.x = start.x + aheadX * along + aheadZ * aside * span;
        station.z = start.z + aheadZ * along - aheadX * aside * span;
        station.acrossX = -runZ * width;
        station.acrossZ = runX * width;
        station.coreAlpha = bow ** 0.4 * (0.24 + 0.68 * light);
        this.writeStation(this.lane, chevron * (CHEVRON_SEGMENTS + 1) + step);
      }
    }
    show(this.lane);
    this.washLane(start, target, aheadZ * halfSpan, -aheadX * halfSpan, progress);
  }

  hide(): void {
    this.warning.visible = this.lane.visible = this.wash.visible = false;
  }

  state(): { intentDraws: number; intentTriangles: number } {
    const shown = [this.warning, this.lane].filter((mesh) => mesh.visible);
    const corners = shown.reduce((sum, { geometry }) => sum + (geometry.index?.count ?? 0), 0);
    return { intentDraws: shown.length, intentTriangles: corners / 3 };
  }

  dispose(): void {
    for (const mesh of [this.warning, this.lane, this.wash]) {
      mesh.removeFromParent();
      mesh.geometry.dispose();
      mesh.material.dispose();
    }
  }

  private washDisc(centre: PointXZ, radius: number, progress: number): void {
    station.lift = WASH_LIFT;
    station.coreAlpha = station.seamAlpha = 0.12 + 0.3 * progress;
    for (let step = 0; step <= WASH_SEGMENTS; step++) {
      const angle = (2 * Math.PI * step) / WASH_SEGMENTS;
      station.acrossX = 0.5 * radius * Math.cos(angle);
      station.acrossZ = 0.5 * radius * Math.sin(angle);
      station.x = centre.x + station.acrossX;
      station.z = centre.z + station.acrossZ;
      this.writeStation(this.wash, step);
    }
    show(this.wash);
  }

  /** It runs ahead with the chevrons' light, and ends where the ring's own glow begins. */
  private washLane(start: PointXZ, target: PointXZ, acrossX: number, acrossZ: number, progress: number): void {
    station.lift = WASH_LIFT;
    station.acrossX = acrossX;
    station.acrossZ = acrossZ;
    for (let step = 0; step <= WASH_SEGMENTS; step++) {
      const share = step / WASH_SEGMENTS;
      const lit = clamp(6 * (progress - share) + 1, 0, 1);
      station.x = lerp(start.x, target.x, share);
      station.z = lerp(start.z, target.z, share);
      station.coreAlpha = station.seamAlpha = (0.1 + 0.17 * lit) * Math.min(1, 5 * share, 5 * (1 - share));
      this.writeStation(this.wash, WASH_SEGMENTS + 1 + step);
    }
  }

  private writeStation({ geometry }: Mesh, index: number): void {
    const places = geometry.getAttribute('position');
    const colours = geometry.getAttribute('color');
    for (let band = 0; band < ACROSS; band++) {
      const x = station.x + BAND_OFFSETS[band]! * station.acrossX;
      const z = station.z + BAND_OFFSETS[band]! * station.acrossZ;
      const isSeam = band === 0 || band === ACROSS - 1;
      const { r, g, b } = COLOURS[this.kind][isSeam ? 'dark' : 'bright'];
      places.setXYZ(index * ACROSS + band, x, this.height(x, z) + station.lift, z);
      colours.setXYZW(index * ACROSS + band, r, g, b, isSeam ? station.seamAlpha : station.coreAlpha);
    }
  }
}

function show(mesh: Mesh): void {
  mesh.geometry.getAttribute('position').needsUpdate = true;
  mesh.geometry.getAttribute('color').needsUpdate = true;
  mesh.visible = true;
}
