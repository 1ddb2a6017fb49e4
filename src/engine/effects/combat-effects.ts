import {
  type BufferGeometry,
  Mesh,
  type MeshBasicMaterial,
  type Object3D,
  SphereGeometry,
  TorusGeometry,
  Vector3,
} from 'three';
import { keepIf } from '../../math/lists';
import { toTriple } from '../../math/vectors';
import type { ShotEffects, TrailedRound } from '../contracts/effects';
import { type EffectSurface, offsetFrom } from './effect-surface';
import { glowMaterial } from './glow-material';
import { type SmokeCloud, SmokePuffs } from './smoke-puffs';

type Glow = Mesh<SphereGeometry, MeshBasicMaterial>;

interface ImpactBurst {
  /** Of the round. */
  id: string;
  readonly position: Vector3;
  /** The round's heading. */
  readonly direction: Vector3;
  scale: number;
  readonly ring: Mesh<TorusGeometry, MeshBasicMaterial>;
  readonly core: Glow;
  age: number;
  /** Seconds to the next smoke. */
  emit: number;
}

/** What a burst leaves in the air: the colours of its four kinds of puff, and a factor on how long they stay. */
export interface BurstCloud {
  thrown: number;
  lit: number;
  rising: number;
  rolling: number;
  lasting: number;
}

interface MuzzleFlash {
  readonly mesh: Glow;
  time: number;
}

const MOST_BURSTS = 12;
const BURST_TIME = 1.35; // s
const SMOKING_TIME = 0.8; // s
const FLASH_TIME = 0.1; // s
/** Seconds of flight that one puff of a trail covers: a little more than lie between two. */
const TRAIL_GAP = 1 / 22;
const GOLDEN_ANGLE = 2.399;
/** Light shines through the smoke that is drawn before it. */
const GLOW_ORDER = 3;

/** How large a round's burst is, by its id. */
const IMPACT_SCALE: Readonly<Record<string, number>> = {
  'cluster-open': 1.3,
  clusterlet: 1.6,
  buck: 1.1,
  dart: 2.1,
  he: 8,
  lob: 7,
};
/** A ring only marks a place, often on water: it throws up no soil and leaves no smoke. */
const IMPACT_PUFFS: Readonly<Record<string, number>> = { buck: 2, ring: 0 };
const USUAL_PUFFS = 7;
const USUAL_SCALE = 4.5;

const SMOKE = 0xd8d5ca;
const POWDER = 0xb8b6ac;
const FIRELIT = 0xffbd66;
const SOOT_AND_DUST: BurstCloud = { thrown: 0x766e62, lit: 0xc89560, rising: 0xaaa596, rolling: 0x8a8276, lasting: 1 };

const velocity = new Vector3();
const at = new Vector3();
const aside = new Vector3();
const ringAxis = new Vector3(0, 0, 1);

/** What the eye follows of a single shot: flash, trail, burst and the smoke that stays. One for each world. */
export class CombatEffects implements ShotEffects {
  readonly surface: EffectSurface | undefined;
  readonly bursts: ImpactBurst[] = [];
  readonly muzzleFlashes: MuzzleFlash[] = [];
  /** The graphics level; on the lowest there is less smoke. */
  quality = 1;
  private readonly cloud: BurstCloud;
  private readonly smoke: SmokePuffs;
  private readonly ringGeometry = new TorusGeometry(1, 0.035, 6, 48);
  private readonly glowGeometry = new SphereGeometry(1, 12, 8);
  /** Kept for the next effect: new materials would be compiled in the middle of a fight. */
  private readonly spareBursts: ImpactBurst[] = [];
  private readonly spareFlashes: MuzzleFlash[] = [];

  constructor(
    readonly scene: Object3D,
    /** `light` is the share of daylight that falls on the smoke. */
    { surface, cloud = SOOT_AND_DUST, light }: { surface?: EffectSurface; cloud?: BurstCloud; light?: number } = {},
  ) {
    this.cloud = cloud;
    this.surface = surface;
    this.smoke = new SmokePuffs(scene, surface, light);
    // Both kinds stand in the scene from the start, so that they are compiled with it.
    this.spareBursts.push(this.newBurst());
    this.spareFlashes.push(this.newFlash());
  }

  get pool(): readonly SmokeCloud[] {
    return this.smoke.pool;
  }

  get clouds(): readonly SmokeCloud[] {
    return this.smoke.clouds;
  }

