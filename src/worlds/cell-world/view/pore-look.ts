import { Color, MeshBasicMaterial, type Object3D, RingGeometry, SphereGeometry } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { flatLength } from '../../../math/scalars';
import { createGroundRibbon, type GroundRibbon } from '../../cell-creatures/bodies/ground-ribbon';
import { addFlatRing, addMesh, cellMaterial, type MeshOf } from '../../cell-creatures/meshes';
import type { TissueMaterial } from '../../cell-creatures/tissue-material';
import type { CellLayout, Pore } from '../layout';
import type { OwnDnaHit } from '../own-dna';
import { addHalo, type HaloMaterial } from './halo';
import { drape } from './membrane-ground';

const RING = { calm: new Color(0x7fc1b3), hurt: new Color(0xef886e) };
const DISC = { calm: new Color(0x214d48), hurt: new Color(0x813e48) };
const VEIN = { calm: 0xa4c5b0, hurt: 0xe9a28f };
/** s: the spark arrives, and has gone out. */
const SPARK = { travel: 0.9, life: 0.95 };

/** From the pore to the edge of the well's window, bowed outwards. */
function veinPoints({ x, z }: Pore, own: CellLayout['own']): [number, number][] {
  const share = 1 - (1.04 * own.radius) / flatLength(own.x - x, own.z - z);
  const [dx, dz] = [(own.x - x) * share, (own.z - z) * share];
  const bend = x < own.x ? -2 : 2;
  return [
    [x, z],
    [x + 0.36 * dx + bend, z + 0.34 * dz],
    [x + 0.76 * dx + bend, z + 0.7 * dz],
    [x + dx, z + dz],
  ];
}

/** A pore, and the vein along which each injection runs to the own DNA as a spark. */
export class PoreLook {
  readonly ring: MeshOf<MeshBasicMaterial>;
  readonly disc: MeshOf<TissueMaterial>;
  readonly vein: GroundRibbon;
  readonly signal: MeshOf<MeshBasicMaterial>;
  lastHit: OwnDnaHit | null = null;
  private readonly halo: MeshOf<HaloMaterial>;
  private warningProgress = 0;
  private injectPulse = 0;

  constructor(
    parent: Object3D,
    readonly pore: Pore,
    own: CellLayout['own'],
    private readonly height: HeightAt,
  ) {
    const { x, z } = pore;
    const ground = height(x, z);
    this.ring = drape(addFlatRing(parent, [x, ground + 0.12, z], 4.4, RING.calm.getHex()), height);
    Object.assign(this.ring.material, { transparent: true, opacity: 0.85 });
    // In rings, so that it can bend with the ground.
    const floor = new RingGeometry(0, 4.2, 32, 6).rotateX(-Math.PI / 2);
    this.disc = drape(addMesh(parent, floor, cellMaterial(DISC.calm.getHex()), [x, ground + 0.035, z]), height);
    Object.assign(this.disc.material, { polygonOffset: true, polygonOffsetFactor: -1, polygonOffsetUnits: -1 });
    this.vein = createGroundRibbon(parent, height, veinPoints(pore, own), 0.24, VEIN.calm, 0.3);
    const spark = new MeshBasicMaterial({ color: 0xffb19a, transparent: true, opacity: 0.85, depthWrite: false });
    this.signal = addMesh(parent, new SphereGeometry(0.42, 12, 8), spark);
    this.signal.visible = false;
    this.halo = addHalo(this.signal, [0, 0.6, 0], 2.6, 0xff8f73, 1);
  }

  update(clock: number, warning: number): void {
    const { ring, disc, signal } = this;
    const { mesh: vein, curve } = this.vein;
    const age = this.lastHit ? clock - this.lastHit.time : Infinity;
    const pulse = age >= 0 && age < 2 ? Math.exp(-3 * age) : 0;
    this.warningProgress = warning;
    this.injectPulse = pulse;
    ring.material.color.lerpColors(RING.calm, RING.hurt, Math.max(warning, pulse));
    disc.material.color.lerpColors(DISC.calm, DISC.hurt, Math.max(warning / 2, pulse));
    vein.material.opacity = 0.24 + 0.5 * pulse;
    vein.material.color.setHex(pulse > 0.05 ? VEIN.hurt : VEIN.calm);

    signal.visible = age >= 0 && age < SPARK.life;
    if (!signal.visible) return;
    const place = curve.getPoint(Math.min(1, age / SPARK.travel), signal.position);
    place.y = this.height(place.x, place.z) + 0.2;
    signal.material.opacity = 0.85 * (1 - age / SPARK.life);
    signal.scale.setScalar(1 + 0.25 * Math.sin(18 * age));
    this.halo.material.uniforms.strength.value = 1 - (age / SPARK.life) ** 4;
  }

  state() {
    const { warningProgress, injectPulse, lastHit } = this;
    return {
      id: this.pore.id,
      source: `driller-${this.pore.id}`,
      warningProgress,
      injectPulse,
      signalVisible: this.signal.visible,
      lastInjection: lastHit && structuredClone(lastHit),
    };
  }
}