  /** A way in the frame of the place: to the right, up and forward. */
  offset(point: Vector3, x: number, y: number, z: number, out = new Vector3()): Vector3 {
    return offsetFrom(this.surface, point, x, y, z, out);
  }

  /** Nothing happens while enough smoke is about. */
  puff(
    point: Vector3,
    drift: Vector3,
    size: number,
    life: number,
    colour = SMOKE,
    { additive = false }: { additive?: boolean } = {},
  ): void {
    this.smoke.puff(this.quality, point, drift, size, life, colour, additive);
  }

  trail({ p, v, m, ammo }: TrailedRound): void {
    const length: number = m.userData.shape?.length ?? 1;
    aside.copy(v).normalize();
    at.copy(p).addScaledVector(aside, -0.55 * length);
    this.offset(at, 0.2, 0.7, 0, velocity).addScaledVector(aside, -0.7);
    const cloud =
      ammo?.id === 'he'
        ? this.smoke.puff(this.quality, at, velocity, 0.75, 3.2, 0xdad6cf)
        : this.smoke.puff(this.quality, at, velocity, 0.38, 2, 0xb7c8cd);
    cloud?.streak.copy(v).multiplyScalar(TRAIL_GAP);
  }

  muzzle(point: Vector3, direction: Vector3, ammo: { id: string }): void {
    for (let puff = 0; puff < 6; puff++) {
      const angle = GOLDEN_ANGLE * puff;
      this.offset(point, 0.6 * Math.cos(angle), 0.8, 0.6 * Math.sin(angle), velocity);
      velocity.addScaledVector(direction, 3 + 0.6 * puff);
      this.puff(point, velocity, 0.5 + 0.1 * puff, 0.55 + 0.1 * puff, puff < 2 ? FIRELIT : POWDER);
    }
    const flash = this.spareFlashes.pop() ?? this.newFlash();
    flash.time = 0;
    flash.mesh.position.copy(point);
    flash.mesh.scale.setScalar(ammo.id === 'he' ? 1.7 : 0.9);
    flash.mesh.material.opacity = 1;
    flash.mesh.visible = true;
    this.muzzleFlashes.push(flash);
  }

  open(point: Vector3, drift: Vector3, ammo: { color: number }): void {
    this.impact(point, { id: 'cluster-open', color: ammo.color }, drift);
    for (let puff = 0; puff < 7; puff++) {
      const angle = (2 * Math.PI * puff) / 7;
      this.offset(point, 3 * Math.cos(angle), 1.5, 3 * Math.sin(angle), velocity);
      this.puff(point, velocity, 0.7, 1.4, 0xf3d4a1);
    }
  }

  impact(point: Vector3, { id, color }: { id: string; color: number }, direction: Vector3): void {
    if (this.bursts.length >= MOST_BURSTS) this.end(this.bursts.shift() as ImpactBurst);
    const burst = this.spareBursts.pop() ?? this.newBurst();
    const { ring, core } = burst;
    const scale = IMPACT_SCALE[id] ?? USUAL_SCALE;
    burst.id = id;
    burst.position.copy(point);
    burst.direction.copy(direction).normalize();
    burst.scale = scale;
    burst.age = burst.emit = 0;

    const up = this.offset(point, 0, 1, 0, aside);
    ring.position.copy(point).addScaledVector(up, 0.35);
    ring.quaternion.setFromUnitVectors(ringAxis, up);
    ring.material.color.set(color);
    core.position.copy(point).addScaledVector(up, 0.6);
    core.material.color.set(id === 'dart' ? 0xe3ffff : 0xffd0a0);
    poseBurst(burst);
    this.bursts.push(burst);

    at.copy(point).add(this.offset(point, 0, 0.6, 0, aside));
    for (let puff = IMPACT_PUFFS[id] ?? USUAL_PUFFS; puff > 0; puff--) {
      const angle = GOLDEN_ANGLE * (puff - 1);
      const spread = 0.5 * scale;
      this.offset(point, spread * Math.cos(angle), 2 + 0.2 * scale, spread * Math.sin(angle), velocity);
      velocity.addScaledVector(burst.direction, 0.3 * scale);
      this.puff(at, velocity, 0.5 * scale, 3.5 * this.cloud.lasting, this.cloud.thrown);
    }
  }

  /** One fixed step. */
  update(dt: number): void {
    this.updateFlashes(dt);
    this.smoke.update(dt);
    keepIf(this.bursts, (burst) => {
      burst.age += dt;
      if (burst.age > BURST_TIME) this.end(burst);
      else this.burn(burst, dt);
      return burst.age <= BURST_TIME;
    });
  }

  state() {
    return {
      clouds: this.clouds.map(({ position, age, size }) => ({ position: toTriple(position), age, size })),
      bursts: this.bursts.map(({ id, age, position, ring, core }) => ({
        id,
        age,
        position: toTriple(position),
        ring: ring.scale.x,
        core: core.scale.x,
      })),
      pool: this.pool.length,
    };
  }

  dispose(): void {
    for (const { ring, core } of [...this.bursts, ...this.spareBursts]) free(ring, core);
    for (const { mesh } of [...this.muzzleFlashes, ...this.spareFlashes]) free(mesh);
    for (const list of [this.bursts, this.spareBursts, this.muzzleFlashes, this.spareFlashes]) list.length = 0;
    this.smoke.dispose();
    this.ringGeometry.dispose();
    this.glowGeometry.dispose();
  }

  private updateFlashes(dt: number): void {
    keepIf(this.muzzleFlashes, (flash) => {
      flash.time += dt;
      flash.mesh.material.opacity = Math.max(0, 1 - 12 * flash.time);
      flash.mesh.visible = flash.time <= FLASH_TIME;
      if (!flash.mesh.visible) this.spareFlashes.push(flash);
      return flash.mesh.visible;
    });
  }

  private burn(burst: ImpactBurst, dt: number): void {
    poseBurst(burst);
    if (burst.age >= SMOKING_TIME || IMPACT_PUFFS[burst.id] === 0) return;
    burst.emit -= dt;
    if (burst.emit > 0) return;
    burst.emit = 0.09;
    this.smoulder(burst);
  }

  /** Smoke that goes on rising from the place, and rolls outwards from the heavy rounds. */
  private smoulder({ id, position, scale, age }: ImpactBurst): void {
    const { lit, rising, rolling, lasting } = this.cloud;
    at.copy(position).add(this.offset(position, 0, 0.7 + 1.4 * age * scale, 0, aside));
    this.offset(position, 0.3, 1.1 + 0.15 * scale, 0.1, velocity);
    this.puff(at, velocity, scale * (0.3 + 0.45 * age), 4.5 * lasting, age < 0.2 ? lit : rising);
    if (id !== 'he' && id !== 'lob') return;
    for (let side = 0; side < 3; side++) {
      const angle = (2 * Math.PI * side) / 3 + 2 * age;
      const out = 0.7 * age * scale;
      const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
      this.offset(position, out * cos, 0, out * sin, aside).add(at);
      this.puff(aside, this.offset(position, cos, 1, sin, velocity), 0.44 * scale, 4.2 * lasting, rolling);
    }
  }

  private end(burst: ImpactBurst): void {
    burst.ring.visible = burst.core.visible = false;
    this.spareBursts.push(burst);
  }

  private newBurst(): ImpactBurst {
    const ring = new Mesh(this.ringGeometry, glowMaterial(0xffffff));
    const core = new Mesh(this.glowGeometry, glowMaterial(0xffd0a0));
    ring.visible = core.visible = false;
    ring.renderOrder = core.renderOrder = GLOW_ORDER;
    this.scene.add(ring, core);
    return { id: '', position: new Vector3(), direction: new Vector3(), scale: 1, ring, core, age: 0, emit: 0 };
  }

  private newFlash(): MuzzleFlash {
    const mesh = new Mesh(this.glowGeometry, glowMaterial(0xffd79e));
    mesh.visible = false;
    mesh.renderOrder = GLOW_ORDER;
    this.scene.add(mesh);
    return { mesh, time: 0 };
  }
}

function poseBurst({ id, age, scale, ring, core }: ImpactBurst): void {
  ring.scale.setScalar(0.15 + age * scale * 4);
  ring.material.opacity = Math.max(0, 1 - 1.5 * age);
  const swell = Math.sin(Math.min(1, age / 0.5) * Math.PI) * scale * 0.42;
  core.scale.setScalar(id === 'dart' ? 0.22 + 1.6 * age : Math.max(0.1, swell));
  core.material.opacity = Math.max(0, 1 - 2.5 * age);
  // Both fade long before the burst ends, and each is a draw call.
  ring.visible = ring.material.opacity > 0;
  core.visible = core.material.opacity > 0;
}

function free(...meshes: Mesh<BufferGeometry, MeshBasicMaterial>[]): void {
  for (const mesh of meshes) {
    mesh.removeFromParent();
    mesh.material.dispose();
  }
}
